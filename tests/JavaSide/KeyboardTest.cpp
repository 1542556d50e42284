#include <gtest/gtest.h>

#include <thread>

#include "NativeKeyboardDlg.h"
#include "QK/ThreadManager/ThreadManager.h"
#include "java/Answers.h"
#include "java/JniHelper.h"
#include "java/Machine.h"

extern "C" {
void Java_com_kq_gravetide_NativeKeyboardDlg_onTextChanged(JNIEnv*, jclass, jstring);
void Java_com_kq_gravetide_NativeKeyboardDlg_onEditingFinished(JNIEnv*, jclass, jstring);
void Java_com_kq_gravetide_NativeKeyboardDlg_onKeyboardDidShow(JNIEnv*, jclass);
void Java_com_kq_gravetide_NativeKeyboardDlg_onKeyboardDidHide(JNIEnv*, jclass);
void Java_com_kq_gravetide_NativeKeyboardDlg_onKeyboardResized(JNIEnv*, jclass);
void Java_com_kq_gravetide_NativeKeyboardDlg_onKeyboardDialogClosed(JNIEnv*, jclass);
}

namespace {

using Dialog = NativeKeyboardDlg;

struct Receiver : NativeKeyboardDlgDelegate {
    void onTextChanged(const std::string& text) override { heard += "changed " + text + "; "; }
    void onEditingFinished(const std::string& text) override { heard += "finished " + text + "; "; }
    void onKeyboardDidShow() override { heard += "shown; "; }
    void onKeyboardDidHide() override { heard += "hidden; "; }
    void onKeyboardResized() override { heard += "resized; "; }
    void onKeyboardDialogClosed() override { heard += "closed; "; }

    std::string heard;
};

class Keyboard : public testing::Test {
protected:
    Keyboard() {
        java::installAnswers();
        // Makes sure that the manager exists, and was asked for on the test's thread, before
        // another thread hands it work.
        ThreadManager::instance();
    }

    // Empties the record and joins the calls, each without the class name and the separator after
    // it. This relies on the recorded calls being the dialog's: another class would have its name
    // cut at the wrong place.
    std::string called() {
        std::string calls;
        for (const std::string& call : std::exchange(machine.calls, {})) calls += call.substr(dialog.size() + 1);
        return calls;
    }

    // The thread has been joined on return, so the six events have been raised but the main loop
    // has not yet run. The entries get a null class and have to do without it.
    static void typeOnAnotherThread() {
        std::thread([] {
            JNIEnv* env = java::JniHelper::getEnv();
            Java_com_kq_gravetide_NativeKeyboardDlg_onKeyboardDidShow(env, nullptr);
            Java_com_kq_gravetide_NativeKeyboardDlg_onKeyboardResized(env, nullptr);
            Java_com_kq_gravetide_NativeKeyboardDlg_onTextChanged(env, nullptr, java::JniHelper::newString(env, "я😀"));
            Java_com_kq_gravetide_NativeKeyboardDlg_onEditingFinished(env, nullptr,
                                                                      java::JniHelper::newString(env, "b"));
            Java_com_kq_gravetide_NativeKeyboardDlg_onKeyboardDidHide(env, nullptr);
            Java_com_kq_gravetide_NativeKeyboardDlg_onKeyboardDialogClosed(env, nullptr);
        }).join();
    }

    const std::string dialog = "com/kq/gravetide/NativeKeyboardDlg";
    java::Machine& machine = java::Machine::get();
};

TEST_F(Keyboard, EachOperationFindsItsJavaMethod) {
    // The lambdas capture nothing and so convert to plain function pointers. A limit of zero makes
    // no call: the first init sends the lines alone, the second the symbols alone. Showing the
    // keyboard by itself succeeds without asking Java.
    const std::pair<void (*)(), const char*> cases[] = {
        {[] {
             Dialog::init({false, true, 0, 3, 1.5f});
         },
         "show(true, false, 1.5)setMaxLines(3)"},
        {[] {
             Dialog::init({true, false, 20, 0, 0});
         },
         "show(false, true, 0)setMaxSymbols(20)"},
        {[] { Dialog::setText("a"); }, R"(setText("a"))"},
        {[] { Dialog::setRect(1, 2, 3, 4.5f); }, "setRect(1, 2, 3, 4.5)"},
        {[] { EXPECT_TRUE(Dialog::setKeyboardVisible(true, false)); }, ""},
        {[] { EXPECT_TRUE(Dialog::setKeyboardVisible(false, true)); }, "hideKeyboardOnly()"},
        {[] { Dialog::isVisible(); }, "isVisible()"},
        {[] { Dialog::isKeyboardVisible(); }, "isKeyboardVisible()"},
        {[] { Dialog::getLinesCount(); }, "getLinesCount()"},
        {[] { Dialog::getKeyboardHeight(); }, "getKBHeight()"},
        {[] { Dialog::getStatusBarHeight(); }, "getStatusBarHeight()"},
        {[] { Dialog::getSoftButtonsBarWidth(); }, "getSoftbuttonsbarWidth()"},
        {[] { Dialog::getSoftButtonsBarHeight(); }, "getSoftbuttonsbarHeight()"},
    };
    for (const auto& [operation, calls] : cases) {
        operation();
        EXPECT_EQ(called(), calls);
    }
}

TEST_F(Keyboard, TheReceiverHearsOnTheMainThreadWhileItLives) {
    auto receiver = std::make_unique<Receiver>();
    Dialog::delegate = receiver.get();
    typeOnAnotherThread();
    // Nothing may arrive on the typing thread itself; the events wait for the loop below.
    EXPECT_EQ(receiver->heard, "");
    ThreadManager::instance()->mainThreadRunloop(0);
    EXPECT_EQ(receiver->heard, "shown; resized; changed я😀; finished b; hidden; closed; ");

    typeOnAnotherThread();
    // The receiver dies while six events are still waiting. Its destruction must clear the
    // delegate and hide the dialog, and the loop that follows must not reach the dead object.
    receiver.reset();
    EXPECT_EQ(Dialog::delegate, nullptr);
    EXPECT_EQ(called(), "hide()");
    ThreadManager::instance()->mainThreadRunloop(0);
}

TEST_F(Keyboard, OnlyItsOwnerClosesItAndHearsNothingOfThat) {
    // Java's answer arrives from within hide, while closeKeyboardIfOwner is still running, so the
    // owner could hear of a closing that it asked for itself.
    machine.on(dialog, "hide", "()V", [](auto, auto) {
        Java_com_kq_gravetide_NativeKeyboardDlg_onKeyboardDialogClosed(java::JniHelper::getEnv(), nullptr);
        return java::Value();
    });
    Receiver owner;
    Dialog::delegate = &owner;
    // This receiver is not the delegate, so neither the call nor its destruction at the end of the
    // line may hide the dialog.
    Receiver().closeKeyboardIfOwner();
    EXPECT_EQ(called(), "");
    owner.closeKeyboardIfOwner();
    EXPECT_EQ(called(), "hide()");
    EXPECT_EQ(owner.heard, "");
}

}  // namespace
