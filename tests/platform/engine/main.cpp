/*
 * Runs the engine's tests with hooks that collect assertions and log lines instead of printing
 * them. A test that expects such texts takes them, which also empties the list. After each test
 * the scene, the view and the pool are cleared, and any assertion still in the list then fails
 * that test.
 */
#include <unistd.h>

#include <filesystem>

#include "EngineTest.h"
#include "engine/Base.h"
#include "engine/Files.h"
#include "engine/Hooks.h"

namespace {

std::vector<std::string> asserts, logged;

class CleanEnd : public testing::EmptyTestEventListener {
    void OnTestEnd(const testing::TestInfo&) override {
        engine::Director::getInstance()->runWithScene(nullptr);
        engine::Director::getInstance()->setGLView(nullptr);
        engine::AutoreleasePool::drain();
        for (const std::string& text : takeAsserts()) ADD_FAILURE() << "unexpected assertion: " << text;
    }
};

}  // namespace

std::vector<std::string> takeAsserts() { return std::exchange(asserts, {}); }
std::vector<std::string> takeLog() { return std::exchange(logged, {}); }

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    engine::hooks().onAssert = [](const char*, const char*, int, const std::string& text) { asserts.push_back(text); };
    engine::hooks().log = [](const std::string& text) { logged.push_back(text); };
    // The list of listeners takes ownership, so nothing here deletes the object.
    testing::UnitTest::GetInstance()->listeners().Append(new CleanEnd);
    const std::string folder = "/tmp/enginetest" + std::to_string(getpid());  // nothing from earlier runs
    engine::FileUtils::getInstance()->setWritablePath(folder);
    const int result = RUN_ALL_TESTS();
    // Removes the folder of this process, whether the tests passed or not.
    std::filesystem::remove_all(folder);
    return result;
}
