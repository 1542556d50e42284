#pragma once

#include <string>
#include <vector>

// The sounds as data/sounds.score describes them; that file explains the fields.

struct Voice {
    std::vector<double> partials{1}, ratios;
    double attack = 0.004, decay = 0.3, release = 0.03;  // seconds
    double glide = 0, vibrato = 0;                       // semitones
    double noise = 0;
};

struct Note {
    int step, steps;
    int key;  // 69 is A4
};

struct Line {
    Voice voice;
    double gain = 1;
    std::vector<Note> notes;
    int steps = 0;
};

struct Sound {
    std::string name;
    double step = 0.05;  // seconds
    double peak = 0.3, echo = 0;
    std::vector<Line> lines;
};

std::vector<Sound> readScores(const std::string& path);  // throws what is wrong, with file and line
