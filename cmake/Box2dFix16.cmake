# Box2D with Fix16 as its scalar, so that every device computes the same battle.
#
# The packaged library is compiled for float, so the sources that Debian ships in juce-modules-source-data are copied
# into the build folder, changed in the few places below, and compiled there.

find_path(BOX2D_SOURCES Box2D.h PATHS /usr/share/juce/modules/juce_box2d/box2d NO_DEFAULT_PATH NO_CMAKE_FIND_ROOT_PATH
    REQUIRED)
set(BOX2D_COPY ${CMAKE_BINARY_DIR}/box2d_fix16)

# box2d_edit(FILE OLD NEW): every place of it; the build stops if the sources no longer have it.
function(box2d_edit name old new)
    if(file STREQUAL "${name}")
        string(FIND "${text}" "${old}" place)
        if(place EQUAL -1)
            message(FATAL_ERROR "${BOX2D_SOURCES}/${name} has no \"${old}\"")
        endif()
        string(REPLACE "${old}" "${new}" text "${text}")
        set(text "${text}" PARENT_SCOPE)
    endif()
endfunction()

file(GLOB_RECURSE box2d_files RELATIVE ${BOX2D_SOURCES} ${BOX2D_SOURCES}/*.h ${BOX2D_SOURCES}/*.cpp)
list(FILTER box2d_files EXCLUDE REGEX "^Rope/")
foreach(file ${box2d_files})
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${BOX2D_SOURCES}/${file})
    file(READ ${BOX2D_SOURCES}/${file} text)
    string(REPLACE "juce::ignoreUnused" "(void)" text "${text}")
    string(REPLACE "juce::" "" text "${text}")
    string(REPLACE "FLT_MAX" "b2_maxFloat" text "${text}")
    string(REPLACE "std::sqrt" "sqrt" text "${text}")
    string(REPLACE "std::atan2" "atan2" text "${text}")

    box2d_edit(Common/b2Settings.h "typedef float float32;" "#include \"Battle/Model/Physics/Box2d/Box2dScalar.h\"")
    box2d_edit(Common/b2Settings.h "jassert(A)"
        "((void)((A) || (b2AssertFailed(#A, __FILE__, __func__, __LINE__), false)))")
    box2d_edit(Common/b2Settings.h "define	b2_maxFloat		b2_maxFloat" "define b2_maxFloat Fix16::fromRaw(INT32_MAX)")
    box2d_edit(Common/b2Settings.h "FLT_EPSILON" "Fix16::fromRaw(1)") # the float's own would round to zero
    box2d_edit(Common/b2Settings.h "b2_maxPolygonVertices	8" "b2_maxPolygonVertices	16")

    # There are no infinities to look for, and no bits of a float to take a root from.
    box2d_edit(Common/b2Math.h "float32 infinity = std::numeric_limits<float32>::infinity();" "")
    box2d_edit(Common/b2Math.h "return -infinity < x && x < infinity;" "return true;")
    string(REGEX REPLACE "inline float32 b2InvSqrt.*#define	b2Sqrt" "#define	b2Sqrt" text "${text}")

    # The battle's debug drawing clears its canvas and can be switched off.
    box2d_edit(Common/b2Draw.h "virtual void DrawTransform(const b2Transform& xf) = 0;"
        "virtual void DrawTransform(const b2Transform& xf) = 0;

	/// Forget what was drawn before.
	virtual void Clear() = 0;

	/// While off, whoever draws the world leaves it out.
	bool drawingEnabled = true;")

    # Everything in the arena rests, so there are no contacts to look for.
    box2d_edit(Collision/b2BroadPhase.cpp "++m_moveCount;" "")

    # A sum doubles a Fix16 more quickly than a product, to the same result.
    box2d_edit(Collision/b2Collision.h "return 2.0f * (wx + wy);" "return wx + wy + wx + wy;")

    # Its profile would read a clock on every step.
    box2d_edit(Common/b2Timer.h "Time juceStartTime;" "")
    box2d_edit(Common/b2Timer.cpp "juceStartTime = Time::getCurrentTime();" "")
    box2d_edit(Common/b2Timer.cpp "static_cast<float32> ((Time::getCurrentTime() - juceStartTime).inMilliseconds())" "0")

    file(WRITE ${BOX2D_COPY}.tmp "${text}")
    get_filename_component(folder ${BOX2D_COPY}/${file} DIRECTORY)
    file(MAKE_DIRECTORY ${folder})
    file(COPY_FILE ${BOX2D_COPY}.tmp ${BOX2D_COPY}/${file} ONLY_IF_DIFFERENT)
endforeach()

list(FILTER box2d_files INCLUDE REGEX "cpp$")
list(TRANSFORM box2d_files PREPEND ${BOX2D_COPY}/)
add_library(box2d_fix16 STATIC ${box2d_files} ${GRAVETIDE_ROOT}/Battle/Model/Physics/Box2d/Box2dScalar.cpp)
target_compile_options(box2d_fix16 PRIVATE -w)
target_include_directories(box2d_fix16 SYSTEM PUBLIC ${BOX2D_COPY})
target_link_libraries(box2d_fix16 PUBLIC battle_math PRIVATE qk)
