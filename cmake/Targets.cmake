# dunmarrow_library(NAME [STATIC] [FOLDERS folder...] [LINK target...] [PRIVATE_LINK target...])
#   A shared library of every source in this folder, or in the given ones below it.
# dunmarrow_tests([LINK target...])
#   Every tst_*.cpp of this folder as a test program of its own.
# dunmarrow_fuzz(NAME [LINK target...])
#   fuzz_NAME.cpp, whose seeds (seeds/NAME/*) run as an ordinary test, whole, cut and altered. In the preset
#   fuzz it is a fuzzer, which its test runs for a minute; what breaks it is kept in the build folder's
#   corpus/NAME. The target fuzzers builds them all.
# dunmarrow_symbols(TARGET FOLDER description... [DEPENDS picture...])
#   A symbol library of the map, made in a folder from readable descriptions (see mapengine/render/tools/symbolc.cpp).

# Headers that nearly every source reads are compiled once: one set for libraries without a window, one for those with.
function(dunmarrow_precompile target)
    get_target_property(links ${target} LINK_LIBRARIES)
    if("Qt6::Widgets" IN_LIST links)
        target_precompile_headers(${target} REUSE_FROM precompiled_widgets)
    elseif("Qt6::Core" IN_LIST links OR "base" IN_LIST links)
        target_precompile_headers(${target} REUSE_FROM precompiled_core)
    endif()
endfunction()

function(dunmarrow_library target)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "STATIC" "" "FOLDERS;LINK;PRIVATE_LINK")
    if(NOT ARG_FOLDERS)
        set(ARG_FOLDERS .)
    endif()
    set(patterns)
    foreach(folder ${ARG_FOLDERS})
        list(APPEND patterns ${folder}/*.cpp ${folder}/*.h)
    endforeach()
    file(GLOB sources CONFIGURE_DEPENDS ${patterns})
    set(kind SHARED)
    if(ARG_STATIC)
        set(kind STATIC)
    endif()
    add_library(${target} ${kind} ${sources})
    target_include_directories(${target} PUBLIC ${PROJECT_SOURCE_DIR})
    target_link_libraries(${target} PUBLIC ${ARG_LINK} PRIVATE ${ARG_PRIVATE_LINK})
    dunmarrow_precompile(${target})
endfunction()

function(dunmarrow_add_test name target)
    add_test(NAME ${name} COMMAND ${target} ${ARGN} WORKING_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR})
    # The search for leaks now and then crashes over threads that are just ending, unless it leaves their storage out.
    set_tests_properties(${name} PROPERTIES TIMEOUT 600 ENVIRONMENT
        "QT_QPA_PLATFORM=offscreen;QTEST_FUNCTION_TIMEOUT=600000;ASAN_OPTIONS=intercept_tls_get_addr=0;LSAN_OPTIONS=suppressions=${PROJECT_SOURCE_DIR}/tests/leaks.txt:print_suppressions=0;UBSAN_OPTIONS=print_stacktrace=1;TSAN_OPTIONS=ignore_noninstrumented_modules=1:suppressions=${PROJECT_SOURCE_DIR}/tests/races.txt")
    if(DUNMARROW_SANITIZE STREQUAL "thread")
        set_property(TEST ${name} APPEND PROPERTY ENVIRONMENT LD_LIBRARY_PATH=${PROJECT_SOURCE_DIR}/build/thread-qt/core/lib)
    endif()
endfunction()

function(dunmarrow_tests)
    cmake_parse_arguments(PARSE_ARGV 0 ARG "" "" "LINK")
    file(GLOB sources CONFIGURE_DEPENDS tst_*.cpp)
    foreach(source ${sources})
        get_filename_component(target ${source} NAME_WE)
        string(REPLACE tst_ "" name ${target})
        add_executable(${target} ${source})
        target_link_libraries(${target} PRIVATE ${ARG_LINK} testing)
        dunmarrow_precompile(${target})
        dunmarrow_add_test(${name} ${target})
    endforeach()
endfunction()

add_custom_target(fuzzers)

function(dunmarrow_fuzz name)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "" "" "LINK")
    add_executable(fuzz_${name} fuzz_${name}.cpp)
    add_dependencies(fuzzers fuzz_${name})
    target_link_libraries(fuzz_${name} PRIVATE ${ARG_LINK})
    if(DUNMARROW_FUZZ)
        set(found ${PROJECT_BINARY_DIR}/corpus/${name})
        file(MAKE_DIRECTORY ${found})
        target_link_options(fuzz_${name} PRIVATE -fsanitize=fuzzer)
        dunmarrow_add_test(fuzz_${name} fuzz_${name} -max_total_time=60 -timeout=10 -artifact_prefix=${found}/
            ${found} seeds/${name})
    else()
        target_sources(fuzz_${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests/testing/replay_seeds.cpp)
        dunmarrow_add_test(fuzz_${name} fuzz_${name})
        if(DUNMARROW_SANITIZE STREQUAL "thread") # thousands of inputs, one after another
            set_tests_properties(fuzz_${name} PROPERTIES DISABLED ON)
        endif()
    endif()
endfunction()

function(dunmarrow_symbols target folder)
    cmake_parse_arguments(PARSE_ARGV 2 ARG "" "" "DEPENDS")
    set(commands)
    foreach(description ${ARG_UNPARSED_ARGUMENTS})
        get_filename_component(source ${description} ABSOLUTE)
        list(APPEND commands COMMAND symbolc ${source} ${folder})
    endforeach()
    add_custom_command(OUTPUT ${target}.stamp
        COMMAND ${CMAKE_COMMAND} -E rm -rf ${folder}
        ${commands}
        COMMAND ${CMAKE_COMMAND} -E touch ${target}.stamp
        DEPENDS symbolc ${ARG_UNPARSED_ARGUMENTS} ${ARG_DEPENDS})
    add_custom_target(${target} ALL DEPENDS ${target}.stamp)
endfunction()
