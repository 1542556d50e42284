/*
 * Runs the shared library inside a real Java machine, as a child process, and judges it by its
 * exit code and by what it printed. Ended starts a command, gathers its output and waits for its
 * end, all in its constructor, so a test has the whole story at once. One test lets Java and the
 * library call each other; the other makes the library crash and has a second program read the
 * dump.
 */
#include <gtest/gtest.h>

#include <csignal>
#include <regex>

#include "coop/Program.h"
#include "support/WritableFolder.h"

namespace {

struct Ended {
    explicit Ended(std::vector<std::string> command) {
        // The lone sh becomes $0 and the command becomes $@. Because of exec the shell is replaced
        // by the command, whose own end is then what wait sees; errors join the output, and no
        // core file is left behind.
        command.insert(command.begin(), {"/bin/sh", "-c", R"(ulimit -c 0; exec "$@" 2>&1)", "sh"});
        Program program(command);
        for (std::vector<std::string> lines; !(lines = program.read()).empty();) {
            for (const std::string& line : lines) output += line + "\n";
        }
        exitCode = program.wait();
    }
    bool printed(const std::string& piece) const { return output.find(piece) != output.npos; }

    std::string output;
    int exitCode;
};

TEST(JavaMachine, FindsNoFaultWithTheEntriesNorWithTheCallsOfJava) {
    const WritableFolder folder;
    const Ended java({JAVA, "-Xcheck:jni", "--enable-native-access=ALL-UNNAMED", "-cp", PHONE, "Phone",
                      GRAVETIDE_SHARED, PROBE, folder.path, "talk"});
    SCOPED_TRACE(java.output);
    EXPECT_EQ(java.exitCode, 0);
    // The checks of -Xcheck:jni speak up in the output without changing the exit code. Newer Java
    // also warns of native code unless access is enabled, which would be caught here too.
    EXPECT_FALSE(std::regex_search(java.output, std::regex("warning|fatal", std::regex::icase)));
    for (const char* piece : {
             "main: applicationEntry\n", "main: nativeCheckLibrary!\n",
             "::Java_org_vexel_lib_VexelRenderer_nativeSurfaceCreated\n", "loadServerDataDidFinished('я😀')",
             "loadProductsDidFinished({sku: caps; title: ; price: 1 $}, {sku: ; title: ; price: })",
             "clickOnNotification(7, 'a', 'b', local)", "vitrineAppBannersLoadDataComplete",
             "quilloSupportTicketResponse('true')", "Java: uid 0, log ''\n", "Java: event purchase caps\n",
             "Java: event e {a=1}\n", "Java: products [caps=x]\n",
             "Probe: 100 notifications, the last 99 😀 5000000000 in group 3\n", "Probe: country 'US', user ''\n",
             "create Authorisation",              // the game has begun to log in
             "ThreadManager17mainThreadRunloop",  // a name in the log's stack trace
         }) {
        EXPECT_TRUE(java.printed(piece)) << piece;
    }
}

TEST(JavaMachine, ACrashLeavesADumpThatNamesTheLibrary) {
#ifndef __x86_64__
    GTEST_SKIP() << "the program that reads the dump is for x86 alone";
#endif
    const WritableFolder folder;
    const Ended java({JAVA, "-XX:-UsePerfData", "-cp", PHONE, "Phone", GRAVETIDE_SHARED, PROBE, folder.path, "crash"});
    EXPECT_EQ(java.exitCode, 128 + SIGSEGV);
    // The match points into java.output, which must therefore outlive it.
    std::smatch dump;
    ASSERT_TRUE(std::regex_search(java.output, dump, std::regex("main: Dump path: (" + folder.path + ".*\\.dmp)\n")))
        << java.output;

    const Ended reader({MINIDUMP_STACKWALK, dump[1]});
    SCOPED_TRACE(reader.output);
    EXPECT_EQ(reader.exitCode, 0);
    EXPECT_TRUE(reader.printed("Crash reason:  SIGSEGV"));
    // The address is the one that Probe hands to the encoder as its data, and the top frame below
    // has to lie in the game's library, not in Probe.
    EXPECT_TRUE(reader.printed("Crash address: 0x10\n"));
    EXPECT_TRUE(reader.printed("(crashed)\n 0  libgravetide.so + 0x"));
}

}  // namespace
