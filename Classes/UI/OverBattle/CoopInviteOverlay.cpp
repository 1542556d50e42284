/*
 * Builds the tab of an incoming call from two atlas sprites and hands its tap to the invitation's
 * window. Both sprites are placed relative to our own origin and scale, so whoever adds the node
 * only has to place it.
 */
#include "UI/OverBattle/CoopInviteOverlay.h"

#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"
#include "UI/OverBattle/CoopInviteWindow.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "engine/Director.h"

using namespace engine;

CoopInviteOverlay* CoopInviteOverlay::create() {
    return createAutoreleased<CoopInviteOverlay>([](CoopInviteOverlay* call) { return call->init(); });
}

bool CoopInviteOverlay::init() {
    if (!Node::init()) return false;
    setScale(Window::getWindowScale());
    // In our own units, so the scale must be set first: 960 wide at scale 0.5 gives 1920 here, and
    // the tab at -960 lands 480 left of the origin.
    const float visibleWidth = Director::getInstance()->getWinSize().width / getScale();

    QKButton* tab = QKButtonFactory::createSpriteButton(QKFuncCreate(this, &CoopInviteOverlay::onClick), Screens::atlas,
                                                        "call-notification-bg.png");
    tab->setAnchorPoint({0, 0.5f});
    tab->setPosition({-visibleWidth / 2, 0});
    addChild(tab);

    if (Sprite* handset = SpriteFactory::crSprite(Screens::atlas, "call-notification-handset.png")) {
        handset->setPosition(Screens::middleOf(*tab));
        tab->addChild(handset);
    }
    return true;
}

void CoopInviteOverlay::onClick() { CoopInviteWindow::showUnlessOpen(); }
