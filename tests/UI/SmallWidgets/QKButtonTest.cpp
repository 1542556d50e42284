/*
 * Checks buttons made directly or by the factory: where they take a touch, the order of sound and
 * action, how their layers are sized, and how they replace a node of a layout. A button runs its
 * clickSoundFunctor first and then the functor it was created with. Tests often pass count as the
 * latter and compare clicked before and after a simulated drag. The functors are bound to an
 * Owner, and one whose target has died is skipped.
 */
#include "Owner.h"
#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"

#include "UIExtensions/UiScrollView2/UiScrollView2.h"
#include "support/ConsoleLog.h"
#include "support/Screen.h"
#include "support/WindowTest.h"

using namespace engine;

namespace {

constexpr char atlas[] = "gui/MainInterface/MainInterface";

class QKButtonTest : public WindowTest {
protected:
    QKButtonTest() {
        writeInterfaceAtlas({{"wide.png", 200, 100}, {"button_green.png", 30, 30}, {"Bg_Black.png", 30, 30}});
        std::filesystem::create_directory(folder.path + "fonts");
        std::filesystem::copy("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", folder.path + "fonts/rub_cb.ttf");
    }

    QKButton* show(QKButton* button) {
        button->setPosition(centre);
        scene->addChild(button);
        return button;
    }
    QKButton* wideButton() { return QKButtonFactory::createSpriteButton(count, atlas, "wide.png"); }
    // True only if the drag raised clicked by exactly one, so a button that fires twice fails as
    // well.
    bool clicks(const Vec2& from, const Vec2& to) {
        const int before = clicked;
        drag(from, to, 2);
        return clicked == before + 1;
    }
    bool clicks(const Vec2& point) { return clicks(point, point); }

    Owner owner;
    int clicked = 0;
    // Has to be declared after owner, because its initializer already uses it.
    const QKFunctorT<void> count = owner.calls([this] { ++clicked; });
};

TEST_F(QKButtonTest, ATouchMustBeginAndEndOnIt) {
    show(wideButton());
    // The button is 200 by 100: its corner still counts as inside, one unit beyond the edge does
    // not.
    const Vec2 corner = centre + Vec2(100, 50), beside = centre + Vec2(101, 0);
    EXPECT_TRUE(clicks(centre, corner));
    EXPECT_FALSE(clicks(centre, beside));
    EXPECT_FALSE(clicks(beside, centre));
}

TEST_F(QKButtonTest, OnlyTheBlackStyleIsNotGrownToAFingertip) {
    // The pictures are 30 wide. A reach of 37.5 each way means a touch area of 75 by 75, also for
    // a button that was given no layers, while the black style keeps its own 15 each way.
    const std::pair<std::function<QKButton*()>, float> cases[] = {
        {[&] { return QKButton::create(count); }, 37.5f},
        {[&] { return QKButtonFactory::createLabelButton(count, ButtonStyle::GREEN, "A long text"); }, 37.5f},
        {[&] { return QKButtonFactory::createLabelButton(count, ButtonStyle::BLACK, "A long text"); }, 15.f}};
    for (const auto& [create, reach] : cases) {
        QKButton* button = show(create());
        EXPECT_TRUE(clicks(centre + Vec2(reach, -reach))) << reach;
        EXPECT_FALSE(clicks(centre + Vec2(reach + 1, 0))) << reach;
        button->removeFromParent();
    }
}

TEST_F(QKButtonTest, TheSoundComesFirstAndIsSkippedWhenItsTargetIsGone) {
    std::string heard;
    auto speaker = std::make_unique<Owner>();
    QKButton* button = show(QKButton::create(owner.calls([&] { heard += "action "; })));
    button->clickSoundFunctor = speaker->calls([&] { heard += "sound "; });
    tap(centre);
    // The functor does not keep its target alive: once speaker is gone, the second tap runs the
    // action alone.
    speaker.reset();
    tap(centre);
    EXPECT_EQ(heard, "sound action action ");
}

TEST_F(QKButtonTest, TheFactorysButtonsPlayTheTap) {
    show(wideButton());
    const ConsoleLog log;
    tap(centre);
    EXPECT_EQ(log.count("Play sound for effect : zombie_UI_tap1"), 1);
}

TEST_F(QKButtonTest, EitherCallMayFreeIt) {
    for (const bool bySound : {false, true}) {
        // Captured by reference, since the functor has to exist before the button that it removes.
        QKButton* button = nullptr;
        const QKFunctorT<void> remove = owner.calls([&] { button->removeFromParent(); });
        button = show(QKButtonFactory::createSpriteButton(bySound ? count : remove, atlas, "wide.png"));
        button->clickSoundFunctor = bySound ? remove : count;
        // The count has to rise even if the sound, which comes first, has already removed the
        // button.
        EXPECT_TRUE(clicks(centre));
        EXPECT_FALSE(clicks(centre));
    }
}

TEST_F(QKButtonTest, WhatIsScrolledOutOfSightTakesNoTouch) {
    UiScrollView2* view = UiScrollView2::create({300, 400}, ScrollingDirection::VERTICAL);
    view->setContentSize({300, 2000});
    view->setPosition(Vec2());
    Window* window = Window::show<Window>();
    window->addChild(view);
    window->addButtonStateObserver(view->buttons);
    QKButton* button = wideButton();
    view->addChildAtPos(button, {150, -50});
    // This offset and the one below differ by 110, more than the button's height of 100, so the
    // button is out of sight here and in sight there.
    view->setContentOffset({0, -1890});
    step();
    // Scrolled away is not hidden: the node still counts as visible in its tree, so the touch is
    // refused for its place and not for its visibility.
    ASSERT_TRUE(button->isVisibleInTree());
    EXPECT_FALSE(clicks(centreOf(button)));
    view->setContentOffset({0, -2000});
    step();
    EXPECT_TRUE(clicks(centreOf(button)));
}

TEST_F(QKButtonTest, LayersStackAndFollowItsSize) {
    QKButton* button = QKButtonFactory::createLabelButton(count, ButtonStyle::GREEN, "Go");
    button->setBackgroundLayer(std::make_unique<QKButtonLayerSprite>(atlas, "wide.png"));
    const auto& layers = button->getChildren();
    ASSERT_EQ(layers.size(), 3u);
    EXPECT_EQ(layers.at(0)->getContentSize(), Size(200, 100));
    const Size textSize = layers.at(1)->getContentSize();

    button->setContentSize({400, 300});
    // All layers are centred, but only the first takes the new size. The text and the last layer
    // keep their own.
    for (const Node* layer : layers) EXPECT_EQ(layer->getPosition(), Vec2(200, 150));
    EXPECT_EQ(layers.at(0)->getContentSize(), Size(400, 300));
    EXPECT_EQ(layers.at(1)->getContentSize(), textSize);
    EXPECT_EQ(layers.at(2)->getContentSize(), Size(200, 100));
    button->setString("Stop");
    EXPECT_EQ(dynamic_cast<Label&>(*layers.at(1)).getString(), "Stop");
}

TEST_F(QKButtonTest, TakesThePlaceOfALayoutsNode) {
    Node* layout = Node::create();
    scene->addChild(layout);
    // Puts the node's box at (100, 350), 100 by 50: the anchor is the top left corner at (100,
    // 400), and the scale halves the size of 200 by 100.
    const auto place = [&](auto* node) {
        node->setContentSize({200, 100});
        node->setAnchorPoint({0, 1});
        node->setPosition(100, 400);
        node->setScale(0.5f);
        node->setName("it");
        layout->addChild(node, 3);
        step();  // the layout alone holds it now
        return node;
    };
    const std::pair<std::function<QKButton*()>, bool> cases[] = {
        {[&] { return QKButtonFactory::createForExistingSprite(count, place(Sprite::create())); }, true},
        {[&] { return QKButtonFactory::createForExisting9Sprite(count, place(Scale9Sprite::create())); }, true},
        {[&] { return QKButtonFactory::createForExistingNode(count, place(Node::create())); }, false}};
    for (const auto& [create, keepsNode] : cases) {
        const QKButton* button = create();
        ASSERT_EQ(layout->getChildren().size(), 1u);
        EXPECT_EQ(button->getBoundingBox(), Rect(100, 350, 100, 50));
        EXPECT_EQ(button->getLocalZOrder(), 3);
        EXPECT_EQ(button->clickSoundFunctor.get(), QKButtonFactory::getButtonDefaultClickSound().get());
        // A sprite becomes a child of the button, so it has to survive leaving the layout, its
        // sole holder; a plain node is dropped.
        const Node* node = button->getChildByName("it");
        ASSERT_EQ(node != nullptr, keepsNode);
        if (node) {
            EXPECT_EQ(node->getBoundingBox(), Rect(50, 25, 100, 50));
        }
        EXPECT_TRUE(clicks({199, 351}));
        layout->removeAllChildren();
    }
}

TEST_F(QKButtonTest, WhatIsMissingIsReportedAndLeftOut) {
    ExpectedAsserts asserts;
    EXPECT_FALSE(QKButtonFactory::createForExistingSprite(count, Sprite::create()));
    EXPECT_FALSE(QKButtonFactory::createForExisting9Sprite(count, Scale9Sprite::create()));
    EXPECT_FALSE(QKButtonFactory::createForExistingNode(count, Node::create()));
    EXPECT_EQ(asserts.take(), Texts(3, "sprite has no parent"));
    EXPECT_FALSE(QKButtonFactory::createForExistingSprite(count, nullptr));
    EXPECT_FALSE(QKButtonFactory::createLabelButton(count, ButtonStyle{0}, ""));
    EXPECT_EQ(asserts.take(), (Texts{"sprite is nullptr", "unknown button style"}));

    // Without its sprite the button is still made: it has no children but takes touches.
    QKButton* button = show(QKButtonFactory::createSpriteButton(count, static_cast<Sprite*>(nullptr)));
    auto label = std::make_unique<QKButtonLayerLabel>(static_cast<Label*>(nullptr));
    label->setColor("FF0000")->setStroke(2, "000000")->setString("unseen");
    button->setLabelLayer(std::move(label));
    button->setString("unseen");
    EXPECT_EQ(asserts.take(), (Texts{"sprite is nullptr", "label is nullptr", "not label layer"}));
    EXPECT_TRUE(button->getChildren().empty());
    EXPECT_TRUE(clicks(centre));
}

TEST_F(QKButtonTest, TheTextHasItsColourAndAnOutlineFromWidthOne) {
    openScreen()->setDesignResolutionSize(96, 64, 0);
    auto layer = std::make_unique<QKButtonLayerLabel>("fonts/rub_cb.ttf", 40);
    // The raw pointer stays valid after the move below, as the button then owns the layer.
    QKButtonLayerLabel* label = layer->setColor("FF0000");
    QKButton* button = show(QKButton::create(count));
    button->setPosition(48, 32);
    button->setLabelLayer(std::move(layer));
    button->setString("I");
    const auto shows = [](const Color3& color) {
        drawFrame();
        for (int x = 38; x < 58; ++x) {
            // Needs a pixel of exactly this colour, so blended edge pixels do not count.
            if (rgbAt(x, 32) == color) return true;
        }
        return false;
    };
    label->setStroke(2, "00FF00");
    EXPECT_TRUE(shows({255, 0, 0}));
    EXPECT_TRUE(shows({0, 255, 0}));
    label->setStroke(0, "00FF00");
    EXPECT_FALSE(shows({0, 255, 0}));
}

}  // namespace
