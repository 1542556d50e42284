/*
 * Gives the tests of the battle's views an empty field and the means to fill it and look at it.
 * addMob and addCell create an object in the model, and show places it and lets the window start a
 * turn, after which mobView and cellView can find its view by id. Figures are found by z-order and
 * described as text, and sounds are collected by Ear.
 */
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/Screen/BattleScreenTest.h"
#include "Battle/View/BattleActivatorView.h"
#include "Battle/View/BattleMobView.h"
#include "Battle/View/BattlePlayerView.h"
#include "engine/Label.h"
#include "skeleton/SkeletonNode.h"
#include "support/Ear.h"

// A battle on its screen with an empty field, for a test to put mobs and cells on. Until somebody shoots, no turn ends.
class ViewTest : public BattleScreenTest {
protected:
    using Figure = skeleton::SkeletonNode;

    ViewTest() { Ear::listen(); }

    void startEmpty(const Change& change = {}) {
        // The only mob belongs to the last of the four waves, so the field is empty at first.
        start({wave({}), wave({}), wave({}), wave({{SEXTON, 1}})}, change);
        step();
        // Throws away the sounds of the start, so that takeSounds gives a test only its own.
        Ear::take();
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

    // Gives the first match among the direct children, or null when there is none.
    static Figure* figureAt(const engine::Node* parent, int z) {
        for (Figure* figure : childrenOf<Figure>(parent)) {
            if (figure->getLocalZOrder() == z) return figure;
        }
        return nullptr;
    }
    // Empty when nothing plays on track 0. The figure itself must not be null.
    static std::string animationOf(const Figure* figure) {
        return figure->getCurrent(0) ? figure->getCurrent(0)->name : "";
    }
    // What the visible figures among the children play, from back to front: "30 idle".
    static Texts playing(engine::Node* parent) {
        // The lines follow the order of the children, so these have to be sorted by z first.
        parent->sortAllChildren();
        Texts lines;
        for (const Figure* figure : childrenOf<Figure>(parent)) {
            if (!figure->isVisible()) continue;
            lines.push_back(std::to_string(figure->getLocalZOrder()) + " " + animationOf(figure));
        }
        return lines;
    }

    static Texts takeSounds() {  // without the music
        Texts sounds = Ear::take();
        sounds.erase(std::remove(sounds.begin(), sounds.end(), "zombie_music_battle_loop"), sounds.end());
        return sounds;
    }

private:
    template <class Object>
    static Object& show(Object& object, QKVec2<int> cell) {
        // The cell comes before the turn, so that the object already has its place when the window
        // hears of it.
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
};
