#pragma once

#include <string>

#include "QK/Noncopyable.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "engine/Label.h"
#include "engine/Sprite.h"

// Holds one node that a QKButton shows about its centre. A node that is handed in leaves its parent and loses its
// position and anchor; all else of it stays. Where there is none, that is reported and the layer is empty.
class QKButtonLayer : public Noncopyable {
public:
    virtual ~QKButtonLayer() = default;
    virtual void buttonContentSizeChanged(engine::Size size);
    virtual engine::Node* getNode() const = 0;  // null in an empty layer
};

// A layer that shows a text.
class QKButtonLayerStringed : public QKButtonLayer {
public:
    virtual void setString(std::string text) = 0;
};

class QKButtonLayerSprite : public QKButtonLayer {
public:
    explicit QKButtonLayerSprite(engine::Sprite* sprite);
    explicit QKButtonLayerSprite(const std::string& fileName);
    QKButtonLayerSprite(const std::string& atlasName, const std::string& frameName);

    engine::Sprite* getNode() const override { return node; }

private:
    const engine::RefPtr<engine::Sprite> node;
};

// Stretches over the whole button.
class QKButtonLayer9Sprite : public QKButtonLayer {
public:
    explicit QKButtonLayer9Sprite(Scale9Sprite* sprite);
    explicit QKButtonLayer9Sprite(const std::string& fileName);
    QKButtonLayer9Sprite(const std::string& atlasName, const std::string& frameName);

    void buttonContentSizeChanged(engine::Size size) override;
    Scale9Sprite* getNode() const override { return node; }

private:
    const engine::RefPtr<Scale9Sprite> node;
};

class QKButtonLayerLabel : public QKButtonLayerStringed {
public:
    explicit QKButtonLayerLabel(engine::Label* label);
    explicit QKButtonLayerLabel(const engine::TTFConfig& font);
    QKButtonLayerLabel(const std::string& fontFile, int fontSize);

    // A colour as a text is "RRGGBB". An outline narrower than 1 is none.
    QKButtonLayerLabel* setColor(const engine::Color4& color);
    QKButtonLayerLabel* setColor(const std::string& color);
    QKButtonLayerLabel* setStroke(int width, const engine::Color4& color);
    QKButtonLayerLabel* setStroke(int width, const std::string& color);
    void setString(std::string text) override;

    engine::Label* getNode() const override { return node; }

private:
    const engine::RefPtr<engine::Label> node;
};
