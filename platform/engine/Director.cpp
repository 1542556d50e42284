#include "engine/Director.h"

namespace engine {

GLView* GLView::create(const std::string&) { return nullptr; }
void GLView::setContextAttributes(int, int, int, int, int, int) {}
const GLView::ContextAttributes& GLView::getContextAttributes() {
    static ContextAttributes attributes;
    return attributes;
}
void GLView::setDesignResolutionSize(float, float, int) {}
Size GLView::getDesignResolutionSize() const { return {}; }
Rect GLView::getViewport() const { return {}; }
float GLView::getScale() const { return {}; }
void GLView::setScissorEnabled(bool) {}
bool GLView::isScissorEnabled() const { return true; }
void GLView::setScissorInPoints(float, float, float, float) {}
void GLView::handleTouches(EventTouch::Code, int, const int*, const float*, const float*) {}
void GLView::handleKey(int, bool) {}
void Director::setGLView(GLView*) {}
Size Director::getWinSize() const { return {}; }
Size Director::getWinSizeInPixels() const { return {}; }
Vec2 Director::convertToGL(const Vec2&) const { return {}; }
Vec2 Director::convertToUI(const Vec2&) const { return {}; }
void Director::setProjection2D() {}
void Director::runWithScene(Scene*) {}
void Director::startAnimation() {}
void Director::resume() {}
void Director::mainLoop() {}
void Director::mainLoop(float) {}
void Director::purgeCachedData() {}
Director* Director::instance = nullptr;
const char* const Director::EVENT_AFTER_DRAW = "afterDraw";

Director::Director()
    : scheduler(new Scheduler),
      actionManager(new ActionManager),
      eventDispatcher(new EventDispatcher),
      renderer(new Renderer),
      textureCache(new TextureCache),
      matrices(1) {}
Director* Director::createInstance() { return instance = new Director; }
Application::Application() = default;
Application::~Application() = default;
Application* Application::getInstance() { return nullptr; }
void Application::setAnimationInterval(double) {}
int Application::getCurrentLanguage() { return {}; }
const char* Application::getCurrentLanguageCode() { return nullptr; }
int Application::getTargetPlatform() { return {}; }
bool Application::openURL(const std::string&) { return true; }
void Application::applicationScreenSizeChanged(int, int) {}

}  // namespace engine
