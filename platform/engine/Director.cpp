/*
 * Runs the frames and translates between the window and the game. GLView fits the design
 * resolution into the frame with one scale, and places scissor boxes and touches by that scale and
 * the resulting viewport; input goes on to the director's event dispatcher or to the attached text
 * field. Director advances actions and timers, renders the scene, swaps and drains the autorelease
 * pool. Application registers the game object and answers for language and platform. GL is called
 * here only while GLState::available() is true.
 */
#include "engine/Director.h"

#include <GLES2/gl2.h>
#include <spawn.h>
#include <sys/wait.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <thread>

#include "engine/Statistics.h"
#include "engine/TextField.h"

extern char** environ;

namespace engine {

// The view.

namespace {
GLView::ContextAttributes contextAttributes;
}  // namespace

GLView* GLView::create(const std::string& title) {
    if (GLView* view = hooks().createGLView(title)) return view;
    auto* view = new GLView;
    // The pool takes the creator's reference, so the view outlives this turn only if someone
    // retains it, as setGLView does.
    view->autorelease();
    return view;
}

void GLView::setContextAttributes(int red, int green, int blue, int alpha, int depth, int stencil) {
    contextAttributes = {red, green, blue, alpha, depth, stencil};
}

const GLView::ContextAttributes& GLView::getContextAttributes() { return contextAttributes; }

void GLView::setDesignResolutionSize(float width, float height, int) {
    designSize = {width, height};
    Director* director = Director::getInstance();
    // A view that is not shown yet only stores its size; setGLView computes the projection later.
    if (director->getGLView() == this) director->setProjection2D();
}

Size GLView::getDesignResolutionSize() const {
    return designSize.width > 0 && designSize.height > 0 ? designSize : getFrameSize();
}

float GLView::getScale() const {
    const Size frame = getFrameSize(), design = getDesignResolutionSize();
    // The smaller ratio lets the whole design fit: a 1920x1080 frame and a 960x640 design give
    // min(2, 1.6875) = 1.6875.
    return std::min(frame.width / design.width, frame.height / design.height);
}

Rect GLView::getViewport() const {
    const Size frame = getFrameSize(), size = getDesignResolutionSize() * getScale();
    // Half of what is left over goes to each side. In a 1920x1080 frame, a 960x640 design takes
    // 1620x1080 and starts at (150, 0).
    return {(frame.width - size.width) / 2, (frame.height - size.height) / 2, size.width, size.height};
}

void GLView::setScissorEnabled(bool value) {
    scissorEnabled = value;
    if (!GLState::available()) return;
    if (value) {
        glEnable(GL_SCISSOR_TEST);
    } else {
        glDisable(GL_SCISSOR_TEST);
    }
}

bool GLView::isScissorEnabled() const {
    return GLState::available() ? glIsEnabled(GL_SCISSOR_TEST) == GL_TRUE : scissorEnabled;
}

void GLView::setScissorInPoints(float x, float y, float width, float height) {
    const float scale = getScale();
    const Rect viewport = getViewport();
    // What opens from scale 0 has no place yet, and nothing of it shows.
    const auto whole = [](float value, float least) {
        constexpr float most = 1e6f;  // GL wants whole numbers
        // NaN fails the comparison and becomes least, and infinity becomes most, so the casts to
        // int below stay in range.
        return value > least ? std::trunc(std::min(value, most)) : least;
    };
    // A position may be negative, but a size stops at 0, because glScissor rejects negative sizes.
    scissorBox = {whole(x * scale + viewport.origin.x, -1e6f), whole(y * scale + viewport.origin.y, -1e6f),
                  whole(width * scale, 0), whole(height * scale, 0)};
    if (!GLState::available()) return;
    glScissor(static_cast<int>(scissorBox.origin.x), static_cast<int>(scissorBox.origin.y),
              static_cast<int>(scissorBox.size.width), static_cast<int>(scissorBox.size.height));
}

void GLView::handleTouches(EventTouch::Code code, int count, const int* ids, const float* x, const float* y) {
    const float scale = getScale();
    const Vec2 corner = getViewport().origin;  // the bars on both sides are equal: also the upper one
    std::vector<Touch*> changed;
    for (int i = 0; i < count; ++i) {
        const auto known = std::find_if(touches.begin(), touches.end(), [&](Touch* t) { return t->getID() == ids[i]; });
        Touch* touch = known != touches.end() ? *known : nullptr;
        if (code == EventTouch::began) {
            if (touch) touches.eraseObject(touch);  // its end never came
            touch = Touch::create();
            touches.pushBack(touch);
        } else if (!touch) {
            // A move or an end without a known beginning is dropped.
            continue;
        }
        // Takes off the bar, then the scale: with a corner of (150, 0) and a scale of 1.6875,
        // pixel (960, 540) becomes point (480, 320). Here y still points down.
        touch->setTouchInfo(ids[i], (x[i] - corner.x) / scale, (y[i] - corner.y) / scale);
        changed.push_back(touch);
    }
    if (changed.empty()) return;
    const auto event = RefPtr<EventTouch>::adopt(new EventTouch);  // holds the touches
    event->setEventCode(code);
    event->setTouches(changed);
    if (code == EventTouch::ended || code == EventTouch::cancelled) {
        // Removed before the dispatch, so that a listener which causes new input finds these
        // fingers gone. The event keeps the touches alive until then.
        for (Touch* touch : changed) touches.eraseObject(touch);
    }
    Director::getInstance()->getEventDispatcher()->dispatchEvent(event);
}

void GLView::handleKey(int key, bool pressed) {
    const auto event = RefPtr<EventKey>::adopt(new EventKey(key, pressed));
    Director::getInstance()->getEventDispatcher()->dispatchEvent(event);
}

void GLView::handleText(const std::string& text) {
    if (TextField* field = TextField::getAttached()) field->insertText(text);
}

void GLView::handleBackspace() {
    if (TextField* field = TextField::getAttached()) field->deleteBackward();
}

// The director.

Director* Director::instance = nullptr;
const Mat4* Director::matrix = nullptr;
const char* const Director::EVENT_AFTER_DRAW = "afterDraw";

Director* Director::createInstance() {
    instance = new Director;
    instance->setProjection2D();
    return instance;
}

Director::Director()
    : scheduler(new Scheduler),
      actionManager(new ActionManager),
      eventDispatcher(new EventDispatcher),
      renderer(new Renderer),
      textureCache(new TextureCache),
      savedMatrices(1) {
    // The bottom entry is never popped, so getMatrix has something to read from here on.
    matrix = &savedMatrices.front().loaded;
}

void Director::setGLView(GLView* value) {
    view = value;
    // A null view works too: the size falls back to 960x640 and GL is left alone.
    setProjection2D();
}

Size Director::getWinSize() const { return view ? view->getDesignResolutionSize() : Size(960, 640); }
Size Director::getWinSizeInPixels() const { return getWinSize() * getContentScaleFactor(); }
// The same flip in both directions, so each undoes the other: with a height of 640, y 100 becomes
// 540 and then 100 again.
Vec2 Director::convertToGL(const Vec2& point) const { return {point.x, getWinSize().height - point.y}; }
Vec2 Director::convertToUI(const Vec2& point) const { return {point.x, getWinSize().height - point.y}; }

void Director::setProjection2D() {
    const Size size = getWinSize();
    // One unit is one point, with the origin in the lower-left corner; the viewport below does the
    // scaling to pixels.
    projection = Mat4::orthographic(0, size.width, 0, size.height, -1024, 1024);
    if (!view || !GLState::available()) return;
    const Rect viewport = view->getViewport();
    glViewport(static_cast<int>(viewport.origin.x), static_cast<int>(viewport.origin.y),
               static_cast<int>(viewport.size.width), static_cast<int>(viewport.size.height));
}

// Saves the pointer and not the matrix, which must therefore stay alive until popMatrix. It may
// point into an earlier entry: a deque leaves its elements in place when one is added at the end,
// while a growing vector would move them.
void Director::pushMatrix() { savedMatrices.push_back({matrix, {}}); }

void Director::popMatrix() {
    if (savedMatrices.size() == 1) return;
    matrix = savedMatrices.back().last;
    savedMatrices.pop_back();
}

void Director::loadMatrix(const Mat4& value) {
    savedMatrices.back().loaded = value;
    matrix = &savedMatrices.back().loaded;
}

void Director::runWithScene(Scene* next) {
    if (next == scene) return;
    // Keeps the old scene alive through onExit and cleanup, since the member already holds the
    // next one.
    const RefPtr<Scene> last = scene;
    scene = next;
    if (last) {
        last->onExit();
        last->cleanup();
    }
    // The old scene's onExit or cleanup may have switched scenes again, and then this one is no
    // longer to be entered.
    if (next && scene == next) next->onEnter();
}

void Director::startAnimation() {
    stopped = false;
    // The next frame begins with a time of 0 instead of one measured from an older frame.
    lastFrame = -1;
}

void Director::resume() {
    paused = false;
    lastFrame = -1;
}

void Director::mainLoop() {
    const double now = std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
    const double dt = lastFrame < 0 || stopped || paused ? 0 : now - lastFrame;
    // Moves on while stopped or paused as well, so that this time is not made up later.
    lastFrame = now;
    mainLoop(static_cast<float>(dt));
}

void Director::mainLoop(float dt) {
    ENGINE_ASSERT(!inFrame, "a frame can't run inside another");
    // A nested turn would drain the pool while the outer frame may still use objects in it.
    if (inFrame) return;
    inFrame = true;
    if (!stopped) {
        if (!paused) {
            dt *= scheduler->getTimeScale();
            actionManager->update(dt);
            scheduler->update(dt);
        }
        drawFrame();
    }
    AutoreleasePool::drain();
    inFrame = false;
}

void Director::drawFrame() {
    renderer->clear();
    if (scene) {
        // Something called while rendering may switch scenes; this reference keeps the scene alive
        // until render returns.
        const RefPtr<Scene> kept = scene;
        kept->render(renderer.get());
    }
    if (displayStats) drawStatistics();
    eventDispatcher->dispatchCustomEvent(EVENT_AFTER_DRAW);
    if (view) view->swapBuffers();
}

void Director::drawStatistics() {
    if (!statistics) statistics = std::make_unique<Statistics>();
    statistics->countFrame(std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count());
    std::vector<std::string> lines;
    for (const std::string& text : {userText, serverText, buildText}) {
        if (!text.empty()) lines.push_back(text);
    }
    // Read before the statistics are drawn, so what they add in this frame is not counted.
    if (displayDrawCalls) lines.push_back(std::to_string(renderer->getDrawnBatches()) + " calls");
    lines.push_back(std::to_string(std::lround(statistics->getFrameRate())) + " fps");
    statistics->draw(renderer.get(), lines);
    renderer->render();
}

void Director::purgeCachedData() {
    textureCache->removeUnusedTextures();
    FileUtils::getInstance()->purgeCachedEntries();
}

// The application.

namespace {
Application* application = nullptr;
}  // namespace

Application::Application() { application = this; }
Application::~Application() {
    // With two objects the later one is registered, and the end of the earlier one must not undo
    // that.
    if (application == this) application = nullptr;
}
Application* Application::getInstance() { return application; }

void Application::setAnimationInterval(double seconds) { Director::getInstance()->setAnimationInterval(seconds); }

const char* Application::getCurrentLanguageCode() {
    // Worked out once and kept, so the returned pointer stays valid, and later changes to the
    // environment have no effect.
    static const std::string code = [] {
        for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
            const char* value = std::getenv(name);
            // "ru_RU.UTF-8" gives "ru". "POSIX" fails on its third letter and ends the search with
            // "en", while a variable that is unset or empty leaves the choice to the next.
            if (value && std::isalpha(value[0]) && std::isalpha(value[1]) && !std::isalpha(value[2])) {
                return std::string(value, 2);
            }
            if (value && *value) break;  // "C": no language at all
        }
        return std::string("en");
    }();
    return code.c_str();
}

int Application::getCurrentLanguage() {
    // Asks the virtual method, so an override of the code changes this number too.
    const std::string code = getCurrentLanguageCode();
    return code == "en" ? 0 : code == "ru" ? 1 : 2;
}

int Application::getTargetPlatform() { return 0; }

bool Application::openURL(const std::string& url) {
    const bool allowed =
        url.compare(0, 7, "http://") == 0 || url.compare(0, 8, "https://") == 0 || url.compare(0, 9, "market://") == 0;
    if (!allowed || url.find('\0') != std::string::npos) return false;
    std::string opener = "xdg-open", argument = url;  // one argument, and no shell that could read more into it
    char* arguments[] = {opener.data(), argument.data(), nullptr};
    pid_t process;
    if (posix_spawnp(&process, arguments[0], nullptr, nullptr, arguments, environ) != 0) return false;
    // Someone has to wait for the child, or it stays a zombie after it ends. A thread of its own
    // does so without holding up the caller, who learns only that the process was started.
    std::thread([process] { waitpid(process, nullptr, 0); }).detach();
    return true;
}

// The arguments are not needed, since setProjection2D asks the view for its size.
void Application::applicationScreenSizeChanged(int, int) { Director::getInstance()->setProjection2D(); }

}  // namespace engine
