#pragma once

#include <memory>
#include <string>
#include <utility>

#include "UI/CommonWidgets/QKButton/QKButton.h"

// The fixed looks of text buttons. A black one takes touches only on its picture, so that many fit side by side.
enum class ButtonStyle : int { GREEN = 1, BLACK = 2 };

// Makes QKButtons that play the click sound. All are autoreleased.
class QKButtonFactory {
public:
    // What moves from a node of a layout to its button.
    struct Transform {
        engine::Vec2 position;
        engine::Vec2 anchorPoint;
        float scale = 1;  // along x
        int localZOrder = 0;
    };
    static Transform getTransform(const engine::Node* node);
    static void applyTransform(engine::Node* node, Transform transform);

    // The button takes the node's place in its parent. Null, and reported, without a node or a parent.
    // A sprite moves into the button with its name, and with its scale, which so acts twice.
    static QKButton* createForExistingSprite(const QKFunctorT<void>& click, engine::Sprite* sprite);
    static QKButton* createForExisting9Sprite(const QKFunctorT<void>& click, Scale9Sprite* sprite);
    // A zone that shows nothing: the node is removed, with its children.
    static QKButton* createForExistingNode(const QKFunctorT<void>& click, engine::Node* node);

    // These have no parent yet, and the size of their picture whatever the text.
    static QKButton* createLabelButton(const QKFunctorT<void>& click, const std::string& atlasName,
                                       const std::string& frameName, const engine::TTFConfig& font,
                                       const engine::Color4& textColor, int outlineWidth,
                                       const engine::Color4& outlineColor, std::string text);
    static QKButton* createLabelButton(const QKFunctorT<void>& click, ButtonStyle style, std::string text);
    template <class... Picture>  // as a QKButtonLayerSprite takes it
    static QKButton* createSpriteButton(const QKFunctorT<void>& click, Picture&&... picture) {
        return createOver(click, std::make_unique<QKButtonLayerSprite>(std::forward<Picture>(picture)...));
    }

    static QKFunctorT<void> getButtonDefaultClickSound();

    QKButtonFactory() = delete;

private:
    static QKButton* createOver(const QKFunctorT<void>& click, std::unique_ptr<QKButtonLayer> background);
    template <class Layer, class Picture>
    static QKButton* replaceSprite(const QKFunctorT<void>& click, Picture* sprite);

    static QKFunctorT<void> buttonDefaultClickSound;  // made when first needed
};
