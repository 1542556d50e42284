/*
 * Builds the cover for a wait: a shade stretched from one small picture, drawn beneath a spinner
 * that starts turning by itself when created.
 */
#include "UIExtensions/ScreenLock/LoadingCircle.h"

#include "QK/Screen/QKDefine.h"
#include "UIExtensions/GameButtons/InterfaceSprite.h"
#include "UIExtensions/ScreenLock/LoadingCircleWidget.h"
#include "engine/Director.h"

using namespace engine;

LoadingCircle* LoadingCircle::create() {
    return createAutoreleased<LoadingCircle>([](LoadingCircle* circle) { return circle->init(); });
}

bool LoadingCircle::init() {
    if (!Node::init()) return false;

    Sprite* shade = interfaceSprite("gray_pixel.png");
    const Size screen = Director::getInstance()->getWinSize(), picture = shade->getContentSize();
    if (picture.width > 0 && picture.height > 0) {
        // The scale counts in widths of the picture: 2 points wide on a screen of 1000, it gets
        // 1000 / 2 * 1.1 = 550, a tenth more than the screen needs.
        constexpr float overflow = 1.1f;
        shade->setScale(screen.width / picture.width * overflow, screen.height / picture.height * overflow);
    }
    addChild(shade, -1);

    spinner = LoadingCircleWidget::create(LoadingCircleWidget::Type::Default);
    if (!spinner) return false;
    spinner->setPosition(0, QKDefine::forDevice(27.692308f, 36.f, 55.384617f));
    addChild(spinner);
    return true;
}
