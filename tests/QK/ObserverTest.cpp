/*
 * Checks whom an observer list tells, depending on sender and age, and how it copes with observers
 * that come or die in between. The list is reached through static functions and outlives a test,
 * and no test removes anything from it: the wallets of the fixture die with the test and drop out
 * that way.
 */
#include "QK/Observer/Observer.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>

namespace {

using Texts = std::vector<std::string>;

struct MoneyProtocol : BaseObserverProtocol {
    virtual void moneyChanged(const std::string& kind) = 0;
};

Texts heard;  // of all observers, in order

struct Wallet : MoneyProtocol {
    explicit Wallet(std::string name) : name(std::move(name)) {}
    const std::string name;
    std::function<void()> onChange;

    void moneyChanged(const std::string& kind) override {
        heard.push_back(name + " " + kind);
        if (onChange) onChange();
    }
};

using MoneyObservers = Observer<MoneyProtocol>;

struct ObserverLists : testing::Test {
    // Only their addresses matter, and these differ although both values are 0.
    const int shop = 0, bank = 0;  // senders
    std::unique_ptr<Wallet> a = std::make_unique<Wallet>("a");
    std::unique_ptr<Wallet> b = std::make_unique<Wallet>("b");
    std::unique_ptr<Wallet> c = std::make_unique<Wallet>("c");

    Texts notify(const void* sender = nullptr) {
        heard.clear();
        MoneyObservers::notify(sender, &MoneyProtocol::moneyChanged, "gold");
        return heard;
    }
};

}  // namespace

TEST_F(ObserverLists, CallThoseWhoWantThisSenderInTheirAge) {
    MoneyObservers::add(c.get());
    MoneyObservers::add(b.get(), &shop);
    MoneyObservers::add(a.get(), &shop);
    MoneyObservers::add(a.get(), &bank);
    // After two adds with a sender this one doesn't widen the choice of a: a notification without
    // a sender still reaches c alone.
    MoneyObservers::add(a.get());
    EXPECT_EQ(notify(), Texts{"c gold"});
    EXPECT_EQ(notify(&shop), (Texts{"a gold", "b gold", "c gold"}));
    EXPECT_EQ(notify(&bank), (Texts{"a gold", "c gold"}));
}

TEST_F(ObserverLists, ForgetTheDead) {
    MoneyObservers::add(a.get());
    MoneyObservers::add(b.get());
    b.reset();  // before it was ever let in
    EXPECT_EQ(notify(), Texts{"a gold"});
    MoneyObservers::add(c.get());
    EXPECT_EQ(notify(), (Texts{"a gold", "c gold"}));
    a.reset();
    // The second run shows that the list is still in order after a dead entry was passed over.
    EXPECT_EQ(notify(), Texts{"c gold"});
    EXPECT_EQ(notify(), Texts{"c gold"});
}

TEST_F(ObserverLists, HandlersMayAddDestroyAndNotify) {
    MoneyObservers::add(a.get());
    MoneyObservers::add(b.get());
    bool nested = false;
    a->onChange = [&] {
        // The inner notification calls this handler again, which must not start over.
        if (nested) return;
        nested = true;
        MoneyObservers::add(c.get());
        MoneyObservers::notify(nullptr, &MoneyProtocol::moneyChanged, std::string("silver"));
        // b has heard "silver" but dies before the outer run gets to it, so there is no "b gold".
        // c, added meanwhile, is first told in the next run.
        b.reset();
    };
    EXPECT_EQ(notify(), (Texts{"a gold", "a silver", "b silver"}));
    EXPECT_EQ(notify(), (Texts{"a gold", "c gold"}));
}
