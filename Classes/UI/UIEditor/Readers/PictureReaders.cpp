/*
 * Makes sprites, nine-slices and group skins from the file names in a record. For sprites and
 * nine-slices one flag decides between a frame of an atlas and a file of its own. Group skins are
 * given their size on creation and take it from baseParams, which must therefore hold the base of
 * the same record.
 */
#include "UI/UIEditor/Readers/PictureReaders.h"

#include "QK/AMF/Amf.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "UIExtensions/Windows/GroupSprite/GroupSprite1x.h"
#include "UIExtensions/Windows/GroupSprite/GroupSprite3x.h"
#include "UIExtensions/Windows/GroupSprite/GroupSprite9x.h"

using namespace engine;

namespace {

// Has no slash at the end: GroupSprite1x is given one, the other two are not.
constexpr char skinFolder[] = "GroupSprites";

bool isSingleFile(const Amf& record) { return record.at("oneByOneBatch").intValue() > 0; }

}  // namespace

Node* SpriteNodeReader::createNode(const Amf& record, Window*) {
    const std::string batch = record.at("buttonBatch").stringValue(), name = record.at("buttonSprite").stringValue();
    if (!isSingleFile(record)) return SpriteFactory::crSprite(batch, name);
    // The name is cut at its first dot: "coin.png" becomes "coin.pvr", and so does "coin.big.png".
    // A name without a dot is kept whole before the ending is added.
    return Sprite::create(name.substr(0, name.find('.')) + ".pvr", batch + "/");  // or whichever format there is
}

Node* Scale9SpriteReader::createNode(const Amf& record, Window*) {
    const std::string batch = record.at("buttonBatch").stringValue(), name = record.at("buttonSprite").stringValue();
    // Unlike in the sprite reader, a single file keeps the ending that the record gives it.
    return isSingleFile(record) ? Scale9Sprite::create(batch + "/" + name) : Scale9Sprite::create(batch, name, 0.f);
}

Node* GroupSprite9xReader::createNode(const Amf& record, Window*) {
    return GroupSprite9x::create(record.at("groupFilename").stringValue().c_str(), baseParams.size, skinFolder);
}

// The width alone goes into the making; a height in the record comes later, through setBaseParams.
Node* GroupSprite3xReader::createNode(const Amf& record, Window*) {
    const std::string begin = record.at("filename1").stringValue();
    const std::string middle = record.at("filename2").stringValue();
    const std::string end = record.at("filename3").stringValue();
    return GroupSprite3x::create(begin.c_str(), middle.c_str(), end.c_str(), baseParams.size.width, skinFolder);
}

Node* GroupSprite1xReader::createNode(const Amf& record, Window*) {
    const std::string name = record.at("filename").stringValue(), folder = std::string(skinFolder) + "/";
    return GroupSprite1x::createWithGroupName(name.c_str(), baseParams.size, folder.c_str());
}
