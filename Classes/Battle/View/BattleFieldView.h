#pragma once

#include <string>

#include "Battle/Model/Protocols/BattleModelProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"
#include "UIExtensions/RenderGrouppable/RenderGrouppableNode.h"

class BattleBody;
class BattleModel;
class BattleWindow;
class ClientBattle;
namespace skeleton {
class SkeletonNode;
}

// What the views of mobs and pick-up cells have in common: a figure on a block of the field's cells. The battle's
// window holds such a view, until its object or the whole model ends and the view has itself removed.
class BattleFieldView : public RenderGrouppableNode, public BattleModelProtocol, public QKCallableProtocol {
protected:
    // A child's z is a layer that all these views share, so no mob hides the health of another.
    enum Layer {
        Ground = 10,
        UnderMob = 20,
        Mob = 30,
        Smoke = 40,
        AbilityOverMob = 50,
        OverMob = 60,
        Cell = 70,
        Blast = 80,  // and up to 87
        HealthBar = 90,
        HealthNumber = 100,
    };

    void bind(ClientBattle* owner, RenderGrouppableController* controller);
    BattleModel* getModel() const;    // these two are null
    BattleWindow* getWindow() const;  // once the model has ended
    BattleWindow* unbind();           // at its end; gives the window that is to remove us, if there is one

    // Takes the body's size, and makes skeletonNode from two files.
    void addFigure(const BattleBody& body, const std::string& jsonFile, const std::string& atlasFile,
                   const std::string& skin, const std::string& idle, Layer layer);
    void addAtCenter(engine::Node* child, int z);
    void placeOver(const BattleBody& body);  // hides the view beyond the field, and never shows it

    float playLastAnimation(const std::string& name);  // gives its seconds: 0 for no name, or one that is reported
    void hideAfter(float seconds);                     // of real time

    skeleton::SkeletonNode* skeletonNode = nullptr;  // a child

private:
    ClientBattle* battle = nullptr;  // not ours; null once its model has ended
};
