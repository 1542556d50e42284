#pragma once

#include <functional>
#include <memory>
#include <tuple>
#include <type_traits>
#include <utility>

#include "QK/QKCallManager/QKCallableProtocol.h"

// A functor binds an object, one of its member functions and arguments. It never keeps the object alive: each call
// first asks whether the object is still live in the calling thread, and otherwise calls nothing and gives a default
// value.
//
//     QKFuncCreate(window, &Window::close)                          QKFunctorT<void>
//     QKFuncCreate(window, &Window::show, "name", 3)                QKFunctorT<void>, with copies of the arguments
//     QKFuncCreate(window, &Window::update)                         QKFunctorT<void, float> when update takes one float
//     QKFuncCreate<void, int>(window, &Window::add, "name", std::placeholders::_1)
//     QKFuncCreate(tag, window, ...)                                any of them, with a tag to cancel it by

// The state of one functor, shared by all its handles. The fields are those of the call manager that queued it.
class QKFuncBase {
public:
    template <class R>
    struct Util {
        static R getDefault() {  // what a call gives that does not run
            if constexpr (std::is_reference_v<R>) {
                static auto& nullT = *new std::remove_cv_t<std::remove_reference_t<R>>();
                return static_cast<R>(nullT);
            } else {
                return R();
            }
        }
    };

    virtual ~QKFuncBase() = default;

    bool isValid() const;
    bool isIdle() const { return interval == 0 && elapsed == 0 && repeat == NotQueued; }  // was never queued

    enum { NotQueued = -1, OneShot = -2 };

    const QKCallableProtocol* target;  // not ours, perhaps dead: ask isValid first. Null once cancelled
    const int targetId;
    float elapsed = 0;        // since it was queued or last fired, in the target's time
    float interval = 0;       // delay of a one-shot call, period of a repeated one
    int repeat = NotQueued;   // or OneShot, or 0: for ever, or the firings left
    int tag;                  // may be set until it is queued
    const bool takesElapsed;  // it is a QKFunc<void, float>; otherwise the call manager holds it as a QKFunc<void>

protected:
    QKFuncBase(int tag, const QKCallableProtocol* target, bool takesElapsed)
        : target(target), targetId(target->getCallableProtocolObjectId()), tag(tag), takesElapsed(takesElapsed) {}
};

template <class R, class... Args>
class QKFunc : public QKFuncBase {
public:
    QKFunc(int tag, const QKCallableProtocol* target, std::function<R(Args...)> function)
        : QKFuncBase(tag, target, std::is_same_v<QKFunc, QKFunc<void, float>>), function(std::move(function)) {}
    QKFunc(const QKCallableProtocol* target, std::function<R(Args...)> function)
        : QKFunc(0, target, std::move(function)) {}

    R call(Args... args) const {
        if (!isValid()) return Util<R>::getDefault();
        return function(std::forward<Args>(args)...);
    }

private:
    const std::function<R(Args...)> function;
};

// A handle to a functor of any kind, or to none. Copies share the functor; the last one frees it.
class QKFunctionBase {
public:
    QKFunctionBase() = default;

    QKFuncBase* get() const { return func.get(); }
    explicit operator bool() const { return func != nullptr; }
    bool isValid() const { return func && func->isValid(); }  // a call would run

protected:
    explicit QKFunctionBase(std::shared_ptr<QKFuncBase> func) : func(std::move(func)) {}

private:
    std::shared_ptr<QKFuncBase> func;
};

template <class R, class... Args>
class QKFunctorT : public QKFunctionBase {
public:
    QKFunctorT() = default;
    explicit QKFunctorT(std::shared_ptr<QKFunc<R, Args...>> func) : QKFunctionBase(std::move(func)) {}

    R call(Args... args) const {
        if (!get()) return QKFuncBase::Util<R>::getDefault();
        const QKFunctorT held = *this;  // the call may destroy the owner of this handle
        return static_cast<const QKFunc<R, Args...>*>(held.get())->call(std::forward<Args>(args)...);
    }
    R operator()(Args... args) const { return call(std::forward<Args>(args)...); }
};

namespace QKFunctorDetail {

// The bound value itself, or for a placeholder the call's argument in that place.
template <class Bound, class Args>
decltype(auto) argument(Bound& bound, Args& args) {
    constexpr int place = std::is_placeholder_v<std::remove_cv_t<Bound>>;
    if constexpr (place > 0) {
        return std::get<place - 1>(std::move(args));
    } else {
        return (bound);
    }
}

template <class R, class... Args, class T, class Member, class... Binds>
QKFunctorT<R, Args...> create(int tag, T* object, Member member, Binds&&... binds) {
    // make_tuple copies plain values and keeps references for those in a std::ref.
    auto function = [object, member,
                     bound = std::make_tuple(std::forward<Binds>(binds)...)](Args... args) mutable -> R {
        std::tuple<Args&&...> given(std::forward<Args>(args)...);
        return std::apply(
            [&](auto&... values) -> R { return static_cast<R>((object->*member)(argument(values, given)...)); }, bound);
    };
    return QKFunctorT<R, Args...>(std::make_shared<QKFunc<R, Args...>>(tag, object, std::move(function)));
}

template <class C, class R>
std::true_type takesOneFloat(R (C::*)(float));
template <class C, class R>
std::true_type takesOneFloat(R (C::*)(float) const);
std::false_type takesOneFloat(...);

template <class T>
using IfCallable = std::enable_if_t<std::is_base_of_v<QKCallableProtocol, T>>;

}  // namespace QKFunctorDetail

template <class T, class Member, class... Values, class = QKFunctorDetail::IfCallable<T>>
auto QKFuncCreate(int tag, T* object, Member member, Values&&... values) {
    if constexpr (sizeof...(Values) == 0 && decltype(QKFunctorDetail::takesOneFloat(member))::value) {
        return QKFunctorDetail::create<void, float>(tag, object, member, std::placeholders::_1);
    } else {
        return QKFunctorDetail::create<void>(tag, object, member, std::forward<Values>(values)...);
    }
}

template <class T, class Member, class... Values, class = QKFunctorDetail::IfCallable<T>>
auto QKFuncCreate(T* object, Member member, Values&&... values) {
    return QKFuncCreate(0, object, member, std::forward<Values>(values)...);
}

template <class R, class... Args, class T, class Member, class... Binds, class = QKFunctorDetail::IfCallable<T>>
QKFunctorT<R, Args...> QKFuncCreate(int tag, T* object, Member member, Binds&&... binds) {
    return QKFunctorDetail::create<R, Args...>(tag, object, member, std::forward<Binds>(binds)...);
}

template <class R, class... Args, class T, class Member, class... Binds, class = QKFunctorDetail::IfCallable<T>>
QKFunctorT<R, Args...> QKFuncCreate(T* object, Member member, Binds&&... binds) {
    return QKFunctorDetail::create<R, Args...>(0, object, member, std::forward<Binds>(binds)...);
}
