#pragma once

#include <functional>
#include <string>
#include <vector>

#include "QK/QKCallManager/QKCallableProtocol.h"
#include "QK/QKSingleton.h"

namespace engine {
class Node;
}

// The game's end of a link to a tool that inspects and edits the interface. Its messages are lines of fields separated
// by "|", the first of which names the command.
//
// The link is inert on purpose: it has no transport, and its commands change nothing. It knows no authentication, so
// whoever could reach it could edit the interface. Main thread only.
class InterfaceServer : public QKSingleton<InterfaceServer>, public QKCallableProtocol {
public:
    using Fields = std::vector<std::string>;  // of one line, with the command's name

    void connectToServer() {}
    void runLoop(float) {}
    void sendCommand(const std::string& line);
    void runCommand(const std::string& line);  // an unknown command is ignored

    void sendTopWindowInfo();

    std::function<void(const std::string& line)> sendListener;  // hears what would be sent; empty in the game

    // The commands, under their names in the protocol.
    void SetVarName(const Fields&) {}
    void MoveTo(const Fields&) {}
    void SetCoord(const Fields&) {}
    void setLocalZOrder(const Fields&) {}
    void SetSize(const Fields&) {}
    void EditNode(const Fields&) {}
    void setRotation(const Fields&) {}
    void setScale(const Fields&) {}
    void setScaleX(const Fields&) {}
    void setScaleY(const Fields&) {}
    void setAnchorX(const Fields&) {}
    void setAnchorY(const Fields&) {}
    void setSkewX(const Fields&) {}
    void setSkewY(const Fields&) {}
    void setContentSize(const Fields&) {}
    void SetOpacity(const Fields&) {}
    void SetColor(const Fields&) {}
    void SetOpacityCascade(const Fields&) {}
    void SetColorCascade(const Fields&) {}
    void EnableDebugLayer(const Fields&) {}
    void SetLabelContentWidth(const Fields&) {}
    void SetLabelText(const Fields&) {}
    void setScroll2ViewSize(const Fields&) {}
    void setScroll2ContentSize(const Fields&) {}
    void EnableDebugLayerScroll(const Fields&) {}
    void setGroupSprite3xLength(const Fields&) {}
    void MarkItem(const Fields&) {}
    void refreshContentAndConfirm(const Fields& fields);
    void refreshContent(const Fields&) {}
    void OpenTopWindow(const Fields&) {}

    engine::Node* getTargetNode(const Fields&) const { return nullptr; }
};

// As printf does; empty when the values can't be formatted.
void formatString(std::string& output, std::string format, ...);
