/*
 * Lets a text protocol drive the interface: a line is split at its bars, the first field picks a
 * handler from a table, and the handler receives the fields. Lines going the other way all pass
 * through sendCommand to one listener. formatString, at the end, builds such lines at whatever
 * length they need.
 */
#include "UIExtensions/InterfaceServer/InterfaceServer.h"

#include <cstdarg>
#include <cstdio>

#include "QK/Debug/QKLog.h"
#include "QK/QKString.h"
#include "UIExtensions/Windows/WindowManager/WindowManager.h"

namespace {

struct Command {
    const char* name;
    void (InterfaceServer::*handler)(const InterfaceServer::Fields&);
};

// A new command needs a row here, or its lines are ignored. The names are matched exactly,
// including case, so setScale does not catch setScaleX.
constexpr Command commands[] = {
    {"SetVarName", &InterfaceServer::SetVarName},
    {"MoveTo", &InterfaceServer::MoveTo},
    {"SetCoord", &InterfaceServer::SetCoord},
    {"setLocalZOrder", &InterfaceServer::setLocalZOrder},
    {"SetSize", &InterfaceServer::SetSize},
    {"EditNode", &InterfaceServer::EditNode},
    {"setRotation", &InterfaceServer::setRotation},
    {"setScale", &InterfaceServer::setScale},
    {"setScaleX", &InterfaceServer::setScaleX},
    {"setScaleY", &InterfaceServer::setScaleY},
    {"setAnchorX", &InterfaceServer::setAnchorX},
    {"setAnchorY", &InterfaceServer::setAnchorY},
    {"setSkewX", &InterfaceServer::setSkewX},
    {"setSkewY", &InterfaceServer::setSkewY},
    {"setContentSize", &InterfaceServer::setContentSize},
    {"SetOpacity", &InterfaceServer::SetOpacity},
    {"SetColor", &InterfaceServer::SetColor},
    {"SetOpacityCascade", &InterfaceServer::SetOpacityCascade},
    {"SetColorCascade", &InterfaceServer::SetColorCascade},
    {"EnableDebugLayer", &InterfaceServer::EnableDebugLayer},
    {"SetLabelContentWidth", &InterfaceServer::SetLabelContentWidth},
    {"SetLabelText", &InterfaceServer::SetLabelText},
    {"setScroll2ViewSize", &InterfaceServer::setScroll2ViewSize},
    {"setScroll2ContentSize", &InterfaceServer::setScroll2ContentSize},
    {"EnableDebugLayerScroll", &InterfaceServer::EnableDebugLayerScroll},
    {"setGroupSprite3xLength", &InterfaceServer::setGroupSprite3xLength},
    {"MarkItem", &InterfaceServer::MarkItem},
    {"refreshContentAndConfirm", &InterfaceServer::refreshContentAndConfirm},
    {"refreshContent", &InterfaceServer::refreshContent},
    {"OpenTopWindow", &InterfaceServer::OpenTopWindow},
};

}  // namespace

void InterfaceServer::sendCommand(const std::string& line) {
    // Without a listener the line is dropped, not kept for later.
    if (sendListener) sendListener(line);
}

void InterfaceServer::runCommand(const std::string& line) {
    Fields fields;
    explode(line, "|", &fields);
    for (const Command& command : commands) {
        if (fields.front() != command.name) continue;
        QK_LOG("UNKNOWN", command.name);
        // The handler gets the command name too, so its own values start at index 1. A name that
        // matches no row ends the loop with nothing done.
        return (this->*command.handler)(fields);
    }
}

void InterfaceServer::sendTopWindowInfo() {
    std::string line;
    formatString(line, "OpenedWindowClass|%s", classNameOf(WindowManager::instance()->lastStackWindow()).c_str());
    sendCommand(line);
}

void InterfaceServer::refreshContentAndConfirm(const Fields& fields) {
    refreshContent(fields);
    // The confirmation goes out after refreshContent has returned, so the order of these two calls
    // matters.
    sendCommand("ConfirmRefreshState");
}

// The format is taken by value because va_start must not be given a reference.
void formatString(std::string& output, std::string format, ...) {
    // The first guess is twice the format's length. A format of 20 characters gets 40 bytes; if
    // the text needs 48, the buffer grows to 49 and the second pass fits. An empty format starts
    // with no buffer and grows to one byte.
    for (std::vector<char> buffer(2 * format.size());;) {
        va_list values;
        // vsnprintf uses up the argument list, so each pass has to start it anew.
        va_start(values, format);
        const int length = std::vsnprintf(buffer.data(), buffer.size(), format.c_str(), values);
        va_end(values);
        if (length < 0) return output.clear();
        // The length leaves out the closing zero, so a length equal to the buffer's size means
        // that the text was cut.
        if (static_cast<size_t>(length) < buffer.size()) {
            output = buffer.data();
            return;
        }
        buffer.resize(static_cast<size_t>(length) + 1);
    }
}
