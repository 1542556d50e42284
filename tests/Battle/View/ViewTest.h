#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/Screen/BattleScreenTest.h"
#include "Battle/View/BattleActivatorView.h"
#include "Battle/View/BattleMobView.h"
#include "Battle/View/BattlePlayerView.h"
#include "engine/Audio.h"
#include "engine/Label.h"
#include "skeleton/SkeletonNode.h"

// A battle on its screen with an empty field, for a test to put mobs and cells on. Until somebody shoots, no turn ends.
class ViewTest : public BattleScreenTest {
protected:
    using Figure = skeleton::SkeletonNode;

    ViewTest() {
        engine::hooks().createAudioBackend = [] {
            auto* ear = new Ear;
            ear->autorelease();
            return ear;
        };
    }

    void startEmpty(const Change& change = {}) {
        start({wave({}), wave({}), wave({}), wave({{SEXTON, 1}})}, change);
        step();
        takeSounds();
    }

    // With its view.
    template <class Article>
    static BattleMob& addMob(const Article& article, QKVec2<int> cell) {
        return show(*model().mobsManager->addMob(article), cell);
    }
    template <class Article>
    static BattleActivator& addCell(const Article& article, QKVec2<int> cell) {
        return show(*model().activatorsManager->addActivator(article), cell);
    }

    // Null when there is none.
    static BattleMobView* mobView(int id) { return viewOf(id, &BattleMobView::getMobId); }
    static BattleActivatorView* cellView(int id) { return viewOf(id, &BattleActivatorView::getActivatorId); }

    static Figure* figureAt(const engine::Node* parent, int z) {
        for (Figure* figure : childrenOf<Figure>(parent)) {
            if (figure->getLocalZOrder() == z) return figure;
        }
        return nullptr;
    }
    static std::string animationOf(const Figure* figure) {
        return figure->getCurrent(0) ? figure->getCurrent(0)->name : "";
    }
    // What the visible figures among the children play, from back to front: "30 idle".
    static Texts playing(engine::Node* parent) {
        parent->sortAllChildren();
        Texts lines;
        for (const Figure* figure : childrenOf<Figure>(parent)) {
            if (!figure->isVisible()) continue;
            lines.push_back(std::to_string(figure->getLocalZOrder()) + " " + animationOf(figure));
        }
        return lines;
    }

    static Texts takeSounds() { return std::exchange(heard, {}); }  // the effects that the package had a file for

private:
    struct Ear : engine::AudioBackendInterface {
        bool init() override { return true; }
        int play2d(const std::string& path, bool, float) override {
            if (path.find("/SFX/") != std::string::npos) heard.push_back(std::filesystem::path(path).stem());
            return -1;
        }
        void setVolume(int, float) override {}
        void setLoop(int, bool) override {}
        void pause(int) override {}
        void resume(int) override {}
        void stop(int) override {}
        void stopAll() override {}
        float getDuration(int) override { return 0; }
        float getCurrentTime(int) override { return 0; }
        bool setCurrentTime(int, float) override { return false; }
        void setFinishCallback(int, const std::function<void(int, const std::string&)>&) override {}
        void resetFinishCallback(int) override {}
        void preload(const std::string&, std::function<void(bool)>) override {}
    };

    template <class Object>
    static Object& show(Object& object, QKVec2<int> cell) {
        object.setAnchorCell(cell);
        window().turnStarted(0);
        return object;
    }
    template <class View>
    static View* viewOf(int id, int (View::*getId)() const) {
        for (View* view : childrenOf<View>(window().getArena())) {
            if ((view->*getId)() == id) return view;
        }
        return nullptr;
    }

    inline static Texts heard;
};
