#pragma once

#include <memory>
#include <string>
#include <vector>

#include "QK/QKCallManager/QKFunctor.h"
#include "UI/CommonWidgets/QKButton/QKButtonLayers.h"
#include "UIExtensions/GameButtons/OverlapRule.h"
#include "engine/Widget.h"

// The screens' general button: a stack of layers about its centre, without a pressed look. It hears its touches itself
// and swallows them; no ButtonsController knows it. QKButtonFactory makes it ready to use.
class QKButton : public engine::Widget {
public:
    static QKButton* create(const QKFunctorT<void>& clickFunctor);
    using Widget::init;
    bool init(QKFunctorT<void> clickFunctor);

    // Each adds a layer above the earlier ones, which stay. An empty layer is dropped.
    void setBackgroundLayer(std::unique_ptr<QKButtonLayer> layer);  // the button takes its size
    void setLabelLayer(std::unique_ptr<QKButtonLayerStringed> layer);
    void addLayer(std::unique_ptr<QKButtonLayer> layer);

    void setContentSize(const engine::Size& size) override;  // the layers follow
    virtual void setString(std::string text);

    bool hitTest(const engine::Vec2& world) override;
    void onClick(engine::RefCounted* sender);

    QKFunctorT<void> clickSoundFunctor;  // runs before the action
    OverlapRule touchRule;

private:
    bool isClippedAt(const engine::Vec2& world) const;

    QKFunctorT<void> clickFunctor;
    QKButtonLayer* backgroundLayer = nullptr;  // the latest of each kind, in `layers`
    QKButtonLayerStringed* labelLayer = nullptr;
    std::vector<std::unique_ptr<QKButtonLayer>> layers;
};
