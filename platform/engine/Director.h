#pragma once

#include <cstddef>
#include <deque>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/Action.h"
#include "engine/Event.h"
#include "engine/Geometry.h"
#include "engine/Node.h"
#include "engine/Render.h"
#include "engine/Scheduler.h"
#include "engine/Texture.h"

namespace engine {

// The window that the engine draws in: the design resolution of the game, shown whole, centred and in one scale in a
// frame of any size. This class works without GL; a host's view overrides the frame and the swapping.
class GLView : public RefCounted {
public:
    static GLView* create(const std::string& title);  // the host's, or one without GL
    static void setContextAttributes(int red, int green, int blue, int alpha, int depth, int stencil);  // bits
    struct ContextAttributes {
        int red = 8, green = 8, blue = 8, alpha = 8, depth = 16, stencil = 8;
    };
    static const ContextAttributes& getContextAttributes();

    virtual Size getFrameSize() const { return {960, 640}; }  // pixels
    virtual void swapBuffers() {}
    virtual void setTextInput(bool) {}  // whether a text field waits for the keyboard

    void setDesignResolutionSize(float width, float height, int policy);  // every policy shows all
    Size getDesignResolutionSize() const;
    Rect getViewport() const;  // where the design resolution lies in the frame, pixels, y up
    float getScale() const;    // pixels per point

    // In points of the design resolution. The game switches the test here, never in GL.
    void setScissorEnabled(bool value);
    bool isScissorEnabled() const;
    void setScissorInPoints(float x, float y, float width, float height);
    const Rect& getScissorBox() const { return scissorBox; }  // pixels of the frame, y up

    // From the host; pixels of the frame, y down.
    void handleTouches(EventTouch::Code code, int count, const int* ids, const float* x, const float* y);
    void handleKey(int key, bool pressed);
    void handleText(const std::string& text);  // UTF-8, "\n" for Enter; both go to the text field that is attached
    void handleBackspace();

private:
    Size designSize;  // (0,0): as the frame
    bool scissorEnabled = false;
    Rect scissorBox;
    RefVector<Touch> touches;  // the fingers that are down
};

class Statistics;

// Runs the frames: actions, updates, timers, visit, drawing, swap. It owns the parts of the engine that exist once.
class Director {
public:
    static const char* const EVENT_AFTER_DRAW;  // custom event between drawing and swapping

    static Director* getInstance() { return instance ? instance : createInstance(); }

    void setGLView(GLView* view);
    GLView* getGLView() const { return view; }
    void setAnimationInterval(double seconds) { animationInterval = seconds; }
    double getAnimationInterval() const { return animationInterval; }
    void setDisplayStats(bool value) { displayStats = value; }
    bool isDisplayStats() const { return displayStats; }
    void setBuildText(const std::string& text) { buildText = text; }    // shown with the statistics
    void setServerText(const std::string& text) { serverText = text; }  // likewise
    void setUserText(const std::string& text) { userText = text; }      // likewise
    void setDisplayDrawCalls(bool value) { displayDrawCalls = value; }  // among the statistics

    Size getWinSize() const;  // points
    Size getWinSizeInPixels() const;
    Size getVisibleSize() const { return getWinSize(); }
    float getContentScaleFactor() const { return 1; }
    Vec2 convertToGL(const Vec2& point) const;  // from the view, y down, to the world, y up
    Vec2 convertToUI(const Vec2& point) const;  // and back
    void setProjection2D();
    const Mat4& getProjection() const { return projection; }

    void runWithScene(Scene* scene);  // enters it at once
    Scene* getRunningScene() const { return scene; }

    // Stopped: a turn of the main loop only drains the pool. Paused: it draws, and no time passes.
    void stopAnimation() { stopped = true; }
    void startAnimation();
    void pause() { paused = true; }
    void resume();
    bool isPaused() const { return paused; }
    void mainLoop();          // one frame with the time since the last one; 0 after a start or a pause
    void mainLoop(float dt);  // one frame with this time, in seconds

    // The model-view matrix of what is being visited.
    static const Mat4& getMatrix() { return *matrix; }
    void pushMatrix();
    void popMatrix();
    void loadMatrix(const Mat4& value);
    static const Mat4* exchangeMatrix(const Mat4* value) { return std::exchange(matrix, value); }  // not copied

    void purgeCachedData();  // everything that can be loaded again

    Scheduler* getScheduler() const { return scheduler.get(); }
    ActionManager* getActionManager() const { return actionManager.get(); }
    EventDispatcher* getEventDispatcher() const { return eventDispatcher.get(); }
    Renderer* getRenderer() const { return renderer.get(); }
    TextureCache* getTextureCache() const { return textureCache.get(); }

private:
    Director();
    ~Director();
    void drawFrame();
    void drawStatistics();
    static Director* createInstance();
    static Director* instance;  // never destroyed

    std::unique_ptr<Scheduler> scheduler;
    std::unique_ptr<ActionManager> actionManager;
    std::unique_ptr<EventDispatcher> eventDispatcher;
    std::unique_ptr<Renderer> renderer;
    std::unique_ptr<TextureCache> textureCache;

    RefPtr<GLView> view;
    RefPtr<Scene> scene;
    static const Mat4* matrix;  // null only before there is a director
    struct SavedMatrix {
        const Mat4* last;  // what pushMatrix found
        Mat4 loaded;       // since then
    };
    std::deque<SavedMatrix> savedMatrices;  // the first is never popped
    Mat4 projection;

    double animationInterval = 1.0 / 60;  // seconds between frames, kept by the host
    double lastFrame = -1;                // seconds of the steady clock; below 0: time starts with the next frame
    bool inFrame = false;
    bool stopped = false, paused = false;
    bool displayStats = false;
    bool displayDrawCalls = true;
    std::string buildText, serverText, userText;
    std::unique_ptr<Statistics> statistics;  // made when they are first shown
};

// The game. Its constructor registers it; the host calls the rest.
class Application {
public:
    Application();
    virtual ~Application();
    static Application* getInstance();  // null before the game made it

    virtual bool applicationDidFinishLaunching() { return true; }
    virtual void startGame() {}
    virtual void stopGame() {}
    virtual void applicationDidEnterBackground() {}
    virtual void applicationWillEnterForeground() {}
    virtual void setAnimationInterval(double seconds);
    virtual void initContextAttributes() {}
    virtual int getCurrentLanguage();              // 0 English, 1 Russian, 2 any other
    virtual const char* getCurrentLanguageCode();  // of the device, two letters
    virtual int getTargetPlatform();               // 0: a desktop
    virtual bool openURL(const std::string& url);  // http, https and market only; whether it was handed on
    virtual void applicationScreenSizeChanged(int width, int height);
};

}  // namespace engine
