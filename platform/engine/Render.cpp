#include "engine/Render.h"

#include "engine/Texture.h"

namespace engine {

bool GLState::available() { return false; }
void GLState::bindTexture(int, unsigned) {}
void GLState::blend(const BlendFunc&) {}
void GLState::enableAttributes() {}
bool GLState::hasExtension(const std::string&) { return false; }
int GLState::maxTextureSize() { return 4096; }
void GLState::invalidate() {}

GLProgram* GLProgram::create(const char*, const char*) { return nullptr; }
GLProgram::~GLProgram() = default;
void GLProgram::use() {}
void GLProgram::setUniformsForBuiltins(const Mat4&) {}

GLProgramState* GLProgramState::create(GLProgram*) { return nullptr; }
GLProgramState* GLProgramState::forProgram(GLProgram*) { return nullptr; }
GLProgramState* GLProgramState::forName(const std::string&) { return nullptr; }
GLProgramState::~GLProgramState() = default;
void GLProgramState::setUniformVec2(const std::string&, const Vec2&) {}
void GLProgramState::setUniformVec4(const std::string&, const Vec4&) {}
void GLProgramState::setUniformTexture(const std::string&, Texture*) {}
void GLProgramState::apply(const Mat4&) {}

GLProgramCache* GLProgramCache::getInstance() {
    static auto* instance = new GLProgramCache;
    return instance;
}
GLProgram* GLProgramCache::getGLProgram(const std::string&) { return nullptr; }
void GLProgramCache::addGLProgram(const std::string&, GLProgram*) {}
std::string GLProgramCache::nameOf(const GLProgram*) const { return ""; }

GroupCommand::GroupCommand() : RenderCommand(Type::group) {}
GroupCommand::~GroupCommand() = default;

Renderer::Renderer() : queues(1), groups{0} {}
void Renderer::pushGroup(int) {}
void Renderer::popGroup() {}
void Renderer::render() { queues[0].clear(); }
void Renderer::flush() {}
void Renderer::clear() {}
bool Renderer::checkVisibility(const Mat4&, const Size&) const { return true; }
int Renderer::createQueue() { return 0; }
void Renderer::releaseQueue(int) {}

}  // namespace engine
