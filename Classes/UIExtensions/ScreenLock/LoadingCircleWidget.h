#pragma once

#include <array>

#include "engine/Sprite.h"

// A ring of skulls along which a bright tail runs clockwise, for as long as the widget is visible. Its actions take
// part in forced animation, so that it can turn while the main loop is blocked.
class LoadingCircleWidget : public engine::Node {
public:
    enum class Type {
        Default = 0,   // stops for good once it is hidden; when it goes, so does the platform's own loading widget
        Embedded = 1,  // turns again whenever it is shown
    };

    static LoadingCircleWidget* create(Type kind);
    ~LoadingCircleWidget() override;
    using Node::init;
    bool init(Type newKind);

    void setVisible(bool value) override;

private:
    static constexpr int skullCount = 8;

    void initCrossplatform();
    void updateCircles();

    std::array<engine::Sprite*, skullCount> skulls{};  // children, clockwise from the top
    int head = 0;                                      // the next one to be the brightest
    Type kind = Type::Default;
};
