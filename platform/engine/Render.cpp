/*
 * Turns the commands of a frame into GL draw calls, and keeps the programs, uniform values and
 * cached GL state that these need. Adding triangles moves their vertices into one shared array and
 * extends the open run, which becomes an entry of the current queue once something that does not
 * fit it arrives. render() sorts queue 0, walks it and the groups it meets, and merges
 * neighbouring runs into a batch that flush() hands to GL. The array is filled anew after each
 * reset. Without a context, queues, callbacks and batch counts work the same and the drawing is
 * left out.
 */
#include "engine/Render.h"

#include <GLES2/gl2.h>

#include <algorithm>
#include <cstddef>
#include <cstring>

#include "engine/Director.h"
#include "engine/Quads.h"
#include "engine/Texture.h"

namespace engine {

// State.

namespace {

constexpr int units = 8;  // as many as every device has
// Stands for a value GL was not told yet. It differs from 0, so even the first binding of texture
// 0 reaches GL.
constexpr unsigned unknown = ~0u;

struct Known {  // what GL was told last
    Known() { std::fill_n(textures, units, unknown); }
    unsigned textures[units];
    int unit = -1;
    BlendFunc blend{unknown, unknown};
};
Known known;
bool hasContext = false;
int largestTexture = 4096;

}  // namespace

bool GLState::available() { return hasContext; }

// The unit must lie from 0 to units - 1, as it indexes the cache unchecked.
void GLState::bindTexture(int unit, unsigned name) {
    if (!hasContext) return;
    // Also when it is bound already: whoever changes a texture next means that of the active unit.
    if (known.unit != unit) glActiveTexture(GL_TEXTURE0 + static_cast<unsigned>(unit));
    if (known.textures[unit] != name) glBindTexture(GL_TEXTURE_2D, name);
    known.unit = unit;
    known.textures[unit] = name;
}

void GLState::deleteTexture(unsigned name) {
    if (!hasContext || !name) return;
    glDeleteTextures(1, &name);
    // GL itself puts 0 wherever a deleted texture was bound, and the cache follows.
    std::replace(known.textures, known.textures + units, name, 0u);  // the next texture may get this name
}

void GLState::blend(const BlendFunc& func) {
    if (!hasContext || known.blend == func) return;
    // Only the first call after a start or an invalidate() finds the source factor unknown, so
    // blending is switched on once and not with each change.
    if (known.blend.src == unknown) glEnable(GL_BLEND);
    glBlendFunc(func.src, func.dst);
    known.blend = func;
}

void GLState::enableAttributes() {
    if (!hasContext) return;
    for (unsigned attribute = 0; attribute < 3; ++attribute) glEnableVertexAttribArray(attribute);
}

void GLState::pointAttributes(const Vertex* vertices) {
    if (!hasContext) return;
    enableAttributes();
    // Integer arithmetic lets a null pointer serve too: the results are then plain offsets into
    // the bound buffer, such as 12 for the colour.
    const auto at = [&](size_t offset) {
        return reinterpret_cast<const void*>(reinterpret_cast<uintptr_t>(vertices) + offset);
    };
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, sizeof(Vertex), at(offsetof(Vertex, x)));
    // Normalized, so that a byte of 255 reaches the shader as 1.0.
    glVertexAttribPointer(1, 4, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(Vertex), at(offsetof(Vertex, r)));
    glVertexAttribPointer(2, 2, GL_FLOAT, GL_FALSE, sizeof(Vertex), at(offsetof(Vertex, u)));
}

void GLState::drawQuad(const Quad& quad) {
    if (!hasContext) return;
    pointAttributes(&quad.tl);
    glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

unsigned GLState::takeError() { return hasContext ? glGetError() : 0; }

bool GLState::hasExtension(const std::string& text) {
    if (!hasContext || text.empty()) return false;
    // Spaces around both texts make whole words match: a name that is merely the beginning of a
    // longer one is not found.
    const std::string all = std::string(" ") + reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS)) + " ";
    return all.find(" " + text + " ") != std::string::npos;
}

int GLState::maxTextureSize() { return largestTexture; }
// Forgets everything, so that the next binding and blend are sent to GL even if they equal the
// last ones.
void GLState::invalidate() { known = Known(); }

void GLState::contextChanged() {
    invalidate();
    // GL returns no version string while no context is current. The size limit then keeps its last
    // value, 4096 at first.
    hasContext = glGetString(GL_VERSION) != nullptr;
    if (hasContext) glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largestTexture);
}

// Programs.

const char* const GLProgram::standardVertex = R"(
attribute vec4 a_position;
attribute vec4 a_color;
attribute vec2 a_texCoord;
uniform mat4 u_matrix;
varying lowp vec4 v_color;
varying highp vec2 v_texCoord;
void main() {
    gl_Position = u_matrix * a_position;
    v_color = a_color;
    v_texCoord = a_texCoord;
}
)";

namespace {

constexpr char standardFragment[] = R"(
#ifdef GL_FRAGMENT_PRECISION_HIGH
precision highp float;
#else
precision mediump float;
#endif
varying lowp vec4 v_color;
varying vec2 v_texCoord;
uniform sampler2D u_texture0;
void main() { gl_FragColor = v_color * texture2D(u_texture0, v_texCoord); }
)";

// Does not look at the result: a shader that failed makes the link fail, and compile() logs both.
unsigned compileShader(unsigned type, const std::string& source) {
    const unsigned shader = glCreateShader(type);
    const char* text = source.c_str();
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    return shader;
}

}  // namespace

GLProgram* GLProgram::create(const char* vertex, const char* fragment) {
    return createAutoreleased<GLProgram>([&](GLProgram* program) {
        program->vertexSource = vertex;
        program->fragmentSource = fragment;
        // Without a context the sources are kept, and use() compiles them later.
        return !GLState::available() || program->compile();
    });
}

GLProgram::~GLProgram() {
    if (name && GLState::available()) glDeleteProgram(name);
}

bool GLProgram::compile() {
    const unsigned shaders[] = {compileShader(GL_VERTEX_SHADER, vertexSource),
                                compileShader(GL_FRAGMENT_SHADER, fragmentSource)};
    // The sources are gone after this, so a program compiles once. A failed link leaves the name
    // set, which also keeps use() from trying again.
    vertexSource.clear();
    fragmentSource.clear();
    name = glCreateProgram();
    for (const unsigned shader : shaders) glAttachShader(name, shader);
    // Locations take effect at the next link, so they are bound before it. They must match the
    // numbers in pointAttributes().
    glBindAttribLocation(name, 0, "a_position");
    glBindAttribLocation(name, 1, "a_color");
    glBindAttribLocation(name, 2, "a_texCoord");
    glLinkProgram(name);
    int linked = 0;
    glGetProgramiv(name, GL_LINK_STATUS, &linked);
    if (!linked) {
        char text[1024] = "";
        for (const unsigned shader : shaders) {
            glGetShaderInfoLog(shader, sizeof text, nullptr, text);
            if (*text) hooks().log(std::string("GL shader: ") + text);
        }
        glGetProgramInfoLog(name, sizeof text, nullptr, text);
        hooks().log(std::string("GL program: ") + text);
    }
    // The linked program no longer needs them. GL frees a shader when it is detached from its last
    // program, here when the program is deleted.
    for (const unsigned shader : shaders) glDeleteShader(shader);
    if (!linked) return false;

    // glUniform1i writes to the program in use. A sampler that the shader lacks has location -1,
    // which GL ignores.
    glUseProgram(name);
    matrixLocation = glGetUniformLocation(name, "u_matrix");
    glUniform1i(glGetUniformLocation(name, "u_texture0"), 0);
    glUniform1i(glGetUniformLocation(name, "u_texture1"), 1);
    return true;
}

void GLProgram::use() {
    if (!GLState::available()) return;
    if (!name) compile();
    glUseProgram(name);
}

void GLProgram::setUniformsForBuiltins(const Mat4& modelView) {
    if (!GLState::available()) return;
    const Mat4 matrix = Director::getInstance()->getProjection() * modelView;
    glUniformMatrix4fv(matrixLocation, 1, GL_FALSE, matrix.m);
}

GLProgramState* GLProgramState::create(GLProgram* program) {
    ENGINE_ASSERT(program, "no GL program to keep a state for");
    if (!program) return nullptr;
    return createAutoreleased<GLProgramState>([&](GLProgramState* state) {
        state->program = program;
        return true;
    });
}

GLProgramState* GLProgramState::forProgram(GLProgram* program) {
    // The program holds its shared state by a plain pointer, so somebody must retain the state for
    // it to last. Later callers get the same one, which lets their triangles join.
    if (program && program->shared) return program->shared;
    GLProgramState* state = create(program);
    if (state) program->shared = state;
    return state;
}

GLProgramState* GLProgramState::forName(const std::string& name) {
    GLProgram* program = GLProgramCache::getInstance()->getGLProgram(name);
    return program ? forProgram(program) : nullptr;
}

GLProgramState::~GLProgramState() {
    // States made by create() may exist beside the shared one, and their end must not clear its
    // pointer.
    if (program && program->shared == this) program->shared = nullptr;
}

void GLProgramState::setUniformVec2(const std::string& name, const Vec2& value) { vec2s[name] = value; }
void GLProgramState::setUniformVec4(const std::string& name, const Vec4& value) { vec4s[name] = value; }
void GLProgramState::setUniformTexture(const std::string& name, Texture* texture) { textures[name] = texture; }

void GLProgramState::apply(const Mat4& modelView) {
    if (!GLState::available()) return;
    program->use();
    program->setUniformsForBuiltins(modelView);
    const auto locationOf = [this](const std::string& uniform) {
        return glGetUniformLocation(program->getName(), uniform.c_str());
    };
    for (const auto& [uniform, value] : vec2s) glUniform2f(locationOf(uniform), value.x, value.y);
    for (const auto& [uniform, value] : vec4s) glUniform4f(locationOf(uniform), value.x, value.y, value.z, value.w);
    int unit = 2;  // after those of the sprites
    for (const auto& [uniform, texture] : textures) {
        // Units 2 to 7 leave room for six textures, taken in the order of their uniform names;
        // further ones are not bound.
        if (unit == units) break;
        GLState::bindTexture(unit, texture ? texture->getName() : 0);
        glUniform1i(locationOf(uniform), unit++);
    }
}

GLProgramCache::GLProgramCache() {
    GLProgram* standard = GLProgram::create(GLProgram::standardVertex, standardFragment);
    // Both names lead to one program and thus to one shared state. nameOf() finds "Sprite" for it,
    // the first in map order.
    for (const char* name : {"Sprite", "SpriteTransformed"}) addGLProgram(name, standard);
}

GLProgramCache* GLProgramCache::getInstance() {
    static auto* instance = new GLProgramCache;
    return instance;
}

GLProgram* GLProgramCache::getGLProgram(const std::string& name) {
    const auto found = programs.find(name);
    return found == programs.end() ? nullptr : found->second.get();
}

void GLProgramCache::addGLProgram(const std::string& name, GLProgram* program) {
    ENGINE_ASSERT(program, "no GL program to keep as " + name);
    if (program) programs[name] = program;
}

std::string GLProgramCache::nameOf(const GLProgram* program) const {
    for (const auto& [name, known] : programs) {
        if (known == program) return name;
    }
    return "";
}

// The renderer.

namespace {

constexpr size_t mostVertices = 65535, mostIndices = 262128;  // of one draw call

struct QuadIndices {
    QuadIndices() {
        uint16_t* next = all;
        // The last quad begins at 65532 and ends with corner 65535, the highest that 16 bits hold.
        for (int first = 0; first < Quad::most * 4; first += 4) {
            for (const int corner : {0, 1, 2, 3, 2, 1}) *next++ = static_cast<uint16_t>(first + corner);
        }
    }
    uint16_t all[Quad::most * 6];
} quadIndices;

}  // namespace

const uint16_t* const Quad::indices = quadIndices.all;

void moveVertices(const Vertex* from, size_t count, const Mat4& transform, Vertex* to) {
    const float* m = transform.m;
    for (size_t i = 0; i < count; ++i) {
        // Works on a copy, so that from and to may be the same array.
        const Vertex in = from[i];
        to[i] = in;
        to[i].x = m[0] * in.x + m[4] * in.y + m[8] * in.z + m[12];
        to[i].y = m[1] * in.x + m[5] * in.y + m[9] * in.z + m[13];
        to[i].z = m[2] * in.x + m[6] * in.y + m[10] * in.z + m[14];
    }
}

GroupCommand::GroupCommand()
    : RenderCommand(Type::group), queueId(Director::getInstance()->getRenderer()->createQueue()) {}
GroupCommand::~GroupCommand() { Director::getInstance()->getRenderer()->releaseQueue(queueId); }

// A deque keeps its elements in place when it grows at the end, so the pointers in groups and the
// references in draw() survive createQueue().
Renderer::Renderer() : queues(1), groups{&queues[0]}, standard(GLProgramState::forName("Sprite")) {}
Renderer::~Renderer() = default;

void Renderer::Queue::clear() {
    entries.clear();
    sorted = true;
}

int Renderer::createQueue() {
    if (freeQueues.empty()) {
        queues.emplace_back();
        return static_cast<int>(queues.size()) - 1;
    }
    const int id = freeQueues.back();
    freeQueues.pop_back();
    return id;
}

void Renderer::releaseQueue(int id) {
    endRun();
    queues[static_cast<size_t>(id)].clear();
    freeQueues.push_back(id);
}

void Renderer::pushGroup(int queueId) {
    // The open run belongs to the queue it was collected for, so it is stored before the target
    // changes. popGroup() does likewise.
    endRun();
    groups.push_back(&queues[static_cast<size_t>(queueId)]);
}

void Renderer::popGroup() {
    endRun();
    if (groups.size() > 1) groups.pop_back();
}

void Renderer::add(const Entry& entry) {
    Queue& queue = *groups.back();
    // Equal values count as sorted: 0, 0, 1 needs no sorting, while a following 0.5 does.
    queue.sorted &= queue.entries.empty() || entry.globalZ >= queue.entries.back().globalZ;
    queue.entries.push_back(entry);
}

void Renderer::addCommand(RenderCommand* command) {
    if (command->type == RenderCommand::Type::triangles) {
        addCommand(static_cast<TrianglesCommand*>(command));
    } else {
        endRun();
        // The empty run, with an index count of 0, tells draw() that this entry is no triangles.
        add({command, command->globalZ, {}});
    }
}

void Renderer::addCommand(TrianglesCommand* command) {
    // Gives each command an entry of its own, so that trace sees them all. draw() can still merge
    // these runs.
    if (trace) endRun();
    const Triangles& triangles = command->triangles;
    if (triangles.indices != Quad::indices) return addMesh(command);
    const auto* quad = reinterpret_cast<const Quad*>(triangles.verts);
    QuadWriter writer(this, *command->modelView);
    for (int i = 0; i < triangles.indexCount; i += 6) writer.add(command, *quad++, {});
}

void Renderer::addMesh(TrianglesCommand* command) {
    const Triangles& triangles = command->triangles;
    // The cast turns a negative count into a huge one, which the limits below reject.
    const size_t verts = static_cast<uint32_t>(triangles.vertCount),
                 count = static_cast<uint32_t>(triangles.indexCount);
    if (count == 0) return;
    const bool fits = verts <= mostVertices && count <= mostIndices;
    ENGINE_ASSERT(fits, "too many triangles for one command");
    if (!fits) return;
    makeRoom(command, false, verts);
    // Read after makeRoom(), which may move the array or begin a new index range.
    const size_t first = static_cast<size_t>(nextVertex - vertices.data()) - firstVertex;
    moveVertices(triangles.verts, verts, *command->modelView, nextVertex);
    const size_t before = indices.size();
    indices.resize(before + count);
    for (size_t i = 0; i < count; ++i) {
        indices[before + i] = static_cast<uint16_t>(triangles.indices[i] + first);
    }
    // A mesh of 5 vertices takes up 8. The 3 spare vertices that makeRoom() asks for cover this
    // rounding.
    nextVertex += (verts + 3) / 4 * 4;  // quads begin at multiples of 4
}

void Renderer::makeRoom(TrianglesCommand* command, bool quads, size_t verts) {
    const size_t used = static_cast<size_t>(nextVertex - vertices.data());
    const bool reached = used + verts <= firstVertex + mostVertices;
    if (!reached || !open.command || open.run.quads != quads || !joins(*command)) {
        endRun();
        // Indices restart at 0 here. On a mere change of state firstVertex stays, so that runs
        // further apart can still share a draw call.
        if (!reached) firstVertex = used;
        const Run run{command->texture, command->blend, command->state, firstVertex, quads, 0, 0};
        open = {command, command->globalZ, run};
        open.run.firstIndex = nextIndex(run);
    }
    if (used + verts + 3 > vertices.size()) {
        vertices.resize(std::max(vertices.size() * 2, used + verts + 3));
        // Resizing may move the array, so the pointer is set again from its offset.
        nextVertex = vertices.data() + used;
    }
    // The 3 less make one comparison enough: with 8 vertices of room the end is 5, so a quad fits
    // at 4 but not at 8. A full index range ends at 65532, after 16383 quads.
    if (quads) quadsEnd = vertices.data() + std::min(vertices.size(), firstVertex + mostVertices) - 3;
}

void Renderer::endRun() {
    if (!open.command) return;
    Run& run = open.run;
    run.indexCount = nextIndex(run) - run.firstIndex;
    // Filled in only now: joins() compares the command's own state, and a null one would never
    // match the standard state.
    if (!run.state) run.state = standard;
    add(open);
    open.command = nullptr;
    quadsEnd = nullptr;
}

size_t Renderer::nextIndex(const Run& run) const {
    if (!run.quads) return indices.size();
    // Quads need no stored indices, as their position gives them: 8 vertices past firstVertex make
    // index 12.
    return (static_cast<size_t>(nextVertex - vertices.data()) - firstVertex) / 4 * 6;
}

const uint16_t* Renderer::indicesOf(const Run& run) const {
    return (run.quads ? Quad::indices : indices.data()) + run.firstIndex;
}

void Renderer::clear() {
    reset();
    drawnBatches = 0;
    if (!GLState::available()) return;
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
}

void Renderer::reset() {
    for (Queue& queue : queues) queue.clear();
    // The array keeps its size, so later frames reuse the memory.
    nextVertex = vertices.data();
    firstVertex = 0;
    indices.clear();
    open.command = nullptr;
    quadsEnd = nullptr;
}

void Renderer::render() {
    endRun();
    if (queues[0].drawing) return;  // called by a command: what it added comes last
    draw(queues[0]);
    flush();
    reset();
}

void Renderer::draw(Queue& queue) {
    if (queue.drawing) return;
    queue.drawing = true;
    if (!queue.sorted) {
        // Stable, so that equal global z keeps the order of arrival. What callbacks add during the
        // loop is not sorted again.
        std::stable_sort(queue.entries.begin(), queue.entries.end(),
                         [](const Entry& a, const Entry& b) { return a.globalZ < b.globalZ; });
    }
    for (size_t i = 0; i < queue.entries.size(); ++i) {
        const Entry entry = queue.entries[i];  // a callback may add some
        if (trace) trace(*entry.command);
        if (entry.run.indexCount > 0) {
            draw(entry.run);
        } else if (entry.command->type == RenderCommand::Type::group) {
            draw(queues[static_cast<size_t>(static_cast<GroupCommand*>(entry.command)->getRenderQueueID())]);
        } else {
            // The batch must be on the screen before foreign code draws, even if the function is
            // empty.
            flush();
            const auto& function = static_cast<CallbackCommand*>(entry.command)->func;
            if (function) function();
            // Stores the triangles the callback added, so that this loop can still reach them if
            // they went to this queue.
            endRun();
        }
    }
    // A second entry for the same group finds the queue empty, unless something was added since.
    queue.clear();
    queue.drawing = false;
}

void Renderer::draw(const Run& run) {
    if (batch.indexCount == 0 || !batch.sameState(run)) {
        flush();
        batch = run;
        return;
    }
    // Runs that follow each other in the same index source need no copy: indices 0 to 5 and then 6
    // to 11 become one range of 12.
    if (joined.empty() && run.quads == batch.quads && run.firstIndex == batch.firstIndex + batch.indexCount) {
        batch.indexCount += run.indexCount;
        return;
    }
    const auto append = [this](const Run& from) {
        const uint16_t* first = indicesOf(from);
        joined.insert(joined.end(), first, first + from.indexCount);
    };
    // The first gap copies the batch so far, and from then on each run is appended. Quads and
    // meshes may mix here, since their indices count from the same firstVertex.
    if (joined.empty()) append(batch);
    append(run);
    batch.indexCount = joined.size();
}

void Renderer::flush() {
    if (batch.indexCount == 0) return;
    ++drawnBatches;
    if (GLState::available()) {
        if (!batch.texture && !white) {
            const uint8_t pixel[] = {255, 255, 255, 255};
            white = RefPtr<Texture>::adopt(new Texture);
            white->initWithPixels(pixel, 1, 1, true);
        }
        // The vertices were moved when they were added, so the model-view matrix is the identity.
        // This comes before the binding of unit 0, as the state may bind units of its own.
        batch.state->apply(Mat4());
        GLState::blend(batch.blend);
        GLState::bindTexture(0, batch.texture ? batch.texture : white->getName());
        GLState::pointAttributes(&vertices[batch.firstVertex]);
        glDrawElements(GL_TRIANGLES, static_cast<int>(batch.indexCount), GL_UNSIGNED_SHORT,
                       joined.empty() ? indicesOf(batch) : joined.data());
    }
    batch.indexCount = 0;
    joined.clear();
}

bool Renderer::checkVisibility(const Mat4& modelView, const Size& size) const {
    // Compares with the window's size from the origin; the projection plays no part.
    return modelView.apply(Rect(Vec2(), size)).intersectsRect(Rect(Vec2(), Director::getInstance()->getWinSize()));
}

}  // namespace engine
