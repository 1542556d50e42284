/*
 * Shows a marked-up text in a bitmap font with one sprite for each glyph, and copies of it behind
 * for the stroke. The setters for text, wrapping and stroke store their value and call
 * createFontChars, which parses and wraps the markup, hides what was on show, computes the layout
 * and then places glyph by glyph. Sprites are kept by font page and text position, so a later
 * layout reuses them instead of making new ones. A successful initWithString has to come first,
 * since parsing reads the font configuration.
 */
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>

#include "QK/Debug/QKLog.h"
#include "QK/QKFile/QKFile.h"
#include "QK/QKString.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "Utils/UnicodeUtils.h"
#include "engine/Director.h"

using namespace engine;

namespace {

// Marks the batch nodes among the children, so that prepareCreateFontChars leaves them visible.
constexpr int batchTag = -100;
constexpr int behindGlyphs = -100;  // z of the strokes and of the debug layer
constexpr int smallestCapacity = 30;
constexpr Color3 sepia{153, 151, 138};

// The order is shared with the stroke sprites: copy i is moved by offset i. With y pointing up,
// index 3 is {1, -1}, down and to the right, so dropShadowIndex has to follow any reordering.
constexpr Vec2 strokeOffsets[] = {{0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}};
constexpr size_t dropShadowIndex = 3;

Sprite* loadImage(const std::string& atlas, const std::string& folder, const std::string& name) {
    if (!atlas.empty()) return SpriteFactory::instance()->createSprite(atlas, name);
    return Sprite::create(QKFile::pathForImage(folder + name));
}

}  // namespace

std::map<std::string, float> UiHtmlLabel::fontNameToxSpace;

UiHtmlLabel* UiHtmlLabel::create(const char* text, const char* fontFile) {
    return createAutoreleased<UiHtmlLabel>([&](UiHtmlLabel* label) { return label->initWithString(text, fontFile); });
}

UiHtmlLabel* UiHtmlLabel::create(const std::string& text, const char* fontFile) {
    return create(text.c_str(), fontFile);
}

UiHtmlLabel::~UiHtmlLabel() { removeAllChildrenWithCleanup(true); }

bool UiHtmlLabel::initWithString(const char* newText, const char* fontFile) {
    // What an earlier font has left.
    for (auto& [id, node] : std::exchange(pageNodes, {})) removeChild(node);
    // The exchange empties the member first, while the temporary map keeps the nodes referenced
    // until the loop is over.
    for (auto& [id, batch] : std::exchange(pageBatches, {})) removeChild(batch);
    // These sprites hung under the page nodes just removed. If they stayed here, getFontCharParams
    // would reuse them without adding them to the new page nodes, and they would not show.
    pageGlyphs.clear();
    strokeSprites.clear();

    const auto factor = fontNameToxSpace.find(fontFile);
    style.xSpace = factor == fontNameToxSpace.end() ? 1 : factor->second;
    configuration = FNTConfigLoadFile(std::string("fonts/") + fontFile);
    QK_ASSERT(configuration, "Error creating config for LabelBMFont");
    if (!configuration) return false;

    // The length counts the characters of the raw text, tags included. 12 characters give a
    // capacity of 30, 200 give 200.
    const int capacity = std::max(newText ? getUtf8StringLen(newText) : 0, smallestCapacity);
    bool hasPictures = !configuration->pageFiles.empty();
    // After the first page that fails, the && keeps addPage from being called for the rest. A font
    // without pages fails as well, through the start value.
    for (const auto& [id, file] : configuration->pageFiles) hasPictures = hasPictures && addPage(id, file, capacity);
    QK_ASSERT(hasPictures, "Texture for font " << fontFile << " not found!");
    if (!hasPictures) return false;

    setCascadeOpacityEnabled(true);
    setCascadeColorEnabled(true);
    setAnchorPoint({0.5f, 0.5f});
    // Otherwise setString would take the same text for unchanged and skip the layout in the new
    // font.
    text.clear();
    setString(newText);
    return true;
}

bool UiHtmlLabel::addPage(int id, const std::string& file, int capacity) {
    // The switch is static and so applies to other images too. It is put back before the null
    // check below can return.
    Image::premultiplyPng = true;
    SpriteBatchNode* batch = SpriteBatchNode::create(file, capacity);
    Image::premultiplyPng = false;
    if (!batch) return false;

    // Each page gets two children: a plain node, under which addToPage puts glyphs and strokes,
    // and the batch, from which getFontCharParams takes the texture.
    Node* node = Node::create();
    batch->setTag(batchTag);
    for (Node* child : {node, static_cast<Node*>(batch)}) {
        child->setCascadeOpacityEnabled(true);
        child->setCascadeColorEnabled(true);
        addChild(child);
    }
    pageNodes[id] = node;
    pageBatches[id] = batch;
    return true;
}

// Text and settings.

void UiHtmlLabel::setString(const std::string& value) { setString(value.c_str()); }

void UiHtmlLabel::setString(const char* value) {
    QK_ASSERT(value, "String for label must be not nullptr");
    // The comparison is with the stored text, after its replacements. Setting "a|b" twice
    // therefore lays out twice, because "ab" is what was kept.
    if (!value || text == value) return;
    text = value;
    replaceAllOccurrences(text, "—", "-");
    replaceAllOccurrences(text, "–", "-");
    replaceAllOccurrences(text, "\t", " ");
    replaceAllOccurrences(text, "|", "");
    createFontChars();
}

void UiHtmlLabel::setLabelContentWidth(float width) {
    style.labelContentWidth = width;
    createFontChars();
}

void UiHtmlLabel::setBeginningShift(float shift) {
    style.beginningShift = shift;
    createFontChars();
}

void UiHtmlLabel::setNewLineYShift(float shift) {
    style.newLineYShift = shift;
    createFontChars();
}

void UiHtmlLabel::setMaxLinesCount(float count) {
    style.maxLinesCount = count;
    createFontChars();
}

void UiHtmlLabel::setStrokeEnabled(bool enabled, float size, StrokeDirection direction) {
    // A new size or direction passed while the stroke is already on is dropped here; setStrokeSize
    // and setStrokeDirection change those.
    if (strokeEnabled == enabled) return;
    strokeEnabled = enabled;
    strokeSize = size;
    strokeDirection = direction;
    createFontChars();
}

void UiHtmlLabel::setStrokeColor(const Color3& color) {
    // The exchange returns the old colour, so the new one is stored in any case and a layout
    // follows only if they differ.
    if (std::exchange(strokeColor, color) != color) createFontChars();
}

void UiHtmlLabel::setStrokeSize(float size) {
    if (std::exchange(strokeSize, size) != size) createFontChars();
}

void UiHtmlLabel::setStrokeDirection(StrokeDirection direction) {
    if (std::exchange(strokeDirection, direction) != direction) createFontChars();
}

void UiHtmlLabel::enableDebugLayer(bool enable) {
    if (debugLayer) {
        debugLayer->removeFromParent();
        debugLayer = nullptr;
    } else if (enable) {
        // The size is provisional: createFontChars fits the layer to the text and makes it
        // visible.
        debugLayer = ColorLayer::create({255, 255, 0, 255}, 10, 10);
        addChild(debugLayer, behindGlyphs);
    }
    createFontChars();
}

void UiHtmlLabel::setGLProgram(GLProgram* program) {
    // Returns before the program is stored, so the sprites keep the one they have and later ones
    // do not get the sepia program either.
    if (GLProgramCache::getInstance()->nameOf(program).find("Sepia") != std::string::npos) return setColor(sepia);
    for (Node* child : getChildren()) child->setGLProgram(program);
    // Glyphs and strokes are grandchildren of the label, which the loop over its own children does
    // not reach.
    for (auto& [id, node] : pageNodes) {
        for (Node* sprite : node->getChildren()) sprite->setGLProgram(program);
    }
    Node::setGLProgram(program);
}

// Size and anchor.

void UiHtmlLabel::setContentSize(const Size&) {
    qkAssertFailed(__FILE__, __func__, 1467,
                   "UiHtmlLabel::setContentSize deprecated. Use UiHtmlLabel::setLabelContentWidth instead.");
}

void UiHtmlLabel::setAnchorPoint(const Vec2& anchor) {
    // Kept because every layout that changes the size has to apply the anchor again.
    labelAnchorPoint = anchor;
    const float wrapWidth = style.labelContentWidth;
    if (wrapWidth > 0 || style.maxLinesCount != 0) {
        // The lines lie to both sides of x = 0.
        setAnchorPointInPoints({(anchor.x - 0.5f) * wrapWidth, textSize.height * anchor.y});
        if (debugLayer) debugLayer->setPosition(-0.5f * wrapWidth, 0);
    } else {
        // Whole points keep the glyphs sharp.
        const Size& size = Node::getContentSize();
        Node::setAnchorPoint(anchor);
        // Must follow Node::setAnchorPoint to replace its fractional result: a width of 101 with
        // an anchor of 0.5 gives 50, not 50.5.
        setAnchorPointInPoints({std::trunc(size.width * anchor.x), std::trunc(size.height * anchor.y)});
        if (debugLayer) debugLayer->setPosition(0, 0);
    }
}

void UiHtmlLabel::setAnchorToImages(const Vec2& anchor) {
    // Reaches only the images of the present markup. The next layout builds the markup anew, so
    // this has to be called again after it.
    for (auto& [position, image] : markup.imageChars) image.sprite->setAnchorPoint(anchor);
}

Rect UiHtmlLabel::getBoundingBox() const {
    Rect box = Node::getBoundingBox();
    box.origin.x -= 0.5f * style.labelContentWidth;
    return box;
}

// Layout.

void UiHtmlLabel::createFontChars() {
    // Has to run first: it renews the markup, the wrapping and the content scale that the layout
    // below reads, and sets the node's size to zero, which is how an empty text leaves it.
    prepareCreateFontChars();
    if (markup.text.empty()) {
        textSize = {};
        return;
    }

    const RichTextLayout layout = layOutRichText(markup, *configuration, style);
    for (const RichTextLayout::Glyph& glyph : layout.glyphs) showGlyph(glyph);
    textSize.width = static_cast<float>(layout.contentWidth);
    if (!layout.complete) return QKLog::logError(__FILE__, __func__, 1060, "fontCharParams.fontChar == nullptr");

    textSize.height = static_cast<float>(layout.contentHeight);
    if (debugLayer) {
        const float width = style.labelContentWidth > 0 ? style.labelContentWidth : textSize.width;
        debugLayer->setContentSize({width, textSize.height});
        debugLayer->setOpacity(255);
        debugLayer->setVisible(true);
    }
    // Calls the base class directly, because the label's own setContentSize refuses. The anchor in
    // points depends on this size and so comes after it.
    Node::setContentSize(textSize);
    setAnchorPoint(labelAnchorPoint);
}

// Afterwards nothing shows: the layout brings back what it places.
void UiHtmlLabel::prepareCreateFontChars() {
    parseHtml();
    for (Node* child : getChildren()) {
        if (child->getTag() != batchTag) child->setVisible(false);
    }
    // The loop above has hidden the page nodes too. They are shown again, so that from here on the
    // visibility of each sprite decides.
    for (auto& [id, node] : pageNodes) {
        node->setVisible(true);
        for (Node* sprite : node->getChildren()) sprite->setVisible(false);
    }
    Node::setContentSize({});
    setAnchorPoint(labelAnchorPoint);
}

void UiHtmlLabel::parseHtml() {
    // The old markup is the only list of the old image sprites, so they are removed before it is
    // replaced.
    for (auto& [position, image] : markup.imageChars) removeChild(image.sprite);
    const Justification justification = style.labelContentWidth > 0 ? JUSTIFY_LEFT : JUSTIFY_NONE;
    markup = RichTextMarkup(text, justification, configuration->commonHeight, loadImage);
    for (auto& [position, image] : markup.imageChars) addChild(image.sprite);

    // Read afresh for each layout, and before wrapText, which is given the style.
    style.contentScale = Director::getInstance()->getContentScaleFactor();
    wrapText(markup, *configuration, style);
}

void UiHtmlLabel::showGlyph(const RichTextLayout::Glyph& glyph) {
    const auto [fontChar, strokes] = getFontCharParams(glyph);
    if (!fontChar) return;  // a gap shows
    fontChar->setPosition(glyph.center / style.contentScale);
    fontChar->setVisible(true);
    applyColorAndOpacityForChar(fontChar, glyph.position);
    // Glyph centres and strokeSize are in pixels, and the division turns them into points. At
    // scale 2, a centre of (40, 20) puts the glyph at (20, 10); with a stroke size of 2, the copy
    // with offset {1, -1} lands at (21, 9).
    for (size_t i = 0; i < strokes.size(); ++i) {
        strokes[i]->setPosition((glyph.center + strokeOffsets[i] * strokeSize) / style.contentScale);
    }
}

UiHtmlLabel::FontCharParams UiHtmlLabel::getFontCharParams(const RichTextLayout::Glyph& glyph) {
    if (glyph.image) return {glyph.image->sprite, {}};
    const int page = glyph.fontDef->page;
    const auto batch = pageBatches.find(page);
    if (batch == pageBatches.end()) return {};
    Texture* texture = batch->second->getTexture();

    std::vector<RefPtr<Sprite>>& glyphs = pageGlyphs[page];
    const auto position = static_cast<size_t>(glyph.position);
    // Only grows, as the position lies within the text. After a shorter text the surplus sprites
    // stay in the list, hidden, for a longer one.
    if (position >= glyphs.size()) glyphs.resize(markup.text.size());
    RefPtr<Sprite>& sprite = glyphs[position];
    if (sprite) {
        // A screen may have played with the letter that stood here.
        sprite->setTextureRect(glyph.fontDef->rect);
        sprite->setOpacity(255);
        sprite->setScale(1);
        sprite->removeAllChildren();
    } else {
        sprite = Sprite::createWithTexture(texture, glyph.fontDef->rect);
        addToPage(sprite, page, 0, glyph.position);
    }
    return {sprite, strokeEnabled ? refreshStrokes(glyph, texture) : Strokes()};
}

void UiHtmlLabel::applyColorAndOpacityForChar(Sprite* sprite, int position) const {
    const auto at = static_cast<size_t>(position);
    if (!markup.imageAt(at)) sprite->setColor(markup.colorAt(at));
}

const UiHtmlLabel::Strokes& UiHtmlLabel::refreshStrokes(const RichTextLayout::Glyph& glyph, Texture* texture) {
    Strokes& strokes = strokeSprites[glyph.position];
    // Strokes are kept by position alone, not by page. If position 5 held a letter of page 0 and
    // now holds one of page 1, the old eight have the wrong texture and parent and are replaced.
    // All eight share one texture, so the first speaks for them.
    if (strokes.empty() || strokes.front()->getTexture() != texture) {
        for (StrokeSprite* ofOtherPage : strokes) ofOtherPage->removeFromParent();
        strokes = makeStrokeSprites(texture, glyph.fontDef->rect, glyph.fontDef->page);
    }
    for (StrokeSprite* stroke : strokes) {
        stroke->setTextureRect(glyph.fontDef->rect);
        stroke->setColor(strokeColor);
    }
    updateStrokeVisible(strokes);
    return strokes;
}

UiHtmlLabel::Strokes UiHtmlLabel::makeStrokeSprites(Texture* texture, const Rect& rect, int page) {
    Strokes strokes(std::size(strokeOffsets));
    for (RefPtr<StrokeSprite>& stroke : strokes) {
        stroke = StrokeSprite::createWithTexture(texture, rect, false);
        // The tag -1 keeps strokes apart from glyphs, whose tag is their position in the text.
        addToPage(stroke, page, behindGlyphs, -1);
    }
    return strokes;
}

// Unset matches neither case, so each copy keeps its state: reused ones stay hidden by
// prepareCreateFontChars, new ones stay as they were created.
void UiHtmlLabel::updateStrokeVisible(const Strokes& strokes) const {
    for (size_t i = 0; i < strokes.size(); ++i) {
        if (strokeDirection == StrokeDirection::Outline) strokes[i]->setVisible(true);
        if (strokeDirection == StrokeDirection::DropShadow) strokes[i]->setVisible(i == dropShadowIndex);
    }
}

void UiHtmlLabel::addToPage(Sprite* sprite, int page, int z, int tag) {
    // The page must exist, or at() throws. getFontCharParams has looked it up in pageBatches,
    // which addPage fills together with pageNodes.
    pageNodes.at(page)->addChild(sprite, z, tag);
    // setGLProgram reaches only sprites that exist at the time, so later ones take the label's
    // program here.
    if (GLProgram* program = getGLProgram()) sprite->setGLProgram(program);
}

// For those who measure texts.

std::string UiHtmlLabel::layOutLabelText(const std::string& text, float lineWidth, const char* fontFile) {
    // The label is autoreleased and never joins a scene. It is laid out on creation without
    // wrapping, then again for the width; if the font fails, the text comes back unchanged.
    UiHtmlLabel* label = create(text, fontFile);
    if (!label) return text;
    label->setLabelContentWidth(lineWidth);
    return label->getLaidOutText();
}

int UiHtmlLabel::getUtf8StringLen(const std::string& text) { return UnicodeUtils::lengthOfUtf8(text); }

int UiHtmlLabel::updateForUtf8(const std::string& text, int& position) {
    return UnicodeUtils::nextOfUtf8(text, position);
}

int ui_utf8_get_char_with_len(const char* text, int& length) {
    constexpr size_t longestCharacter = 6;
    // Serves as the start position, which nextOfUtf8 moves behind the character, so it ends as the
    // length in bytes: 3 for "€uro". Copying at most six bytes spares a long text from being
    // copied whole.
    length = 0;
    return UnicodeUtils::nextOfUtf8(std::string(text, strnlen(text, longestCharacter)), length);
}
