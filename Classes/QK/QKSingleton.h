#pragma once

class QKSingletonProtocol {
public:
    virtual ~QKSingletonProtocol() = default;
};

// One process-wide T, made by the first instance() and never deleted: nothing it owns is torn down at exit, while
// other threads may still use it. T derives from QKSingleton<T>, or is only held here.
// The first call must not race with another first call, and T's constructor must not ask for its own instance().
template <class T>
class QKSingleton : QKSingletonProtocol {
public:
    static T* instance() {
        if (!_instance) _instance = new T();
        return _instance;
    }

protected:
    QKSingleton() { _instance = nullptr; }
    ~QKSingleton() override { _instance = nullptr; }

    static T* _instance;
};

template <class T>
T* QKSingleton<T>::_instance = nullptr;
