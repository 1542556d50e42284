/*
 * Checks that settings survive in their file: after each setter, after a restart, after damage,
 * with several threads and when the process is killed. A restart is played by creating another
 * QKSettings, which reads the file that the former one wrote. Setters write the file at once,
 * while reading a key or changing a value through objectForKey doesn't. Each test has a folder of
 * its own, so no file is left over from another.
 */
#include "QK/QKSettings.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <limits>
#include <random>
#include <thread>

#include "engine/Files.h"

namespace {

using namespace std::string_literals;

class Settings : public testing::Test {
protected:
    void SetUp() override {
        std::string folder = testing::TempDir() + "settingsXXXXXX";
        // mkdtemp replaces the X characters in place, so it needs the string's own writable
        // buffer.
        ASSERT_TRUE(mkdtemp(&folder[0]));
        engine::FileUtils::getInstance()->setWritablePath(folder + "/");
        path = folder + "/QKSettings.bin";
    }
    void TearDown() override { std::filesystem::remove_all(engine::FileUtils::getInstance()->getWritablePath()); }

    std::string content() const {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    void putFile(const std::string& bytes) const { std::ofstream(path, std::ios::binary) << bytes; }

    std::string path;
};

}  // namespace

TEST_F(Settings, StartEmptyAndWriteEveryChange) {
    QKSettings settings;
    EXPECT_FALSE(settings.isSet("a"));
    EXPECT_EQ(settings.intForKey("a"), 0);
    EXPECT_EQ(settings.stringForKey("a"), "");
    EXPECT_TRUE(settings.arrayForKey("a").isUndef());
    EXPECT_FALSE(std::filesystem::exists(path));

    settings.setInt(5, "a");
    settings.setBool(false, "b");
    settings.setString("a", "c");
    // The s suffix keeps the zero byte, at which a plain C string would end. Removing b below
    // takes out exactly \x03\x62\x02 and leaves the other bytes as they are.
    EXPECT_EQ(content(), "\x09\x01\x03\x61\x04\x05\x03\x62\x02\x03\x63\x06\x00\x01"s);
    settings.removeObject("b");
    EXPECT_EQ(content(), "\x09\x01\x03\x61\x04\x05\x03\x63\x06\x00\x01"s);
}

TEST_F(Settings, ComeBackAfterARestart) {
    Amf nested(Amf::Array);
    nested["list"].add("x");
    {
        QKSettings settings;
        settings.setInt(std::numeric_limits<int>::min(), "int");
        settings.setFloat(0.1f, "float");
        settings.setDouble(0.1, "double");
        // Strings can be read as booleans too: "0" gives false and "7" gives true.
        settings.setString("0", "no");
        settings.setString("7", "yes");
        settings.setBool(true, "on");
        settings.setBool(false, "off");
        settings.setDictionary(nested, "nested");
        settings.setData({1, 0, 2}, "data");
        settings.setDate(258, "date");
        // Creates the entry in memory only. As nothing is written afterwards, the restart doesn't
        // know it.
        settings.objectForKey("made");
    }
    QKSettings settings;
    EXPECT_EQ(settings.intForKey("int"), std::numeric_limits<int>::min());
    EXPECT_EQ(settings.floatForKey("float"), 0.1f);
    EXPECT_EQ(settings.doubleForKey("double"), 0.1);
    EXPECT_FALSE(settings.boolForKey("no"));
    EXPECT_TRUE(settings.boolForKey("yes"));
    EXPECT_TRUE(settings.boolForKey("on"));
    EXPECT_FALSE(settings.boolForKey("off"));
    // A stored false is still a value, unlike a missing key, which also reads as false.
    EXPECT_TRUE(settings.isSet("off"));
    EXPECT_EQ(settings.dictionaryForKey("nested").dump(), nested.dump());
    EXPECT_EQ(settings.dataForKey("data"), (Amf::Bytes{1, 0, 2}));
    // The date is kept as four bytes, the lowest first: 258 = 2 + 1 * 256.
    EXPECT_EQ(settings.dataForKey("date"), (Amf::Bytes{2, 1, 0, 0}));
    EXPECT_EQ(settings.dateForKey("date"), 0);
    EXPECT_FALSE(settings.isSet("made"));  // no setter came after it
    settings.objectForKey("made") = 3;
    EXPECT_EQ(settings.intForKey("made"), 3);
}

TEST_F(Settings, ADamagedFileHealsWithTheNextChange) {
    for (const std::string& damaged : {""s, "\x04"s, "\x09\x01\x03\x61\x04\x05\x03\x62\xFF"s}) {
        putFile(damaged);
        QKSettings settings;
        EXPECT_FALSE(settings.isSet("x"));
        settings.setInt(1, "x");
        EXPECT_EQ(QKSettings().intForKey("x"), 1);
    }
    // The file now stems from the last case, whose a came before the broken part. It was kept and
    // written back together with x.
    EXPECT_EQ(QKSettings().intForKey("a"), 5);  // read before the damage
}

TEST_F(Settings, AnyThreadMayUseThem) {
    QKSettings* settings = QKSettings::instance();
    // Each thread writes a key of its own while reading others. A lost change would leave some key
    // below 50.
    const auto work = [settings](int thread) {
        const std::string key = "thread " + std::to_string(thread);
        for (int i = 1; i <= 50; ++i) {
            settings->setInt(i, key);
            settings->boolForKey("missing");
            settings->stringForKey("thread 0");
        }
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) threads.emplace_back(work, i);
    for (std::thread& thread : threads) thread.join();
    // Reads the file anew, so the values must have reached it and not just the shared object.
    const QKSettings read;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(read.intForKey("thread " + std::to_string(i)), 50);
}

// A process that does nothing but write is killed at some moment, again and again.
TEST_F(Settings, SurviveTheEndOfTheProcessAtAnyMoment) {
    const auto state = [](int number) {
        Amf value(Amf::Array);
        value["number"] = number;
        // The long list takes time to write, and a mix of two states would show in it.
        for (int i = 0; i < 5000; ++i) value["list"].add(number);
        return value;
    };
    std::mt19937 random(3);
    int last = 0;
    for (int round = 0; round < 40; ++round) {
        int saved[2];
        ASSERT_EQ(pipe(saved), 0);
        const pid_t writer = fork();
        if (writer == 0) {
            QKSettings settings;
            for (int number = last + 1;; ++number) {
                settings.setObject(state(number), "state");
                // Reported only after setObject has returned, so a number that arrives stands for
                // a state that must be in the file. The child never leaves this loop; it ends by
                // the signal or by _exit.
                if (write(saved[1], &number, sizeof(number)) < 0) _exit(1);
            }
        }
        // With the parent's writing end closed, read returns 0 if the writer dies early, and the
        // test fails instead of waiting forever.
        close(saved[1]);
        int number = 0;
        for (unsigned i = random() % 3 + 1; i > 0; --i) ASSERT_EQ(read(saved[0], &number, sizeof(number)), 4);
        // Waits for a random while, so that the kill hits any stage of writing. The fence keeps
        // the compiler from dropping the empty loop.
        for (unsigned i = random() % 100000; i > 0; --i) std::atomic_signal_fence(std::memory_order_seq_cst);
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);
        close(saved[0]);

        const QKSettings settings;
        const Amf& found = settings.dictionaryForKey("state");
        last = found.getInt("number", 0);
        // The writer may have got further than was read: after reading 2 the file may already hold
        // 3. An older state would be a loss. The next round goes on from the number found.
        ASSERT_GE(last, number);
        ASSERT_EQ(found.serializeAmf(), state(last).serializeAmf());
    }
}
