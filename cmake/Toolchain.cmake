# Compiler, linker and cache: the same for every target.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_AUTOMOC ON)

# One layout for the build tree and an installed system: bin, lib and share/dunmarrow side by side.
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/lib)
set(DUNMARROW_DATA_DIR ${PROJECT_BINARY_DIR}/share/dunmarrow)

add_compile_options(-fPIC -Wall -Wextra -Wpedantic -Wnon-virtual-dtor -Werror)
add_compile_definitions(QT_NO_CAST_FROM_ASCII QT_NO_CAST_TO_ASCII QT_NO_FOREACH)

set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1 -DNDEBUG")
set(CMAKE_CXX_FLAGS_TEST "-O1 -g1 -fno-omit-frame-pointer -fsanitize=${DUNMARROW_SANITIZE} -fno-sanitize-recover=all")
if(DUNMARROW_SANITIZE STREQUAL "thread")
    string(APPEND CMAKE_CXX_FLAGS_TEST " -Wno-maybe-uninitialized") # with it the compiler sees values that nobody reads
endif()
if(DUNMARROW_TESTS)
    # Tests reach the inside of a library too.
    set(CMAKE_CXX_VISIBILITY_PRESET default)
else()
    set(CMAKE_CXX_VISIBILITY_PRESET hidden)
    set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
endif()

find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()

find_program(CCACHE ccache)
if(CCACHE)
    # Precompiled headers need the sloppiness; the base folder lets other checkouts share the cache.
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
    if(NOT CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
        add_compile_options(-fpch-preprocess)
    endif()
endif()
