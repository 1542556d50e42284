#pragma once

#include <functional>
#include <utility>

#include "QK/QKCallManager/QKFunctor.h"

// The target of functors that run a test's lambdas for as long as it lives.
class Owner : public QKCallableProtocol {
public:
    QKFunctorT<void> calls(std::function<void()> function) {
        return QKFunctorT<void>(std::make_shared<QKFunc<void>>(this, std::move(function)));
    }
};
