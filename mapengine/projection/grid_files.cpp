// A definition may name files with grids, in every kind of map data, and PROJ opens whatever has that name: a
// device or a pipe would never end. All its contexts, those of GDAL and SpatiaLite too, are made with the
// function below, which is found first, as this library comes before PROJ. They open files alone.

#include <cstdio>

#include <dlfcn.h>
#include <sys/stat.h>

#include <proj.h>

#include "mapengine/projection/export.h"

static std::FILE* fileOf(PROJ_FILE_HANDLE* handle)
{
    return reinterpret_cast<std::FILE*>(handle);
}

static int isFile(PJ_CONTEXT*, const char* name, void*)
{
    struct stat found = {};
    return stat(name, &found) == 0 && S_ISREG(found.st_mode);
}

extern "C" RAVELUN_EXPORT PJ_CONTEXT* proj_context_create()
{
    static const auto create =
        reinterpret_cast<decltype(&proj_context_create)>(dlsym(RTLD_NEXT, "proj_context_create"));
    const auto nothing = [](auto...) { return 0; };
    const PROJ_FILE_API onlyFiles = {
        1,
        [](PJ_CONTEXT* context, const char* name, PROJ_OPEN_ACCESS access, void*) {
            const bool isRead = access == PROJ_OPEN_ACCESS_READ_ONLY && isFile(context, name, nullptr);
            return reinterpret_cast<PROJ_FILE_HANDLE*>(isRead ? std::fopen(name, "rb") : nullptr);
        },
        [](PJ_CONTEXT*, PROJ_FILE_HANDLE* file, void* bytes, size_t size, void*) {
            return std::fread(bytes, 1, size, fileOf(file));
        },
        [](auto...) { return size_t(0); },
        [](PJ_CONTEXT*, PROJ_FILE_HANDLE* file, long long offset, int from, void*) {
            return int(std::fseek(fileOf(file), long(offset), from) == 0);
        },
        [](PJ_CONTEXT*, PROJ_FILE_HANDLE* file, void*) {
            return static_cast<unsigned long long>(std::ftell(fileOf(file)));
        },
        [](PJ_CONTEXT*, PROJ_FILE_HANDLE* file, void*) { std::fclose(fileOf(file)); },
        isFile,
        nothing,
        nothing,
        nothing};
    PJ_CONTEXT* context = create();
    if (context)
        proj_context_set_fileapi(context, &onlyFiles, nullptr);
    return context;
}
