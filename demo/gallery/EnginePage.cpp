// A wall of pictures, each with something that the engine draws. A tap on the figures hits them.

#include <cmath>
#include <map>

#include "engine/Actions.h"
#include "engine/Director.h"
#include "engine/Label.h"
#include "engine/Shapes.h"
#include "engine/Widget.h"
#include "gallery/Page.h"
#include "gallery/Painter.h"
#include "skeleton/SkeletonNode.h"

using namespace engine;

namespace {

// The card picture is painted at exactly this size, and the lowest 28 units of a card belong to
// its caption, so the show functions place their nodes higher up.
constexpr float cardWidth = 300, cardHeight = 178, captionHeight = 28;
const Color4 gold(255, 209, 102, 255), ink(16, 20, 34, 255), pale(198, 208, 232, 255);
const Color3 pink(255, 150, 170), green(150, 225, 150), blue(140, 190, 255);

// Must run before the first call of picture(), which looks the frames up by name. Two painters
// make two textures: one for the card's back, one for the small pieces. Coordinates count from a
// piece's own top left corner, with y going down.
void paintPictures() {
    Painter cards(static_cast<int>(cardWidth), static_cast<int>(cardHeight));
    cards.begin("card", {0, 0, cardWidth, cardHeight});
    cards.fill(box({0, 0, cardWidth, cardHeight}, 12), {58, 70, 104, 255});
    // Two units smaller on every side, with a radius smaller by the same two, so the border keeps
    // its width around the corners.
    cards.fill(box({2, 2, cardWidth - 4, cardHeight - 4}, 10), {36, 45, 72, 255});
    cards.finish();

    // The pieces must not overlap in the 256 x 128 pixels. The ghost takes columns 0 to 47, the
    // grave starts at 50, the coin at 168, and the second row begins at y 60.
    Painter painter(256, 128);
    painter.begin("ghost", {0, 0, 48, 56});
    // The box ends at y 51. Circles of radius 5 around y 53 reach up to 48, so they bite three
    // pixels out of the hem.
    Shape body = circle({24, 23}, 18) | box({6, 23, 36, 28}, 0);
    for (const float x : {12.f, 24.f, 36.f}) body = body - circle({x, 53}, 5);
    painter.draw(body, {238, 242, 255, 255});
    for (const float x : {17.f, 31.f}) {
        painter.fill(circle({x, 22}, 3.5f), {38, 32, 48, 255});
        painter.fill(circle({x + 1, 20.5f}, 1), {255, 255, 255, 255});
        // The cheeks lie outside the eyes, at x 13 and 35; their alpha of 150 lets the body shine
        // through.
        painter.fill(circle({x < 24 ? x - 4 : x + 4, 29}, 3), {255, 160, 170, 150});
    }
    painter.fill(circle({24, 31}, 3), {38, 32, 48, 255});

    painter.begin("grave", {50, 0, 52, 56});
    // The box reaches down to y 63 but the piece ends at 56. fill() visits just the piece's own
    // pixels, so the stone is cut off as if it stood in the ground.
    painter.draw(box({8, 3, 36, 60}, 17), {128, 138, 158, 255});
    painter.fill(line({26, 15}, {26, 37}, 5) | line({18, 22}, {34, 22}, 5), {82, 90, 110, 255});

    // The size is that of the upright candle, 20 x 60. Being stored lying, it covers 60 x 20 in
    // the texture, columns 104 to 163 and rows 0 to 19, which is why the star fits below it at y
    // 24.
    painter.begin("candle", {104, 0, 20, 60}, true);
    painter.draw(box({4, 26, 12, 31}, 2), {246, 232, 200, 255});
    painter.fill(line({7, 30}, {7, 40}, 3), {255, 250, 235, 255});
    painter.fill(line({10, 19}, {10, 26}, 2), {38, 32, 48, 255});
    painter.draw(circle({10, 14}, 5) | line({10, 12}, {10, 4}, 3), {255, 160, 60, 255});
    painter.fill(circle({10, 15}, 2.5f), {255, 236, 150, 255});

    painter.begin("star", {104, 24, 16, 16});
    // Stays white here; showBatch and showActions give it its colours through setColor.
    painter.fill(star({8, 8.5f}, 8, 3.8f), {255, 255, 255, 255});
    painter.begin("coin", {168, 0, 56, 56});
    painter.draw(circle({28, 28}, 25), {255, 200, 70, 255});
    painter.fill(circle({28, 28}, 19), {232, 166, 44, 255});
    painter.fill(star({28, 29}, 14, 6.5f), {255, 226, 130, 255});
    painter.begin("heart", {0, 60, 48, 48});
    // A square standing on its corner, its lowest point at (24, 42). The plain sum grows by 1.4142
    // per pixel across an edge, so the division turns it into a real distance. Without it the
    // outline that draw() adds would be about 1.4 pixels wide here instead of 2.
    const Shape tip = [](const Vec2& p) { return (std::abs(p.x - 24) + std::abs(p.y - 25) - 17) / 1.4142f; };
    painter.draw(circle({15.5f, 16.5f}, 12) | circle({32.5f, 16.5f}, 12) | tip, {232, 72, 96, 255});
    painter.fill(line({11, 15}, {14, 11}, 4), {255, 190, 200, 255});
    painter.begin("disc", {50, 60, 48, 48});
    painter.fill(circle({24, 24}, 23.5f), {255, 255, 255, 255});
    painter.begin("branch", {100, 60, 12, 48});
    painter.fill(line({6, 6}, {6, 42}, 9), {132, 92, 78, 255});
    painter.finish();
}

// Makes a new sprite with each call; the name must be one that a Painter has already registered.
Sprite* picture(const std::string& name) {
    return Sprite::createWithSpriteFrame(SpriteFrameCache::getInstance()->getSpriteFrameByName(name));
}

// Hands the child back with its own type, so a caller can go on with setters of Sprite or Label in
// the same statement. The place is in the parent's coordinates.
template <class T>
T* add(Node* parent, T* child, const Vec2& place, int z = 0) {
    child->setPosition(place);
    parent->addChild(child, z);
    return child;
}

// Sizes above 13 get the bold font, so captions of 13 stay regular. The font files are named
// without a folder and are found through the search paths that Gallery sets.
Label* addText(Node* parent, const std::string& text, float size, const Color4& color, const Vec2& place) {
    Label* label = Label::create(text, size > 13 ? "DejaVuSans-Bold.ttf" : "DejaVuSans.ttf", size);
    label->setTextColor(color);
    return add(parent, label, place);
}

// Hands a function the values of its tweens.
class Changing : public Node, public TweenDelegate {
public:
    // The tweens run one after another, forever, and all feed the same function because their key
    // is ignored. The node draws nothing, but it must be added to a parent to stay alive. Callers
    // add it to the card whose nodes the function points to, so both go together.
    static Changing* create(const std::vector<Action*>& tweens, std::function<void(float)> function) {
        auto* node = new Changing;
        node->autorelease();
        node->function = std::move(function);
        node->runAction(RepeatForever::create(Sequence::create(tweens)));
        return node;
    }
    void updateTweenAction(float value, const std::string&) override { function(value); }

private:
    std::function<void(float)> function;
};

void showSprites(Node* card) {
    add(card, picture("ghost"), {42, 100})->setScale(1.15f);
    Sprite* tinted = add(card, picture("ghost"), {100, 100});
    tinted->setColor(pink);
    tinted->setScale(1.15f);
    Sprite* small = add(card, picture("ghost"), {148, 92});
    small->setColor(blue);
    small->setScale(0.7f);
    Sprite* turned = add(card, picture("ghost"), {195, 102});
    turned->setRotation(25);
    turned->setFlippedX(true);
    Sprite* grave = add(card, picture("grave"), {252, 96});
    grave->setScale(1.15f);
    // Added after the grave with the same z, so it is drawn over it, and an opacity of 140 out of
    // 255 lets the stone show through.
    Sprite* faint = add(card, picture("ghost"), {262, 112});
    faint->setScale(1.15f);
    faint->setOpacity(140);
}

// Shows the same frame twice: on the left the bare region of the texture, lying as it is stored,
// on the right sprites made from the frame, which stand upright.
void showLyingFrame(Node* card) {
    SpriteFrame* frame = SpriteFrameCache::getInstance()->getSpriteFrameByName("candle");
    const Size size = frame->getOriginalSize();
    // Height and width change places because the region lies. For the candle of 20 x 60 the panel
    // is 76 x 36; with its corner at (32, 80) its middle is (70, 98), where the sprite goes.
    add(card, ColorLayer::create(ink, size.height + 16, size.width + 16), {32, 80});
    // Built from the texture and not from the frame, so nothing turns it upright. The frame's rect
    // holds the upright size, hence the swap to 60 x 20.
    add(card, Sprite::createWithTexture(frame->getTexture(), {frame->getRect().origin, {size.height, size.width}}),
        {70, 98});
    addText(card, "stored", 12, pale, {70, 64});
    addText(card, "\u2192", 28, gold, {146, 98});
    // The middle candle stands at y 104, its neighbours 26 units away at 97.5.
    for (const float x : {196.f, 222.f, 248.f}) add(card, picture("candle"), {x, 104 - std::abs(x - 222) / 4});
    addText(card, "shown", 12, pale, {222, 54});
}

// The sprites of a batch must share its texture. All the small pictures come from one Painter, so
// the texture of any of their frames would serve.
void showBatch(Node* card) {
    Texture* texture = SpriteFrameCache::getInstance()->getSpriteFrameByName("star")->getTexture();
    Node* galaxy = add(card, Node::create(), {150, 102});
    // The flattening sits on the outer node and the turning on the batch inside it. The stars so
    // move along a resting ellipse; with both on one node the ellipse itself would turn.
    galaxy->setScale(1, 0.55f);
    SpriteBatchNode* batch = add(galaxy, SpriteBatchNode::createWithTexture(texture, 400), {});
    // The scatter comes from remainders and not from a random generator, so the picture is the
    // same in every run. "off" goes from -1 to just under 1.
    for (int i = 0; i < 400; ++i) {
        // Two arms, thinner and wider towards their ends.
        const float part = static_cast<float>(i) / 400, off = static_cast<float>(i * 7919 % 101) / 50.5f - 1;
        // Odd stars are half a turn further on, which makes the second arm; 7 radians wind each
        // arm a little more than once around. Multiplying "off" by its own size keeps the sign but
        // crowds the stars towards the middle of the arm.
        const float angle = part * 7 + static_cast<float>(i % 2) * 3.1416f + off * std::abs(off) * 0.5f;
        // Star 200 has part 0.5 and gets 6 + 39.6 + 7 + 6 = 58.6. The sum stays below 148, so the
        // galaxy fits into half the card's width of 150.
        const float radius = 6 + 112 * std::sqrt(part) * part + 14 * part + static_cast<float>(i * 31 % 17) * part;
        Sprite* star = add(batch, picture("star"), Vec2(std::cos(angle), std::sin(angle)) * radius);
        star->setScale(0.3f + 0.35f * (1 - part) + 0.25f * std::abs(off));
        // The first 80 stars, nearest the middle, are warm white; of the others every third is
        // pink and the rest are blue.
        star->setColor(part < 0.2f ? Color3(255, 244, 214) : i % 3 ? Color3(150, 180, 255) : Color3(255, 170, 190));
    }
    // 360 degrees look like 0, so the start of the next round can't be seen.
    card->addChild(Changing::create({Tween::create(60, "", 0, 360)}, [=](float angle) { batch->setRotation(angle); }));
}

// Adds two children to the branch and calls itself for each until levels reaches 0, where discs
// serve as leaves. From level 4 that makes 2 + 4 + 8 + 16 + 32 = 62 nodes. It sets no rotation but
// notes each node with its angle at rest for showTree to apply.
void grow(Node* branch, int levels, std::vector<std::pair<Node*, float>>& all) {
    for (const float angle : {-30.f, 27.f}) {
        Sprite* next = picture(levels > 0 ? "branch" : "disc");
        next->setAnchorPoint({0.5f, levels > 0 ? 0.1f : 0.2f});
        next->setScale(levels > 0 ? 0.8f : 0.9f);
        if (levels == 0) next->setColor(angle < 0 ? Color3(112, 190, 122) : Color3(84, 160, 112));
        // (6, 42) is the upper end of the line painted in "branch". The child hangs in its
        // parent's coordinates, so scales multiply and turns add up from the trunk outwards.
        add(branch, next, {6, 42});
        all.emplace_back(next, angle);
        if (levels > 0) grow(next, levels - 1, all);
    }
}

void showTree(Node* card) {
    Sprite* trunk = picture("branch");
    trunk->setAnchorPoint({0.5f, 0});
    trunk->setScale(0.85f);
    add(card, trunk, {150, 34});
    std::vector<std::pair<Node*, float>> branches;
    grow(trunk, 4, branches);
    // The list is copied into the function because the local one ends with this call. Wind runs
    // from -1 to 1 and back, so the loop has no jump, and the sine slows it at both ends. A branch
    // swings 3 degrees to either side of its rest; through five levels a leaf can lean 15 degrees.
    card->addChild(Changing::create({Tween::create(3, "", -1, 1), Tween::create(3, "", 1, -1)}, [=](float wind) {
        for (const auto& [branch, rest] : branches) branch->setRotation(rest + 3 * std::sin(wind * 1.57f));
    }));
}

// Shows its children only inside its content size.
class Opening : public Node {
public:
    // The area is worked out inside the command's function and not here, because size and position
    // are set after construction. An Opening without a content size has an empty area.
    Opening() {
        on.func = [this] {
            GLView* view = Director::getInstance()->getGLView();
            const Rect area = getNodeToWorldTransform().apply(Rect(Vec2(), getContentSize()));
            view->setScissorEnabled(true);
            view->setScissorInPoints(area.origin.x, area.origin.y, area.size.width, area.size.height);
        };
        off.func = [] { Director::getInstance()->getGLView()->setScissorEnabled(false); };
    }
    // Puts the children's commands between "on" and "off". The last one is needed even without
    // children, or the scissor would stay on for whatever is drawn next.
    void visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) override {
        on.init(getGlobalZOrder());
        renderer->addCommand(&on);
        Node::visit(renderer, parentTransform, parentFlags);
        off.init(getGlobalZOrder());
        renderer->addCommand(&off);
    }

private:
    // Members and not locals of visit(), since the renderer is given their addresses.
    CallbackCommand on, off;
};

void showSea(Node* card) {
    const Size size(248, 124);
    // Eight units larger and placed four further out, so a gold frame of four units shows around
    // the opening.
    add(card, ColorLayer::create(gold, size.width + 8, size.height + 8), {22, 34});
    auto* opening = new Opening;
    opening->autorelease();
    opening->setContentSize(size);
    add(card, opening, {26, 38});
    add(opening, ColorLayer::create({24, 30, 66, 255}, size.width, size.height), {});
    add(opening, picture("disc"), {196, 104})->setColor({255, 240, 200});
    for (const Vec2& place : {Vec2(30, 100), Vec2(74, 78), Vec2(118, 108), Vec2(150, 84), Vec2(232, 70)}) {
        add(opening, picture("star"), place)->setScale(0.5f);
    }
    const Color3 colors[] = {{54, 84, 150}, {42, 66, 126}, {32, 50, 102}};
    for (int row = 0; row < 3; ++row) {
        // Rows sit at heights 22, 6 and -10 with z 0, 2 and 4. That leaves z 1 for the swimmer,
        // behind the two front rows and before the rear one.
        Node* waves = add(opening, Node::create(), {0, 22 - 16 * static_cast<float>(row)}, row * 2);
        // Ten discs, 36 apart, from -36 to 288. The spare ones beyond both edges of the 248 units
        // keep the row filled while it shifts.
        for (int i = -1; i < 9; ++i)
            add(waves, picture("disc"), {static_cast<float>(i * 36), 0})->setColor(colors[row]);
        // The shift equals the distance between two discs, so the jump back in no time lands on an
        // identical picture. Neighbouring rows go opposite ways, at 2, 3 and 4 seconds a step.
        const Vec2 way(row % 2 ? -36 : 36, 0);
        waves->runAction(RepeatForever::create(
            Sequence::create({MoveBy::create(2 + static_cast<float>(row), way), MoveBy::create(0, -way)})));
    }
    Sprite* swimmer = add(opening, picture("ghost"), {92, 46}, 1);
    swimmer->setRotation(-8);
    swimmer->runAction(
        RepeatForever::create(Sequence::create({MoveBy::create(1.5f, {0, 10}), MoveBy::create(1.5f, {0, -10})})));
}

// Draws what its actors have in each layer together, from the lowest layer up.
class Stage : public Node {
public:
    // The actors have put their children's commands into these groups during their own visits;
    // here the groups themselves are queued. The map is sorted by z, which gives the order from
    // the lowest layer up.
    void draw(Renderer* renderer, const Mat4&, uint32_t) override {
        for (auto& [z, group] : layers) {
            group.init(getGlobalZOrder());
            renderer->addCommand(&group);
        }
    }
    // Keyed by a child's local z. A map leaves its entries where they are when it grows, so
    // addresses already handed to the renderer stay valid.
    std::map<int, GroupCommand> layers;
};

// With a stage, its children are drawn in the stage's layers, between children of other actors;
// without one it behaves like a plain node. The stage is a bare pointer and has to live as long as
// its actors do, here as a child of the same card.
class Actor : public Node {
public:
    explicit Actor(Stage* stage) : stage(stage) {}
    void visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) override {
        if (!stage) return Node::visit(renderer, parentTransform, parentFlags);
        // Node::visit is not called on this path, so the matrix that the children need and their
        // order by z are brought up to date by hand.
        const uint32_t flags = updateModelView(parentTransform, parentFlags);
        sortAllChildren();
        for (Node* child : getChildren()) {
            // The child's z picks the layer, which is made at its first use. What the child queues
            // goes into that group until popGroup, so the two calls must stay paired.
            renderer->pushGroup(stage->layers[child->getLocalZOrder()].getRenderQueueID());
            child->visit(renderer, modelView, flags);
            renderer->popGroup();
        }
    }

private:
    Stage* const stage;  // null: it draws itself in one piece
};

void showGroups(Node* card) {
    auto* stage = new Stage;
    // With z 1 the stage is visited after the actors at z 0. Visited first, it would find no
    // layers yet in the first frame and draw none of them.
    card->addChild(stage, 1);
    // Gives up the reference from "new"; the card holds its own.
    stage->release();
    for (int i = 0; i < 8; ++i) {
        auto* actor = new Actor(i < 4 ? nullptr : stage);
        actor->autorelease();
        // The first four stand at x 44 to 122, the other four 134 further right. Actor 5 gets 44 +
        // 26 + 134 = 204 and y 86. At 26 units apart the ghosts overlap, which shows the
        // difference in the order of drawing.
        add(card, actor, {static_cast<float>(44 + i % 4 * 26 + i / 4 * 134), static_cast<float>(i % 2 ? 86 : 106)});
        Sprite* shadow = add(actor, picture("disc"), {0, -26}, 0);
        shadow->setColor({0, 0, 0});
        shadow->setOpacity(110);
        shadow->setScale(0.9f, 0.25f);
        add(actor, picture("ghost"), {}, 1)->setColor(i % 4 == 1 ? pink : i % 4 == 2 ? green : Color3(255, 255, 255));
        add(actor, ColorLayer::create(ink, 30, 8), {-15, 22}, 2);
        // Bars of 26, 21, 16 and 11 units, two units inside their dark backing. With z 3 they lie
        // above all ghosts in the group, but on the left the next actor can cover them.
        add(actor, ColorLayer::create({240, 80, 90, 255}, static_cast<float>(26 - i % 4 * 5), 4), {-13, 24}, 3);
    }
    addText(card, "one by one", 12, pale, {83, 42});
    addText(card, "in groups", 12, pale, {217, 42});
}

void showText(Node* card) {
    addText(card, "Outlined", 32, gold, {150, 144})->enableOutline({150, 52, 40, 255}, 3);
    Label* text =
        addText(card, "A long text breaks at its blanks, and every line keeps to the middle.", 13, pale, {150, 98});
    // The width makes the text wrap; the alignment then centres its lines within the label.
    text->setMaxLineWidth(210);
    text->setAlignment(Label::center);
    // Latin, Cyrillic and Greek letters in one label, so the font must have all three scripts.
    addText(card, "\u00c4rger  \u0401\u0436\u0438\u043a  \u03a9\u03bc\u03ad\u03b3\u03b1", 18, {150, 225, 150, 255},
            {150, 52});
}

void showFigures(Node* card) {
    Widget* stage = Widget::create();
    stage->setContentSize({cardWidth, cardHeight});
    stage->setTouchEnabled(true);
    // As large as the card and centred on it, so a tap anywhere on the card counts, not just one
    // on a figure.
    add(card, stage, {cardWidth / 2, cardHeight / 2});
    std::string error;
    using namespace skeleton;
    Atlas* atlas = spAtlas_createFromFile("skeletons/figure.txt.atlas", nullptr);
    AttachmentLoader* loader = createAttachmentLoader(atlas);
    SkeletonJson* reader = spSkeletonJson_createWithLoader(loader);
    // The figures share one rig that is read once. The deleter disposes of it when the last holder
    // lets go; the cast is there because the C function takes a pointer that is not const.
    const std::shared_ptr<const RigData> data(
        spSkeletonJson_readSkeletonDataFile(reader, "skeletons/figure.json"),
        [](const RigData* rig) { spSkeletonData_dispose(const_cast<RigData*>(rig)); });
    spSkeletonJson_dispose(reader);
    spAttachmentLoader_dispose(loader);
    spAtlas_dispose(atlas);
    std::vector<SkeletonNode*> figures;
    for (const std::string animation : {"walk", "idle", "hit"}) {
        auto* figure = SkeletonNode::createWithSkeletonDataPtr(data);
        figure->setAnimation(0, animation, true);
        if (animation == "idle") figure->setSkin("green");
        // The number of figures made so far sets the place: x 60, 150 and 240.
        add(stage, figure, {static_cast<float>(60 + 90 * figures.size()), 44});
        figures.push_back(figure);
    }
    // Every figure plays "hit" once and then walks in a loop, also those that were idle or hitting
    // before. The copied list holds bare pointers to children of the very widget that owns the
    // listener.
    stage->setClickListener([=](RefCounted*) {
        for (SkeletonNode* figure : figures) {
            figure->setAnimation(0, "hit", false);
            figure->addAnimation(0, "walk", true);
        }
    });
}

void showActions(Node* card) {
    // A faint coin under the timer, so the part not yet filled can still be seen.
    add(card, picture("coin"), {56, 100})->setOpacity(70);
    ProgressTimer* timer = add(card, ProgressTimer::create(picture("coin")), {56, 100});
    // The second tween goes from 100 to 100: it holds the full coin for half a second before the
    // next round.
    card->addChild(Changing::create({Tween::create(4, "", 0, 100), Tween::create(0.5f, "", 100, 100)},
                                    [=](float part) { timer->setPercentage(part); }));
    Sprite* heart = add(card, picture("heart"), {126, 100});
    heart->runAction(RepeatForever::create(
        Sequence::create({ScaleTo::create(0.5f, 1.25f), ScaleTo::create(0.25f, 0.9f), Delay::create(0.25f)})));
    for (int i = 0; i < 4; ++i) {
        Sprite* star = add(card, picture("star"), {172, static_cast<float>(70 + 20 * i)});
        star->setColor({255, 226, 130});
        // Hidden at first, or the later stars would shine during their opening delay.
        star->setOpacity(0);
        const float early = static_cast<float>(i) / 4;
        // The closing delay makes up for the opening one: 0.25 i + 0.5 + 0.5 + 1 - 0.25 i is 2
        // seconds for each star, so they stay a quarter of a second apart.
        star->runAction(RepeatForever::create(Sequence::create(
            {Delay::create(early), FadeIn::create(0.5f), FadeOut::create(0.5f), Delay::create(1 - early)})));
    }
    Sprite* jumper = add(card, picture("ghost"), {234, 74});
    // Up and down are both 56, so the ghost does not drift; the easing makes the fall start slowly
    // and speed up.
    jumper->runAction(RepeatForever::create(Sequence::create(
        {MoveBy::create(0.4f, {0, 56}), EaseIn::create(MoveBy::create(0.6f, {0, -56}), 2), Delay::create(0.2f)})));
}

class EnginePage : public Page {
public:
    bool init() override {
        // Has to come first, because find() below reads the layout that load() fills.
        if (!load("engine", "What the engine draws by itself.")) return false;
        paintPictures();
        const std::pair<const char*, void (*)(Node*)> cards[] = {
            {"Sprites", showSprites},
            {"A frame stored lying", showLyingFrame},
            {"400 stars in one batch", showBatch},
            {"Nodes in nodes", showTree},
            {"Clipped children", showSea},
            {"Groups: bars above all", showGroups},
            {"Text", showText},
            {"Figures", showFigures},
            {"Actions", showActions},
        };
        int i = 0;
        for (const auto& [caption, fill] : cards) {
            // Three columns, 315 apart, and rows 193 apart, which leaves 15 units between cards.
            // Card 4 goes to (330, 208); the last row ends at y 15.
            Node* card = add(find<Node>("wall"), Node::create(),
                             {static_cast<float>(15 + i % 3 * 315), static_cast<float>(401 - i / 3 * 193)});
            Sprite* back = picture("card");
            // The card is a plain node whose children count from its corner, so the back must hang
            // by its lower left corner too. Added first, it lies below the caption and the
            // picture.
            back->setAnchorPoint({});
            card->addChild(back);
            addText(card, caption, 13, pale, {cardWidth / 2, captionHeight / 2 + 2});
            fill(card);
            ++i;
        }
        return true;
    }
};

}  // namespace

void showEnginePage() { Window::show<EnginePage>(); }
