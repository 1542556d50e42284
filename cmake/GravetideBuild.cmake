# How everything in this project is compiled, and the few functions that declare its targets.

set(CMAKE_CXX_STANDARD 17)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

find_program(CCACHE ccache)
if(CCACHE)
    # One cache serves all checkouts, wherever they lie.
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${CCACHE})
    set(CMAKE_C_COMPILER_LAUNCHER ${CMAKE_CXX_COMPILER_LAUNCHER})
endif()

# Two devices must compute the same battle: no fused multiply-add, no fast-math, anywhere.
add_compile_options(-ffp-contract=off)
# An object's memory is not dead before its constructor: reference-counted creation relies on it.
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    add_compile_options(-flifetime-dse=1 -Wno-psabi)
endif()
# Reports name a source file by its path in the project.
file(RELATIVE_PATH up ${CMAKE_BINARY_DIR} ${CMAKE_SOURCE_DIR}) # ccache may pass sources by relative paths
add_compile_options("-fmacro-prefix-map=${CMAKE_SOURCE_DIR}/=" "-fmacro-prefix-map=${up}=")
add_compile_definitions(_FILE_OFFSET_BITS=64) # or 32-bit code can't list a folder of a large file system
# Or asio takes memory in one way and gives it back in another, depending on what a file includes before it.
add_compile_definitions(ASIO_DISABLE_STD_ALIGNED_ALLOC)
add_link_options(-rdynamic) # stack traces show function names

# Everything ends up in the shared library that Java loads; a sanitizer's build has none, as Java could not load it.
# Nobody replaces a function of ours at run time, so calls stay as direct as in a program.
if(NOT GRAVETIDE_SANITIZE)
    add_compile_options(-fPIC -fno-semantic-interposition)
endif()

if(GRAVETIDE_SANITIZE)
    add_compile_options(-fsanitize=${GRAVETIDE_SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer)
    string(REPLACE ",fuzzer-no-link" "" link_sanitizers "${GRAVETIDE_SANITIZE}")
    add_link_options(-fsanitize=${link_sanitizers})
    if(CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
        add_compile_options(-fsanitize-ignorelist=${CMAKE_SOURCE_DIR}/cmake/sanitizer-ignore.txt)
    endif()
endif()
if(GRAVETIDE_SANITIZE STREQUAL "thread" AND CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-Wno-tsan>) # asio has fences, which this sanitizer does not follow
endif()

set(GRAVETIDE_WARNINGS -Wall -Wextra -Wnon-virtual-dtor -Woverloaded-virtual)
# Errors only with the compilers that CI has: newer ones find fault with sound code, and nobody's game may fail for it.
if("${CMAKE_CXX_COMPILER_ID} ${CMAKE_CXX_COMPILER_VERSION}" MATCHES "^(GNU 12|Clang 14)\\.")
    list(APPEND GRAVETIDE_WARNINGS -Werror)
endif()

# gravetide_library(NAME [FOLDERS folder...] [TREES folder...] [FILES file...] [EXCEPT file...]
#     [LINK library...] [USE library...])
# A static library.
#   FOLDERS  where its .cpp files are; this folder, if neither TREES nor FILES are given
#   TREES    the same, with all subfolders
#   FILES    single ones
#   EXCEPT   files of those folders that are not part of it
#   LINK     libraries that it needs, and whose headers it also gives to whoever links it
#   USE      libraries that it needs, but whose headers only its own files include
# Its headers are included by their paths below GRAVETIDE_ROOT.
function(gravetide_library name)
    cmake_parse_arguments(ARG "" "" "FOLDERS;TREES;FILES;EXCEPT;LINK;USE" ${ARGN})
    if(NOT ARG_FOLDERS AND NOT ARG_TREES AND NOT ARG_FILES)
        set(ARG_FOLDERS .)
    endif()
    set(sources ${ARG_FILES})
    foreach(folder ${ARG_FOLDERS})
        file(GLOB found CONFIGURE_DEPENDS ${folder}/*.cpp)
        list(APPEND sources ${found})
    endforeach()
    foreach(tree ${ARG_TREES})
        file(GLOB_RECURSE found CONFIGURE_DEPENDS ${tree}/*.cpp)
        list(APPEND sources ${found})
    endforeach()
    foreach(file ${ARG_EXCEPT})
        list(REMOVE_ITEM sources ${CMAKE_CURRENT_SOURCE_DIR}/${file})
    endforeach()
    add_library(${name} STATIC ${sources})
    target_compile_options(${name} PRIVATE ${GRAVETIDE_WARNINGS})
    target_include_directories(${name} PUBLIC ${GRAVETIDE_ROOT})
    target_link_libraries(${name} PUBLIC ${ARG_LINK} PRIVATE ${ARG_USE})
endfunction()

# gravetide_program(NAME [FILES file...] [LINK library...])
function(gravetide_program name)
    cmake_parse_arguments(ARG "" "" "FILES;LINK" ${ARGN})
    add_executable(${name} ${ARG_FILES})
    target_compile_options(${name} PRIVATE ${GRAVETIDE_WARNINGS})
    target_link_libraries(${name} PRIVATE ${ARG_LINK})
endfunction()

# gravetide_test(NAME [FILES file...] [LINK library...] [STARTS program...] [THREADS])
# The tests of one folder as one program; each test runs in a process of its own, so process-wide state starts
# fresh. THREADS marks tests that also run under the thread sanitizer. A program that the tests start is built
# first, and its path is the macro of its name in capitals; the emulator starts none, so such tests are left out there.
function(gravetide_test name)
    cmake_parse_arguments(ARG "THREADS" "" "FILES;LINK;STARTS" ${ARGN})
    if(NOT ARG_FILES)
        file(GLOB ARG_FILES CONFIGURE_DEPENDS *.cpp)
        list(FILTER ARG_FILES EXCLUDE REGEX "Benchmark\\.cpp$")
    endif()
    gravetide_program(${name} FILES ${ARG_FILES} LINK shared_process ${ARG_LINK})
    foreach(program ${ARG_STARTS})
        string(TOUPPER ${program} macro)
        target_compile_definitions(${name} PRIVATE ${macro}="$<TARGET_FILE:${program}>")
        add_dependencies(${name} ${program})
    endforeach()
    if(GRAVETIDE_FUZZ OR (GRAVETIDE_SANITIZE STREQUAL "thread" AND NOT ARG_THREADS)
            OR (CMAKE_CROSSCOMPILING AND ARG_STARTS))
        set_target_properties(${name} PROPERTIES EXCLUDE_FROM_ALL ON)
        return()
    endif()
    if(CMAKE_CROSSCOMPILING)
        set(filter TEST_FILTER "-*DeathTest.*") # they start their own program once more
    endif()
    gtest_discover_tests(${name} TEST_PREFIX "${name}." ${filter} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
        DISCOVERY_TIMEOUT 60 DISCOVERY_MODE PRE_TEST NO_PRETTY_VALUES PROPERTIES TIMEOUT 600)
endfunction()

# gravetide_benchmark(NAME FILES file... [LINK library...]): run by ./run bench
add_custom_target(benchmarks)
function(gravetide_benchmark name)
    if(GRAVETIDE_SANITIZE OR NOT TARGET benchmark::benchmark)
        return()
    endif()
    gravetide_program(${name} ${ARGN})
    target_link_libraries(${name} PRIVATE benchmark::benchmark)
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bench EXCLUDE_FROM_ALL ON)
    add_dependencies(benchmarks ${name})
endfunction()

# gravetide_fuzzer(NAME RUNS n [LENGTH bytes] FILES file... [LINK library...])
# A coverage-guided fuzzer, run as a test. Its inputs grow slowly; one that has few runs names a LENGTH to have at once.
function(gravetide_fuzzer name)
    if(NOT GRAVETIDE_FUZZ)
        return()
    endif()
    cmake_parse_arguments(ARG "" "RUNS;LENGTH" "" ${ARGN})
    set(length -max_len=4096)
    if(ARG_LENGTH)
        set(length -max_len=${ARG_LENGTH} -len_control=0)
    endif()
    gravetide_program(${name} ${ARG_UNPARSED_ARGUMENTS})
    target_link_options(${name} PRIVATE -fsanitize=fuzzer)
    # Leaks are looked for once, at the end, not after each run that has left something in a singleton.
    add_test(NAME ${name}
        COMMAND ${name} -runs=${ARG_RUNS} -seed=1 ${length} -timeout=100 -rss_limit_mb=1024 -detect_leaks=0
        WORKING_DIRECTORY ${CMAKE_BINARY_DIR})
endfunction()
