/*
 * Checks a price against the user's wallet and writes it on a button as two overlapping rows of
 * caption, icon and cost. show() looks up both rows by their names, sets the texts first, because
 * their widths decide the alignment, and then centres each row on the button.
 */
#include "UI/Buy/Price.h"

#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/UserController/UserController.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/Windows/PopupMessage.h"
#include "engine/Label.h"

using namespace engine;
using Screens::deviceScaled;

namespace Price {

namespace {

struct RowNodes {
    RowNodes(const Screens::Layout& layout, const Row& row)
        : caption(layout.getNode<Node>(row.caption)),
          icon(layout.getNode<Sprite>(row.icon)),
          cost(layout.getNode<Label>(row.cost)) {}

    AlignNodes::Nodes all() const { return {caption, icon, cost}; }

    Node* caption;  // each null when the layout lacks it
    Sprite* icon;
    Label* cost;
};

}  // namespace

bool isCovered(const Money& price) { return Screens::user().moneyController->isEnough(MoneySet(price, true)); }

void tellNotEnoughCaps() { GameUtils::addPopupMessage("You do not have enough caps."); }

void show(const Money& price, const Screens::Layout& layout, const Node& button, const Rows& rows) {
    const RowNodes lower(layout, rows.lower);
    const RowNodes upper(layout, rows.upper);
    Screens::setText(lower.cost, price.getCountStr());
    Screens::setText(upper.cost, price.getCountStr());
    // Nodes are compared, not names. If both rows share one icon, hiding it would take the
    // currency from the lower row too.
    if (upper.icon != lower.icon) Screens::setVisible(upper.icon, false);

    // The lower row comes last: it decides where a shared icon stands.
    const float middle = Screens::middleOf(button).x;
    // With a height of 42 the upper row lies at 43 and the lower one at 41, before scaling for the
    // device.
    Screens::centerRow(upper.all(), {middle, deviceScaled(rows.height + 1)}, deviceScaled(4));
    Screens::centerRow(lower.all(), {middle, deviceScaled(rows.height - 1)}, deviceScaled(2));
}

}  // namespace Price
