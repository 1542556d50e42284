/*
 * Prepares a window, pictures and fonts, and turns short JSON texts into the serialized layouts
 * that NodesFactory reads. load() goes the whole way through a file and into the window, while
 * build() makes a single record without a parent.
 */
#pragma once

#include "QK/Screen/QKDefine.h"
#include "UI/UIEditor/NodesFactory.h"
#include "sources/Sources.h"
#include "support/BitmapFont.h"
#include "support/WindowTest.h"

// Layouts in the game's own form, written as JSON with ' for ". An open window, the atlas "a" and both kinds of font.
class LayoutTest : public WindowTest {
protected:
    LayoutTest() {
        writeInterfaceAtlas({{"blank.png", 4, 4}});
        writeAtlas(folder, "a", {{"button", 60, 30}, {"fill", 12, 12}});
        writeBitmapFont(folder);
        writeTrueTypeFont(folder, "t.ttf");
        window = Window::show<Window>();
        wait(0.5f);
    }

    // Each ' becomes a ", so a text inside the JSON cannot contain an apostrophe.
    Amf parse(std::string json) const {
        std::replace(json.begin(), json.end(), '\'', '"');
        return demo::readJson(folder.write("source.json", json));
    }
    void writeLayout(const std::string& path, const std::string& json) const {
        folder.write(path, parse(json).serializeAmf());
    }
    // Each call writes over the same file, so the path, and with it the root's name, is the same
    // for each layout.
    NodesFactory::ResultStruct load(const std::string& json, int zOrder = 0) const {
        writeLayout("layout/a.amf", json);
        return factory->createNodeFromFile("layout/a.amf", window, window, zOrder, true);
    }
    template <class T = engine::Node>
    T* build(const std::string& record) const {  // null unless it is a T
        return dynamic_cast<T*>(factory->createNode(parse(record), nullptr, window, 0, true));
    }

    static void setDevice(DeviceType type) {
        QKDefine::getDeviceType();
        QKDefine::setDeviceType(type);
    }

    NodesFactory* const factory = NodesFactory::instance();
    Window* window = nullptr;
};
