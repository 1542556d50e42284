#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/Base.h"
#include "engine/Geometry.h"

namespace engine {

class GLProgramState;
class Texture;

// Attributes 0 a_position, 1 a_color, 2 a_texCoord.
struct Vertex {
    float x = 0, y = 0, z = 0;
    uint8_t r = 255, g = 255, b = 255, a = 255;
    float u = 0, v = 0;
};
static_assert(sizeof(Vertex) == 24, "vertex buffers and shaders rely on this layout");

// Copies vertices to where the matrix puts them.
void moveVertices(const Vertex* from, size_t count, const Mat4& transform, Vertex* to);

// A rectangle, in the order of a triangle strip.
struct Quad {
    Vertex tl, bl, tr, br;

    static constexpr int most = 16384;     // in a row, that 16-bit indices reach
    static const uint16_t* const indices;  // of so many, as triangles: 0 1 2, 3 2 1, then 4 5 6, 7 6 5 and so on
};

struct Triangles {
    const Vertex* verts = nullptr;
    const uint16_t* indices = nullptr;  // Quad::indices: verts are quads
    int vertCount = 0, indexCount = 0;
};

// A picture cut along its outline, in points of the untrimmed image, y up.
struct PolygonInfo {
    Rect rect;
    std::vector<Vertex> verts;
    std::vector<uint16_t> indices;
};

// GL factors.
struct BlendFunc {
    uint32_t src = 1, dst = 0x303;

    static constexpr BlendFunc premultiplied() { return {1, 0x303}; }
    static constexpr BlendFunc plain() { return {0x302, 0x303}; }
    bool operator==(const BlendFunc& b) const { return src == b.src && dst == b.dst; }
    bool operator!=(const BlendFunc& b) const { return !(*this == b); }
};

// The GL state that the engine changes, so that equal states cost nothing. Without a context everything is a no-op.
struct GLState {
    static bool available();                           // a GL context is there: ask before calling GL yourself
    static void bindTexture(int unit, unsigned name);  // 0: none
    static void deleteTexture(unsigned name);
    static void blend(const BlendFunc& func);
    static void enableAttributes();                       // position, colour, texture coordinates
    static void pointAttributes(const Vertex* vertices);  // enables them too; null: the start of the bound buffer
    static void drawQuad(const Quad& quad);               // at once, with what is bound and in use
    static unsigned takeError();                          // the oldest that GL has met; 0: none
    static bool hasExtension(const std::string& text);
    static int maxTextureSize();
    static void invalidate();      // after others changed GL
    static void contextChanged();  // the host made a context and it is current, or took it away
};

// A compiled shader pair with the attributes of Vertex. Built-in uniforms: u_matrix (projection x model-view),
// u_texture0, u_texture1.
class GLProgram : public RefCounted {
public:
    // Null when it does not compile. Without a context that turns out at the first use.
    static GLProgram* create(const char* vertex, const char* fragment);
    ~GLProgram() override;

    static const char* const standardVertex;  // hands v_color and v_texCoord on to a fragment shader

    void use();
    void setUniformsForBuiltins(const Mat4& modelView);  // use it first
    unsigned getName() const { return name; }            // 0 before it is compiled

private:
    friend class GLProgramState;

    bool compile();

    std::string vertexSource, fragmentSource;  // until it is compiled
    unsigned name = 0;
    int matrixLocation = -1;
    GLProgramState* shared = nullptr;  // not retained: it retains this program
};

// A program with values for its own uniforms. Nodes that share a state can be drawn together.
class GLProgramState : public RefCounted {
public:
    static GLProgramState* create(GLProgram* program);        // one of its own
    static GLProgramState* forProgram(GLProgram* program);    // the one shared by all that set no uniforms
    static GLProgramState* forName(const std::string& name);  // the shared one of a program of the cache; or null
    ~GLProgramState() override;

    GLProgram* getGLProgram() const { return program; }
    void setUniformVec2(const std::string& name, const Vec2& value);
    void setUniformVec4(const std::string& name, const Vec4& value);
    void setUniformTexture(const std::string& name, Texture* texture);
    void apply(const Mat4& modelView);  // uses the program with all its uniforms

private:
    RefPtr<GLProgram> program;
    std::map<std::string, Vec2> vec2s;
    std::map<std::string, Vec4> vec4s;
    std::map<std::string, RefPtr<Texture>> textures;
};

// Programs by name. "Sprite" and "SpriteTransformed" name the engine's standard program; the game adds its own.
class GLProgramCache {
public:
    static GLProgramCache* getInstance();
    GLProgram* getGLProgram(const std::string& name);  // null when unknown
    void addGLProgram(const std::string& name, GLProgram* program);
    std::string nameOf(const GLProgram* program) const;  // "" when unknown

private:
    GLProgramCache();
    std::map<std::string, RefPtr<GLProgram>> programs;
};

// Something to draw after the whole tree was visited. Commands belong to their nodes, which add them anew each frame;
// a node must not die between its visit and the end of Renderer::render.
class RenderCommand {
public:
    enum class Type : uint8_t { triangles, callback, group };

    float globalZ = 0;
    const Type type;

protected:
    explicit RenderCommand(Type type) : type(type) {}
    ~RenderCommand() = default;
    RenderCommand(const RenderCommand&) = delete;
    RenderCommand& operator=(const RenderCommand&) = delete;
};

// Vertices that the renderer moves by the matrix and joins with their neighbours of equal texture, state and blend.
// Texture 0 stands for plain white, so that the vertex colours show. A null state is the standard program.
//
// All of it is read when the command is added; only the state must live until the frame is drawn.
class TrianglesCommand : public RenderCommand {
public:
    TrianglesCommand() : RenderCommand(Type::triangles) {}

    void init(float globalZ, unsigned texture, GLProgramState* state, const BlendFunc& blend,
              const Triangles& triangles, const Mat4& modelView, uint32_t flags) {
        this->globalZ = globalZ;
        this->texture = texture;
        this->flags = flags;
        this->state = state;
        this->blend = blend;
        this->triangles = triangles;
        this->modelView = &modelView;
    }
    void init(float, unsigned, GLProgramState*, const BlendFunc&, const Triangles&, const Mat4&&, uint32_t) = delete;

    unsigned texture = 0;
    uint32_t flags = 0;
    GLProgramState* state = nullptr;  // the node's
    BlendFunc blend;
    Triangles triangles;
    const Mat4* modelView = nullptr;
};
static_assert(sizeof(void*) != 8 || sizeof(TrianglesCommand) == 64, "one cache line");

// A quad that is ready to be drawn wherever its node moves.
struct alignas(64) Stamp {
    Quad quad;                 // in the space of the node's parent, relative to the node's position
    TrianglesCommand command;  // how it is drawn
};

// Calls a function in its turn, with everything before it already drawn and no buffer bound; also without GL.
class CallbackCommand : public RenderCommand {
public:
    CallbackCommand() : RenderCommand(Type::callback) {}
    void init(float globalZ) { this->globalZ = globalZ; }

    std::function<void()> func;
};

// Draws a queue of its own where it stands.
class GroupCommand : public RenderCommand {
public:
    GroupCommand();
    ~GroupCommand();  // gives the queue back
    void init(float globalZ) { this->globalZ = globalZ; }
    int getRenderQueueID() const { return queueId; }  // above 0

private:
    int queueId = 0;
};

// Collects the commands of a frame in queues and draws queue 0 by (global z, arrival). The director owns it.
//
// Triangles are moved to their place as soon as they are added, while the processor still has their node at hand.
class Renderer {
public:
    Renderer();
    ~Renderer();

    void addCommand(TrianglesCommand* command);
    void addCommand(RenderCommand* command);
    void pushGroup(int queueId);  // commands go there until popGroup
    void popGroup();

    void render();  // draws queue 0 and what its groups reach, and empties every queue
    void flush();   // draws the triangles met so far
    void clear();   // empties every queue and clears the screen

    bool checkVisibility(const Mat4& modelView, const Size& size) const;  // whether any of it may be on the screen
    unsigned getDrawnBatches() const { return drawnBatches; }             // draw calls of this frame
    void addDrawnBatches(unsigned count) { drawnBatches += count; }

    std::function<void(const RenderCommand&)> trace;  // sees each command as it is met; set it before the visit

private:
    friend class GroupCommand;
    friend class QuadWriter;

    // Triangles that one draw call may take.
    struct Run {
        unsigned texture = 0;
        BlendFunc blend;
        GLProgramState* state = nullptr;
        size_t firstVertex = 0;  // that index 0 means
        bool quads = false;      // with Quad::indices; else with those of the renderer
        size_t firstIndex = 0, indexCount = 0;

        bool sameState(const Run& other) const {
            return texture == other.texture && state == other.state && blend == other.blend &&
                   firstVertex == other.firstVertex;
        }
    };
    struct Entry {
        RenderCommand* command = nullptr;  // of a run the first one
        float globalZ = 0;
        Run run;
    };
    struct Queue {
        std::vector<Entry> entries;
        bool sorted = true;    // in order of global z as they arrived
        bool drawing = false;  // a group inside itself ends there
        void clear();
    };

    void addMesh(TrianglesCommand* command);
    bool joins(const TrianglesCommand& command) const {  // whether the open run may take its triangles
        return open.run.texture == command.texture && open.run.state == command.state &&
               open.run.blend == command.blend && open.globalZ == command.globalZ;
    }
    void makeRoom(TrianglesCommand* command, bool quads, size_t verts);  // in the open run, or in a new one
    void endRun();
    size_t nextIndex(const Run& run) const;
    const uint16_t* indicesOf(const Run& run) const;
    int createQueue();
    void releaseQueue(int id);
    void add(const Entry& entry);
    void draw(Queue& queue);
    void draw(const Run& run);
    void reset();

    std::deque<Queue> queues;  // by queue id
    std::vector<int> freeQueues;
    std::vector<Queue*> groups;  // the stack of queues; the last one receives commands
    unsigned drawnBatches = 0;

    // The triangles of this frame, in order of arrival. Their vertices are moved already.
    std::vector<Vertex> vertices;   // and room for more
    std::vector<uint16_t> indices;  // of all but quads
    Vertex* nextVertex = nullptr;
    size_t firstVertex = 0;  // that index 0 means: they have 16 bits

    Entry open;                  // the run that comes in now; without a command: none
    Vertex* quadsEnd = nullptr;  // where it has no room for another quad; null unless it is one of quads

    Run batch;                     // the next draw call
    std::vector<uint16_t> joined;  // its indices, if they come from several places

    RefPtr<Texture> white;
    RefPtr<GLProgramState> standard;
};

}  // namespace engine
