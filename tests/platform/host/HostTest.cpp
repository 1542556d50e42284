// Runs the desktop program with a small game, without a screen and in a window with a real mouse and keyboard.

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {

// A running shell command whose output the test reads.
class Command {
public:
    // The redirection applies to the shell itself, so the errors of everything it starts arrive in
    // the same pipe as the output.
    explicit Command(const std::string& text) : pipe(popen(("exec 2>&1; " + text).c_str(), "r")) {}
    // Closing waits for the command to finish. After end() the pointer is null, so it is not
    // closed twice.
    ~Command() {
        if (pipe) pclose(pipe);
    }

    // An empty line also gives "", so callers ask feof() to tell it from the end.
    std::string line() {  // "" at the end
        std::string text;
        for (int c; (c = std::getc(pipe)) != EOF && c != '\n';) text += static_cast<char>(c);
        return text;
    }
    // Reads until this line came, or everything.
    bool reach(const std::string& wanted) {
        while (!std::feof(pipe)) {
            if (line() == wanted) return true;
        }
        return false;
    }
    // Puts a bar after each line. The end shows only after one more read, which adds an empty
    // line, so "a" and "b" give "a|b||".
    std::string rest() {
        std::string text;
        while (!std::feof(pipe)) text += line() + "|";
        return text;
    }
    // Reads what is left first, since a program blocked on a full pipe would never finish. Gives
    // the exit code, or -1 if a signal ended the command.
    int end() {
        if (pipe) rest();
        const int status = pipe ? pclose(std::exchange(pipe, nullptr)) : 0;
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

private:
    FILE* pipe;
};

class HostTest : public testing::Test {
protected:
    HostTest() {
        std::filesystem::create_directories(folder + "/assets");
        std::ofstream(folder + "/assets/greeting.txt") << "hello";
    }
    ~HostTest() override { std::filesystem::remove_all(folder); }

    // Starts in the test's folder, so relative names in the options refer to it. With exec the
    // program takes the shell's place, and its exit code is the one end() sees.
    std::string command(const std::string& options) const {
        return "cd " + folder + " && SDL_AUDIODRIVER=dummy exec '" TEST_GAME "' --home home " + options;
    }
    // Writes the file at once and returns only the option. Each call replaces the script before
    // it, so a command must be started before the next one is made.
    std::string script(const std::string& text) const {
        std::ofstream(folder + "/script.txt") << text;
        return " --script script.txt ";
    }

    // The process id keeps test programs that run at the same time apart.
    const std::string folder = "/tmp/hosttest" + std::to_string(getpid());
};

}  // namespace

TEST_F(HostTest, PlaysADeviceFromStartToEnd) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    Command game(command("--size 300x200 --frames 40 --dt 0.125" + script("# a comment\n"
                                                                          "3 tap 10 20\n"
                                                                          "\n"
                                                                          "5 drag 0 0 30 60 3 # to the right\n"
                                                                          "11 drag 1 1 2 2\n"
                                                                          "12 background\n"
                                                                          "30 foreground\n"
                                                                          "31 type two wörds # typed\n"
                                                                          "32 backspace\n"
                                                                          "33 enter\n")));
    // The script counts y from the top and the game from the bottom, so 20 of 200 becomes 180. The
    // first drag goes in three steps of 10 and 20. The second is still under way when the
    // background comes, and is cancelled. Eight frames of 0.125 make a second: the first is full
    // at frame 8, and the time in the background does not count, so the next comes only after
    // frame 33.
    EXPECT_EQ(game.rest(),
              "attributes|launched 300 200 hello|surface|start|"
              "began 10 180|ended 10 180|"
              "began 0 200|moved 10 180|moved 20 160|moved 30 140|second|ended 30 140|"
              "began 1 199|moved 1 199|cancelled 1 199|background|foreground|"
              "text two wörds|text two wörd|entered two wörd|second|stop||");
    EXPECT_EQ(game.end(), 0);
}

TEST_F(HostTest, WritesPicturesBesideTheCaller) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    // This data folder has no greeting, so the game's line ends after the space. The pictures
    // still go to the folder of the caller.
    std::filesystem::create_directories(folder + "/elsewhere/assets");
    Command game(command("--size 64x32 --frames 3 --dt 0 --data elsewhere --shot 2:a.png --shot 3:b.png" +
                         script("3 tap 20 20")));
    EXPECT_TRUE(game.reach("launched 64 32 "));
    EXPECT_TRUE(game.reach("stop"));
    EXPECT_EQ(game.end(), 0);
    const auto first = std::filesystem::file_size(folder + "/a.png");
    EXPECT_GT(first, 50u);
    EXPECT_GT(std::filesystem::file_size(folder + "/b.png"), 50u);

    // Only three frames are played, so the picture asked for can't be made, and the exit code must
    // say so.
    Command late(command("--frames 3 --shot 4:c.png"));
    EXPECT_TRUE(late.reach("There was no frame 4 to write"));
    EXPECT_EQ(late.end(), 1);
}

TEST_F(HostTest, ExplainsWhatItCannotUnderstand) {
    for (const std::string options : {"--size 3", "--size 0x5", "--frames x", "--frames", "--what 3", "--shot a.png",
                                      "--dt 1s", "--script missing.txt", "--data missing"}) {
        Command game(command(options));
        // The game's first word must not appear, so the options are refused before the game is set
        // up.
        EXPECT_NE(game.line(), "attributes") << options;
        EXPECT_EQ(game.end(), 2) << options;
    }
    for (const std::string line :
         {"tap 1 2", "0 back", "3 tap 1", "3 tap 1 2 3", "3 jump", "3 type", "3 drag 1 2 3 4 0"}) {
        Command game(command(script("1 back\n" + line)));
        EXPECT_EQ(game.line(), "script.txt:2: " + line);
        EXPECT_EQ(game.end(), 2) << line;
    }
}

TEST_F(HostTest, SaysSoWhenNobodyCouldSeeOrEndIt) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    // Without a number of frames and without a window nothing would end the game. If it ran on,
    // timeout would end it with 124 instead of 2. The inner shell is needed because cd is not a
    // program that timeout can start.
    Command game("timeout 60 sh -c \"" + command("") + '"');
    EXPECT_NE(game.rest().find("--frames"), std::string::npos);
    EXPECT_EQ(game.end(), 2);
}

TEST_F(HostTest, AWindowAnswersMouseAndKeyboard) {
    // It outlasts its clients, and repeats no key however late the release comes.
    Command server("echo $$; exec Xvfb -displayfd 1 -noreset -r -screen 0 800x600x24 2>/dev/null");
    // The first line is the shell's process id, which exec passes on to the server. The second is
    // the display number, which the server writes once it is ready, so the two must be read in
    // this order.
    const pid_t serverId = std::atoi(server.line().c_str());
    setenv("DISPLAY", (":" + server.line()).c_str(), 1);
    setenv("SDL_VIDEODRIVER", "x11", 1);
    {
        Command game(command("--size 300x200"));
        EXPECT_TRUE(game.reach("start"));
        // Waits until the window can be seen, then runs the actions on it as %1. The timeout keeps
        // a missing window from blocking the test.
        const auto act = [](const std::string& actions) {
            return std::system(
                ("timeout 20 xdotool search --sync --onlyvisible --name '^Test_game$' " + actions).c_str());
        };
        EXPECT_EQ(act("mousemove --sync --window %1 100 50 mousedown 1"), 0);
        EXPECT_TRUE(game.reach("began 100 150"));
        EXPECT_EQ(act("mousemove --sync --window %1 140 60"), 0);
        EXPECT_TRUE(game.reach("moved 140 140"));
        EXPECT_EQ(act("mouseup 1"), 0);
        EXPECT_TRUE(game.reach("ended 140 140"));
        // The keys below name no window and go to the one with the focus.
        EXPECT_EQ(act("windowfocus --sync %1"), 0);
        EXPECT_EQ(std::system("xdotool key a b BackSpace c Return"), 0);
        // Typing a and b, deleting b and typing c leaves "ac". The lines written for each change
        // in between are skipped.
        EXPECT_TRUE(game.reach("entered ac"));
        EXPECT_EQ(act("windowunmap %1"), 0);
        EXPECT_TRUE(game.reach("background"));
        // The helper above finds only visible windows, so the hidden one needs a search of its
        // own.
        EXPECT_EQ(std::system("xdotool search --name '^Test_game$' windowmap %1"), 0);
        EXPECT_TRUE(game.reach("foreground"));
        EXPECT_EQ(act("mousemove --sync --window %1 100 50 key Escape"), 0);
        EXPECT_TRUE(game.reach("key 6"));
        EXPECT_TRUE(game.reach("stop"));
        EXPECT_EQ(game.end(), 0);
    }
    // Must come before the server's destructor, which waits for the process to end.
    kill(serverId, SIGTERM);
}

TEST_F(HostTest, PlaysSilentlyWithoutASoundCard) {
    // The disk driver starts, but can't open its "card".
    for (const std::string driver : {"none", "disk"}) {
        // Written out in full, because command() always sets the dummy sound driver.
        Command game("SDL_VIDEODRIVER=offscreen SDL_DISKAUDIOFILE=/no/such/folder SDL_AUDIODRIVER=" + driver +
                     " '" TEST_GAME "' --frames 1 --home " + folder + "/home");
        EXPECT_NE(game.rest().find("playing silently on the dummy driver"), std::string::npos) << driver;
        EXPECT_EQ(game.end(), 0);
    }
}
