/*
 * Assembles a bar from two ends of fixed width and a tiled middle that takes up whatever length
 * remains. The constructor creates and anchors the pieces, measures them and then calls setLenght,
 * which does the layout for the first time and for every later change. Only the pieces move on
 * such a change; the stored full size stays as it was.
 */
#include "UIExtensions/Windows/GroupSprite/GroupSprite3x.h"

#include <algorithm>

#include "QK/Debug/QKLog.h"
#include "UIExtensions/Windows/GroupSprite/SkinPiece.h"

using namespace engine;

GroupSprite3x* GroupSprite3x::create(const char* begin, const char* middle, const char* end, float length,
                                     const std::string& folder) {
    auto* skin = new GroupSprite3x({begin, middle, end}, length, folder);
    skin->autorelease();
    return skin;
}

GroupSprite3x* GroupSprite3x::create(const char* baseName, float length, const std::string& folder) {
    return create(SkinPiece::fileName(baseName, Begin).c_str(), SkinPiece::fileName(baseName, Middle).c_str(),
                  SkinPiece::fileName(baseName, End).c_str(), length, folder);
}

GroupSprite3x::GroupSprite3x(const Names& names, float length, const std::string& folder)
    : pieceNames(names), maxLength(length) {
    const std::string prefix = folder + "/";
    std::string failure = "Can't create GroupSprite3x. ";
    for (std::string& name : pieceNames) {
        failure += prefix + name + " ";
        QK_ASSERT(!name.empty(), "GroupSprite3x initWithFilesNamesName error, cant substract folder prefix?");
        if (name.empty()) name = prefix;
    }
    failure += folder;

    setAnchorPoint({0.5f, 0.5f});
    setCascadeOpacityEnabled(true);
    setCascadeColorEnabled(true);
    for (const Piece piece : {Begin, Middle, End}) {
        pieces[piece] = SkinPiece::create(names[piece], prefix, failure);
        // Begin and middle are held by their left edges and the end by its right edge, so the end
        // can be placed at the current length without subtracting its width.
        pieces[piece]->setAnchorPoint({piece == End ? 1.f : 0.f, 0.5f});
        addChild(pieces[piece]);
    }
    SkinPiece::setTiled(pieces[Middle], true, false);
    endsWidth = pieces[Begin]->getContentSize().width + pieces[End]->getContentSize().width;
    fullSize = {length, pieces[End]->getContentSize().height};
    // Needs endsWidth and fullSize, so both are set before this call.
    setLenght(length);
    setContentSize(fullSize);
}

void GroupSprite3x::setLenght(float length) {
    // With ends of 40 together and a maximum of 100, a length of 20 becomes 40, 70 stays and
    // leaves 30 for the middle, and 150 becomes 100. The maximum wins over the ends: made 30 long,
    // the bar stays at 30, the middle gets no width and the ends overlap.
    currentLength = std::min(std::max(length, endsWidth), maxLength);
    const float y = fullSize.height / 2;
    pieces[Begin]->setPosition(0, y);
    pieces[Middle]->setPosition(pieces[Begin]->getContentSize().width, y);
    pieces[End]->setPosition(currentLength, y);
    SkinPiece::stretch(pieces[Middle], currentLength - endsWidth, SkinPiece::textureSize(pieces[Middle]).height);
}

const Size& GroupSprite3x::getContentSize() { return fullSize; }
