#pragma once

#include "UI/Dev/TestWindowBase.h"

// What a user with the admin flag gets in place of the hub: buttons that start test battles, open screens, break the
// connection and run the self-tests. The launcher puts it at the bottom of the stack, and it can't be closed.
class DevWindow : public TestWindowBase {
public:
    inline static void (*loadStaticData)() = nullptr;  // the launcher's; unset, nobody is there

    explicit DevWindow(engine::Vec2 size = {0, 0}) : TestWindowBase(size) {}

    void clcClose(engine::Node*) override {}

private:
    void addButtons() override;

    void updateStaticData();  // closes the window after all
    void battle();
    void coopbattle();
    void hub();
    void prebattle() {}
    void determ() {}
    void effects();
    void testQKFunc();
    void reconnect();  // a full reset, which closes the window
    void performReconnect();
    void sreconnect();  // a silent one
    void performSReconnect();
    void lockScreen();
    void unlockScreen();
    void asrt();
    void buy();
    void choiceHero();
    void tutor();
    void coopWeb();
};
