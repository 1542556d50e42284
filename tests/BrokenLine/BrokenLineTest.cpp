// A line that breaks costs an honest player nothing, wherever he is, and once it is back his screen tells the truth.
// Each test plays one flow again and again, and each time the line breaks one place later: before a message on the
// game's line, or a touch of the player. A failure begins with the command that plays that one game again.

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "BrokenLine/Complaints.h"
#include "BrokenLine/Flows.h"
#include "BrokenLine/Ways.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Debug/QKLog.h"
#include "QK/QKFormat/QKFmt.h"
#include "UI/House/HouseWindow.h"
#include "UI/Hub/HubWindow.h"
#include "UI/OverBattle/PreBattleWindow.h"
#include "UI/Settings/SettingsWindow.h"
#include "UI/Tutorial/TutorialHints.h"
#include "engine/Label.h"
#include "engine/Sprite.h"
#include "skeleton/SkeletonNode.h"
#include "support/Belongings.h"
#include "support/Folder.h"

namespace {

// What a player sees of it: texts, pictures and figures.
std::string appearanceOf(const engine::Node& screen) {
    std::string seen;
    for (const engine::Node* node : screen.getChildren()) {
        if (!node->isVisible()) continue;
        if (const auto* label = dynamic_cast<const engine::LabelProtocol*>(node)) seen += label->getString() + "\n";
        if (dynamic_cast<const skeleton::SkeletonNode*>(node)) seen += "a figure\n";
        const auto* sprite = dynamic_cast<const engine::Sprite*>(node);
        if (sprite && !node->getName().empty()) {  // the others are parts of a frame, in any order
            const engine::Rect& piece = sprite->getTextureRect();
            seen += QKFmt("{}: {} {} {}\n", node->getName(), piece.origin.x, piece.origin.y, piece.size.width);
        }
        seen += appearanceOf(*node);
    }
    return seen;
}

// A screen that was open when the line came back shows what it would show if it were opened now.
template <class Screen>
void expectUpToDate(Robot& player) {
    const Screen* old = Robot::sees<Screen>();
    if (!old) return;
    const std::string shown = appearanceOf(*old);
    Screen* anew = Window::show<Screen>();
    player.waitUntil("it to open", [&] { return Robot::sees<Screen>() == anew; });
    EXPECT_EQ(shown, appearanceOf(*anew));
    anew->clcClose(nullptr);
    player.waitUntil("it to close", [&] { return Robot::sees<Screen>() == old; });
}

void expectAllWell(Playthrough& game, const Flow& flow) {
    for (const std::string& refusal : game.getLine().refusals) complain(refusal);

    Robot& player = game.getPlayer();
    for (int frames = 0; frames < 12; ++frames) player.frame();  // counters are renewed twice a second
    expectUpToDate<HouseWindow>(player);
    expectUpToDate<PreBattleWindow>(player);
    if (!Robot::sees<HubWindow>()) player.back();
    player.waitFor<HubWindow>();
    expectUpToDate<HubWindow>(player);

    const int userId = UserController::instance()->uid;
    GameServer& server = game.getServer();
    EXPECT_EQ(server.chargesOf(userId), flow.charges);
    for (const auto& [reporter, report] : server.getCoopReports()) {
        EXPECT_EQ(report, server.getCoopReports().begin()->second);  // both have fought the same battle
    }

    EXPECT_TRUE(UserController::instance()->tutorialController->isGroupFinished(BeginnerTutorial::group));
    EXPECT_EQ(server.tutorialStepOf(userId), static_cast<int>(kTutorialFinished));

    const std::string booksOfClient = belongings();
    game.getLine().tripTime = 0;
    server.resendUserInfo(userId);
    game.getLine().step();
    const std::string booksOfServer = belongings();
    EXPECT_EQ(booksOfClient, booksOfServer);

    player.tap("btnSettings");
    player.waitFor<SettingsWindow>();
}

struct Case {
    Flow flow;
    Way way;
    bool tapsOn;  // while the game's line is bad

    std::string name() const { return flow.name + std::string("_") + way.name + (tapsOn ? "" : "_Waiting"); }
    friend std::ostream& operator<<(std::ostream& out, const Case& self) { return out << self.name(); }
};

class BrokenLine : public testing::TestWithParam<Case> {
protected:
    enum Outcome { AllWell, Failed, NeverBroken, FailedUnbroken = Failed | NeverBroken };

    BrokenLine() {
        if (flow.isSlow) world.lengthenFirstBattle();
        world.publish();
    }

    Outcome play(int place) const {
        QKLog::assertListener = [](const QKLog::AssertReport& report) {
            complain(report.at("func") + ": " + report.at("message"));
        };
        Playthrough game(world, {flow.player, flow.partner, place, GetParam().way.breakLine, GetParam().tapsOn});
        try {
            flow.play(game.getPlayer());
            game.finish();
            expectAllWell(game, flow);
        } catch (const std::exception& error) {
            ADD_FAILURE() << error.what();
        }
        return Outcome((HasFailure() ? Failed : AllWell) | (game.hasBroken() ? AllWell : NeverBroken));
    }

    // In a process of its own, since the game can't start twice in one.
    Outcome playApart(int place) {
        int ends[2];
        if (pipe(ends) != 0) return FailedUnbroken;
        const pid_t child = fork();
        if (child == 0) {
            dup2(ends[1], STDOUT_FILENO);
            dup2(ends[1], STDERR_FILENO);
            host::exitProcess(play(place));
        }
        close(ends[1]);
        std::string& output = lastOutput;
        output.clear();
        char bytes[4096];
        for (ssize_t size; (size = read(ends[0], bytes, sizeof bytes)) > 0;) output.append(bytes, size);
        close(ends[0]);
        int status = 0;
        waitpid(child, &status, 0);
        const Outcome outcome = WIFEXITED(status) ? Outcome(WEXITSTATUS(status)) : FailedUnbroken;
        if (outcome & Failed) complaints += commandFor(place) + "\n" + output;
        return outcome;
    }

    static std::string commandFor(int place) {
        const std::string program = std::filesystem::read_symlink("/proc/self/exe");
        const std::string test = testing::UnitTest::GetInstance()->current_test_info()->name();
        return "BROKEN_LINE_PLACE=" + std::to_string(place) + " " + program + " --gtest_filter='*" + test + "'";
    }

    const Flow& flow = GetParam().flow;
    std::string lastOutput;  // of the game
    std::string complaints;  // kept to the end, or the next process would take our failure for its own
    const Folder folder;
    World world{folder.path};
};

TEST_P(BrokenLine, CostsNothing) {
    const char* onlyPlace = std::getenv("BROKEN_LINE_PLACE");
    if (onlyPlace) {
        playApart(std::atoi(onlyPlace));
        if (complaints.empty()) std::printf("%s", lastOutput.c_str());
    } else {
        for (int place = 0; !(playApart(place) & NeverBroken);) ++place;
    }
    EXPECT_TRUE(complaints.empty()) << complaints;
}

std::vector<Case> allCases() {
    std::vector<Case> cases;
    for (const Flow& flow : flows) {
        for (const Way& way : ways) {
            const bool isAlone = flow.partner.role == Partner::Role::Away;
            if (isAlone ? way.line != Way::Game : way.isForOne) continue;
            cases.push_back({flow, way, true});
            if (way.isLong) cases.push_back({flow, way, false});
        }
    }
    return cases;
}

INSTANTIATE_TEST_SUITE_P(, BrokenLine, testing::ValuesIn(allCases()),
                         [](const auto& info) { return info.param.name(); });

}  // namespace
