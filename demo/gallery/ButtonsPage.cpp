/*
 * A gallery page of buttons, check boxes and switches, where a click prints a line through say(),
 * raises a counter or takes away a coin. init() loads the layout first, since the steps after it
 * look for their nodes there by name. Some controls are in the layout already and only get a
 * callback; others are made here and put in a named place.
 */
#include "UI/CommonHelpers/AlignNodes/AlignNodes.h"
#include "UI/CommonWidgets/LabeledCheckBox/LabeledCheckBox.h"
#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"
#include "UIExtensions/GameButtons/ButtonText.h"
#include "UIExtensions/GameButtons/InterfaceSprite.h"
#include "UIExtensions/GameButtons/SwitchButton.h"
#include "UIExtensions/WidgetUtils.h"
#include "gallery/Page.h"

using namespace engine;

namespace {

class ButtonsPage : public Page {
public:
    bool init() override {
        if (!load("buttons", "Click anything. Escape ends the gallery.")) return false;
        addScaleButtons();
        addBoxesAndSwitches();
        addLayeredButtons();
        addCoins();
        return true;
    }

private:
    void addScaleButtons() {
        onClick("picture", [this] { say("A ScaleButton."); });
        onClick("stretched", [this] { say("A Scale9SpriteButtonText."); });
        put(ButtonText::create(interfaceSprite("btn-green.png"), nullptr, nullptr, "With a text", font), "withText")
            ->setCallback([this](RefCounted*) { say("A ButtonText."); });
        AButton* more = find<AButton>("more");
        more->setTarget(this);
        // This button calls a method on its target. The cast hides the class of the method, so the
        // target must be a ButtonsPage.
        more->setSelector(static_cast<Selector>(&ButtonsPage::countUp));
    }

    void countUp(Node*) { find<Label>("count")->setString(std::to_string(++count)); }

    void addBoxesAndSwitches() {
        // The callbacks below take copies of this, because they run long after this method has
        // returned.
        const auto tell = [this](const std::string& what, bool on) { say(what + (on ? " is on." : " is off.")); };
        auto* labeled = find<LabeledCheckBox>("labeled");
        labeled->setCallback([=](RefCounted*) { tell("The LabeledCheckBox", labeled->getIsChecked()); });
        CheckBox* box = put(CheckBox::create("checkbox_tick.png", 1, "group_box_gray.png", 1), "box");
        box->setCallback([=](RefCounted*) { tell("The CheckBox", box->isChecked()); });
        // The callback reads the member when it is called. A copy of the pointer taken here would
        // be the old one, as toggle is only set after create() has returned.
        toggle = put(SwitchButton::create([this, tell] { tell("The SwitchButton", toggle->getValue()); }), "switch");
        // A plain ScaleButton that looks like a switch: it has no value to change, and a click
        // only says why.
        ScaleButton* locked = put(ScaleButton::create(Sprite::create(), saying("That switch is locked.")), "locked");
        GameUtils::makeSwitchButtonSprite(locked, false, true);
    }

    void addLayeredButtons() {
        using Factory = QKButtonFactory;
        // The first three turn nodes of the layout into buttons where they are. The label buttons
        // further down are new nodes and need put().
        Factory::createForExistingSprite(saying("A QKButton from a sprite."), find<Sprite>("sprite"));
        Factory::createForExisting9Sprite(saying("A QKButton from a nine-slice."), find<Scale9Sprite>("nineSlice"));
        Factory::createForExistingNode(saying("Ouch! A QKButton without layers."), find<Node>("zone"));
        put(Factory::createLabelButton(saying("The green style."), ButtonStyle::GREEN, "Green"), "green")
            ->setContentSize({160, 64});
        put(Factory::createLabelButton(saying("The black style."), ButtonStyle::BLACK, "Black"), "black")
            ->setContentSize({160, 64});
    }

    void addCoins() {
        for (int tag = 0; tag < 6; ++tag) {
            // The number is both the argument of takeCoin() and the tag of the node, so each coin
            // removes itself.
            const QKFunctorT<void> take = QKFuncCreate(this, &ButtonsPage::takeCoin, tag);
            find<Node>("coins")->addChild(QKButtonFactory::createSpriteButton(take, atlas, "money_coins.png"), 0, tag);
        }
        alignCoins();
    }

    // Taking coin 2 of 0 to 5 leaves five, which are aligned again under their old tags. When the
    // last one goes, addCoins() brings back all six.
    void takeCoin(int tag) {
        Node* coins = find<Node>("coins");
        coins->removeChildByTag(tag);
        // Only one branch needs to align, since addCoins() does it itself.
        coins->getChildren().empty() ? addCoins() : alignCoins();
    }

    void alignCoins() {
        const auto& coins = find<Node>("coins")->getChildren();
        // Works on the children of this moment, so it has to run after a coin was added or
        // removed.
        AlignNodes::alignMultiline({coins.begin(), coins.end()}, 4, {}, {14, 30});
    }

    int count = 0;
    // Set once create() has returned; its callback relies on it.
    SwitchButton* toggle = nullptr;  // in our tree
};

}  // namespace

void showButtonsPage() { Window::show<ButtonsPage>(); }
