#include "engine/Render.h"

#include <GLES2/gl2.h>

#include "engine/Texture.h"

namespace engine {

namespace {

constexpr int units = 2;
constexpr unsigned unknown = ~0u;

struct Known {  // what GL was told last
    unsigned textures[units] = {unknown, unknown};
    int unit = -1;
    BlendFunc blend{unknown, unknown};
};
Known known;
bool hasContext = false;
int largestTexture = 4096;

}  // namespace

bool GLState::available() { return hasContext; }

void GLState::bindTexture(int unit, unsigned name) {
    if (!hasContext || known.textures[unit] == name) return;
    if (known.unit != unit) glActiveTexture(GL_TEXTURE0 + static_cast<unsigned>(unit));
    glBindTexture(GL_TEXTURE_2D, name);
    known.unit = unit;
    known.textures[unit] = name;
}

void GLState::blend(const BlendFunc& func) {
    if (!hasContext || known.blend == func) return;
    if (known.blend.src == unknown) glEnable(GL_BLEND);
    glBlendFunc(func.src, func.dst);
    known.blend = func;
}

void GLState::enableAttributes() {
    if (!hasContext) return;
    for (unsigned attribute = 0; attribute < 3; ++attribute) glEnableVertexAttribArray(attribute);
}

bool GLState::hasExtension(const std::string& text) {
    if (!hasContext || text.empty()) return false;
    const std::string all = std::string(" ") + reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS)) + " ";
    return all.find(" " + text + " ") != std::string::npos;
}

int GLState::maxTextureSize() { return largestTexture; }
void GLState::invalidate() { known = Known(); }

void GLState::contextChanged() {
    invalidate();
    hasContext = glGetString(GL_VERSION) != nullptr;
    if (hasContext) glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largestTexture);
}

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
