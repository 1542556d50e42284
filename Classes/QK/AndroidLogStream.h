#pragma once

#include <locale>
#include <streambuf>
#include <string>

// Turns what is written to an output stream into lines of the Android log. A line is sent with its line break, not
// before; flushing sends nothing. One thread at a time may write.
class AndroidLogStream : public std::streambuf {
protected:
    int overflow(int c) override;

private:
    std::string line;  // not ended yet
};

// From now on std::cout writes to the Android log. Once, at start.
void redirectCoutOnAndroidForQK();

// Groups the digits of numbers in threes: 1 234 567.
template <class Char>
class MyFacet : public std::numpunct<Char> {
protected:
    Char do_thousands_sep() const override { return ' '; }
    std::string do_grouping() const override { return "\3"; }
};
