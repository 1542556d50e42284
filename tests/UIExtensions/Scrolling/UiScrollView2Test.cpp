/*
 * Drives a scroll view, vertical unless a test asks otherwise, with touches and calls and reads
 * its offset. The offset is -5000 while the start of the content lies at the view's upper edge and
 * -200 at the end, so the place (150, -100) in the content is first seen at (250, 200) in the
 * world. The fixture is the view's delegate: it records the reported offset and then runs a hook,
 * which comes last because it may free the view.
 */
#include "UIExtensions/UiScrollView2/UiScrollView2.h"

#include "ScrollingTest.h"

using namespace engine;

namespace {

// A view of 300 x 200 on a content 5000 high; it covers the world from (100, 100) to (400, 300).
class ScrollView : public ScrollingTest, public UiScrollView2Protocol {
protected:
    ScrollView() { makeView(); }

    void makeView(ScrollingDirection direction = ScrollingDirection::VERTICAL, Size content = {300, 5000}) {
        if (view) view->removeFromParent();
        view = show(UiScrollView2::create({300, 200}, direction));
        view->delegate = this;
        view->setContentSize(content);
        step();
    }
    void scrollViewDidScroll(UiScrollView2*, Vec2 offset) override {
        heard.push_back(offset.y);
        if (onScroll) onScroll();
    }

    AButton* addButton(Vec2 place, int tag = -1) {
        auto* button = new AButton;
        button->autorelease();
        button->setWidth(80);
        button->setHeight(80);
        button->setTag(tag);
        button->setCallback([this](RefCounted*) { ++clicks; });
        view->addChildAtPos(button, place);
        return button;
    }
    Node* addItem(Rect place) {
        Node* item = Node::create();
        item->setContentSize(place.size);
        view->addChildAtPos(item, place.origin);
        return item;
    }
    std::vector<int> visibleItems() {
        step();
        std::vector<int> indexes;
        const RefVector<Node> items = view->getItems();
        for (Node* item : items) {
            if (item->isVisible()) indexes.push_back(items.getIndex(item));
        }
        return indexes;
    }
    float y() const { return view->getContentOffset().y; }

    UiScrollView2* view = nullptr;
    std::vector<float> heard;
    std::function<void()> onScroll;
    int clicks = 0;
};

TEST_F(ScrollView, ADragScrollsOnceItIsNoTapAnyMore) {
    addButton({150, -100});
    press({250, 200});
    moveBy({0, 20});
    step();
    // A way of 20 may still be a tap, so nothing moves. The next move ends that and scrolls the
    // whole way at once: 20 + 13 = 33, hence -4967 as the one report. The 40 sideways are dropped
    // in a vertical view.
    EXPECT_EQ(view->getContentOffset(), Vec2(0, -5000));
    moveBy({40, 13});
    EXPECT_EQ(view->getContentOffset(), Vec2(0, -4967));
    EXPECT_EQ(heard, std::vector<float>{-4967});
    moveBy({-40, -3});
    releaseAtRest();
    step(30);
    EXPECT_EQ(y(), -4970);
    EXPECT_EQ(clicks, 0);

    // The button has gone up by 30 with the content, to 230. The move of 20 remains a tap and
    // clicks, yet it is scrolled afterwards all the same: -4970 + 20 = -4950.
    press({250, 230});
    moveBy({0, 20});
    releaseAtRest();
    EXPECT_EQ(clicks, 1);
    step();
    EXPECT_EQ(y(), -4950);
}

TEST_F(ScrollView, AFlingGoesOnAfterACleanUpAndEndsAtTheStart) {
    view->setContentOffset({0, -4900});
    press({250, 250});
    moveBy({0, -40});
    moveBy({0, -40});
    release();
    const RefPtr<Node> kept(view);
    view->removeFromParent();
    scene->addChild(view);
    step(60);
    // The speed of 40 points in 16 ms carries the view past its start, below -5005, before it
    // comes back to -5000.
    EXPECT_LT(*std::min_element(heard.begin(), heard.end()), -5005);
    EXPECT_EQ(y(), -5000);
}

TEST_F(ScrollView, TouchesThatDoNotScroll) {
    const auto scrollsFrom = [&](Vec2 place) {
        const float before = y();
        press(place);
        moveBy({0, 40});
        releaseAtRest();
        return y() != before;
    };
    EXPECT_FALSE(scrollsFrom({250, 99}));
    for (bool on : {false, true}) {
        view->setVisible(on);
        EXPECT_EQ(scrollsFrom({250, 101}), on);
    }
    for (bool on : {false, true}) {
        view->scrollEnabled = on;
        EXPECT_EQ(scrollsFrom({250, 200}), on);
    }
    for (bool on : {false, true}) {
        view->buttons->setIsEnabled(on, ButtonsControllerEnableFlag::Window);
        EXPECT_EQ(scrollsFrom({250, 200}), on);
    }
    view->disableButtons();
    EXPECT_FALSE(scrollsFrom({250, 200}));
    EXPECT_FALSE(view->buttons->getIsEnabled());
    view->enableButtons();

    press({250, 200}, 7);
    EXPECT_FALSE(scrollsFrom({250, 200}));  // a second finger
}

TEST_F(ScrollView, ADragIsMeasuredInTheViewsOwnPointsAndSurvivesScaleZero) {
    view->setScale(2);
    EXPECT_EQ(view->getViewRect(), Rect(100, 100, 600, 400));
    press({650, 350});
    moveBy({0, 100});
    EXPECT_EQ(y(), -4950);
    view->setScale(0);
    // At scale 0 a way has no length in the view. These 10 points are lost and not caught up
    // later, so the last move goes from -4950 to -4940.
    moveBy({0, 10});
    step();
    view->setScale(1);
    moveBy({0, 10});
    EXPECT_EQ(y(), -4940);
}

TEST_F(ScrollView, AButtonScrolledOutOfSightTakesNoTap) {
    addButton({150, 0});  // half of it
    // The button is 80 high with its middle on the view's upper edge at 300, so 310 hits the half
    // that is cut off and 290 the half in sight.
    for (const auto& [place, expected] : {std::pair{310.f, 0}, std::pair{290.f, 1}}) {
        press({250, place});
        release();
        EXPECT_EQ(clicks, expected);
        step();
    }
}

TEST_F(ScrollView, ItemsFarOutOfSightAreHidden) {
    for (int row = 0; row < 20; ++row) addItem({0, -50.f * (row + 1), 300, 50});
    const AButton* button = addButton({0, -3000});
    // The numbers fit a margin of half the view on either side, here 100. At the start it reaches
    // down to 300, where item 6 begins. At offset -4510 the view shows 490 to 690 and the margin
    // 390 to 790, which takes in items 7 to 15. The button at -3000 is far outside and stays
    // visible: it is not among the items.
    EXPECT_EQ(visibleItems(), (std::vector{0, 1, 2, 3, 4, 5, 6}));
    view->setContentOffset({0, -4510});
    EXPECT_EQ(visibleItems(), (std::vector{7, 8, 9, 10, 11, 12, 13, 14, 15}));
    EXPECT_TRUE(button->isVisibleInTree());
}

TEST_F(ScrollView, AHorizontalViewStartsAtTheLeftAndKeepsItsContentInSight) {
    makeView(ScrollingDirection::HORIZONTAL, {2000, 200});
    for (int column = 0; column < 10; ++column) addItem({200.f * column, -200, 200, 200});
    press({390, 200});
    moveBy({-360, 50});
    releaseAtRest();
    // The view shows 360 to 660, and half its width on either side makes 210 to 810: item 0 ends
    // at 200, item 4 begins at 800.
    EXPECT_EQ(visibleItems(), (std::vector{1, 2, 3, 4}));
    EXPECT_EQ(view->getContentOffset(), Vec2(-360, -200));

    view->setPointVisible({690, 0}, true);
    // The least move that shows 690 puts it on the right edge: 690 - 300 = 390.
    EXPECT_EQ(view->getContentOffset(), Vec2(-390, -200));
    EXPECT_TRUE(view->isPointVisible({690, 250}));
    EXPECT_FALSE(view->isPointVisible({389, 250}));
}

TEST_F(ScrollView, ItemsAndButtonsAreFoundAndRemovedAlike) {
    Node* item = addItem({10.9f, -20.9f, 1, 1});
    item->setName("item");
    AButton *near = addButton({0, 4900}, 7), *far = addButton({0, 0}, 8);
    view->addChild(nullptr);
    // Fractions are cut off: (10.9, -20.9) becomes (10, -20), which is (100 + 10, 300 - 20) in the
    // world.
    EXPECT_EQ(item->convertToWorldSpace({}), Vec2(110, 280));
    EXPECT_EQ(view->convertToScrollSpace({110, 280}), Vec2(10, -20));
    EXPECT_EQ(view->getChildByName("item"), item);
    EXPECT_EQ(view->getChildByTag(8), far);
    EXPECT_EQ(view->getChildButtonByTag(7), near);
    EXPECT_EQ(view->getButtonByWorldPos({100, 200}), near);
    EXPECT_EQ(view->getItems().size(), 1u);

    step();
    view->removeChildByTag(7);
    EXPECT_FALSE(view->getChildButtonByTag(7));
    view->removeAllChildren();
    EXPECT_TRUE(view->getItems().empty());
    EXPECT_FALSE(view->getButtonByWorldPos({}));

    addButton({150, -100});
    press({250, 200});
    release();
    EXPECT_EQ(clicks, 1);
}

TEST_F(ScrollView, ItIsPlacedByItsCentre) {
    view->setViewSize({100, 400});
    EXPECT_EQ(view->getPosition(), Vec2(250, 200));
    EXPECT_EQ(view->getBoundingBox(), Rect(200, 0, 100, 400));
    EXPECT_EQ(view->convertToScrollSpace({200, 400}), Vec2());
}

TEST_F(ScrollView, FocusCentresAPointAsFarAsTheContentAllows) {
    // A point is centred by the offset -5000 - point - 100, so -2500 gives -2600. For -10 that
    // would be -5090 and for -4990 it would be -110, so both stop at an end. The relative value
    // falls from 1 at -5000 to 0 at -200, and -2600 is halfway.
    const struct { float point, offset, relative; } cases[] = {{-10, -5000, 1}, {-2500, -2600, 0.5f}, {-4990, -200, 0}};
    for (const auto& c : cases) {
        addItem({40, c.point, 1, 1})->setName(std::to_string(c.point));
        view->focusToNodeByName(std::to_string(c.point));
        EXPECT_EQ(view->getContentOffset(), Vec2(0, c.offset));
        EXPECT_EQ(view->getContentOffsetRelative(true), c.relative);
    }
    view->focusToNodeByTag(404);
    EXPECT_EQ(y(), -200);

    view->setContentSize({300, 50});
    // Content shorter than the view stays at its start, here -50. At equal heights there is no way
    // to scroll, and the relative value is 0 rather than the result of a division by zero.
    EXPECT_EQ(view->getContentOffsetForNodePosition({0, -40}), Vec2(0, -50));
    view->setContentSize({300, 200});
    EXPECT_EQ(view->getContentOffsetRelative(true), 0);
}

TEST_F(ScrollView, ScriptedMoves) {
    view->scrollTo({0, -4000}, 1);
    step(20, 0.1f);
    EXPECT_EQ(y(), -4000);
    EXPECT_GE(heard.size(), 10u);
    EXPECT_EQ(heard.back(), -4000);

    view->setContentOffset({0, -5000});
    // Centring -2500 takes the offset -2600, and the extra 600 makes it -2000. Halfway in time the
    // view is halfway there, at -3500.
    view->niceMoveTo(addItem({0, -2500, 1, 1}), 1, 600);
    step(1, 0.5f);
    EXPECT_EQ(y(), -3500);
    step(1, 0.6f);
    EXPECT_EQ(y(), -2000);

    // Speed 0 leaves the view at -2000; at 100 points a second it then covers 200 in two seconds.
    view->scrollToWithFixSpeed({0, -3000}, 0);
    view->scrollToWithFixSpeed({0, -1000}, 100);
    step(1, 2);
    EXPECT_EQ(y(), -1800);
    view->setContentOffset({0, 999});  // ends the move
    EXPECT_EQ(y(), 999);
    // The offset 999 was taken as given though it lies past the end; the frames bring the view
    // back to -200.
    step(2, 1);
    EXPECT_EQ(y(), -200);
}

TEST_F(ScrollView, ShadowsShowWhereThereIsMore) {
    for (const char* edge : {"top_", "bottom_"}) {
        for (int piece = 0; piece < 9; ++piece) {
            folder.write("GroupSprites/scroll_shadow_flat_" + (edge + std::to_string(piece)) + ".pvr", picture(4, 4));
        }
    }
    const auto shadows = [&] {
        std::string shown;
        for (const char* edge : {"top", "bottom"}) {
            const Node* shadow = view->findByName(std::string("Scroll shadow ") + edge);
            if (shadow && shadow->isVisible()) shown += edge[0];
        }
        return shown;
    };
    view->setShadowType(UiScrollView2::FLAT);
    EXPECT_EQ(shadows(), "b");
    view->setContentOffset({0, -200});
    EXPECT_EQ(shadows(), "t");
    view->setContentOffset({0, -2000});
    EXPECT_EQ(shadows(), "tb");
    EXPECT_EQ(view->findByName("Scroll shadow top")->getBoundingBox(), Rect(0, 0, 300, 200));
    view->disableButtons();
    EXPECT_EQ(shadows(), "");
    view->enableButtons();
    step();
    view->setShadowType(UiScrollView2::NONE);
    EXPECT_FALSE(view->findByName("Scroll shadow top"));
}

TEST_F(ScrollView, ItsContentFadesWithItAlsoAfterTheDebugLayer) {
    folder.write("WhitePixel.pvr", picture(1, 1));
    const Node *item = addItem({}), *button = addButton({});
    // Switching on twice and off once must leave no layer behind, so one child remains.
    for (bool on : {true, true, false}) view->enableDebugLayer(on);
    EXPECT_EQ(view->getChildren().size(), 1u);
    EXPECT_EQ(item->getDisplayedOpacity(), 255);
    EXPECT_EQ(item->getDisplayedColor(), Color3(255, 255, 255));
    view->setOpacity(100);
    EXPECT_EQ(item->getDisplayedOpacity(), 100);
    EXPECT_EQ(button->getDisplayedOpacity(), 100);
}

TEST_F(ScrollView, ItsDelegateMayFreeItWhateverMovesIt) {
    const std::function<void()> moves[] = {
        [&] {
            press({250, 200}), moveBy({0, 50}), moveBy({0, 50}), release();
        },
        [&] {
            view->setContentOffset({0, -300});
        },
        [&] {
            view->setContentSize({300, 900});
        },
        [&] { view->niceMoveTo(Vec2(0, -300), 1); },
        [&] {
            view->scrollTo({0, -300}, 1);
        },
        [&] {
            view->scrollTo({0, -300}, 0);
        },
    };
    // The pointer is emptied before the removal, so a second report from the freed view would
    // crash here, while a move that reports nothing would leave the view set and fail below.
    onScroll = [&] { std::exchange(view, nullptr)->removeFromParent(); };
    for (const auto& move : moves) {
        makeView();
        move();
        step(5);
        EXPECT_FALSE(view);
    }
}

TEST_F(ScrollView, AButtonMayRebuildItsListOrFreeTheView) {
    // The first tap removes the button whose callback is running and puts another in its place;
    // the second tap hits that one, which frees the view. The callbacks capture the fixture and no
    // locals.
    addButton({150, -100})->setCallback([&](RefCounted*) {
        view->removeAllChildren();
        addButton({150, -100})->setCallback([&](RefCounted*) { std::exchange(view, nullptr)->removeFromParent(); });
    });
    for (int tap = 0; tap < 2; ++tap) {
        step();
        ASSERT_TRUE(view);
        press({250, 200});
        release();
    }
    step();
    EXPECT_FALSE(view);
}

}  // namespace
