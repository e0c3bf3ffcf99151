#include "mapengine/stores/ogr/gdal.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <memory>

#include <QFileInfo>

#include <cpl_http.h>
#include <cpl_vsi_virtual.h>
#include <gdal_frmts.h>
#include <gdal_priv.h>
#include <ogr_srs_api.h>
#include <ogrsf_frmts.h>

#include "mapengine/map/core/data_instances.h"
#include "mapengine/stores/ogr/drawings.h"

using namespace Qt::StringLiterals;

namespace {

/// What map data comes in. Files name others, also those beside a picture, which GDAL opens with any driver
/// that it has. These only read; others write where a file says, run its queries, load libraries or take
/// addresses of memory from it. The last ones take files that no other knows.
constexpr void (*formats[])() = {
    GDALRegister_GTiff,    GDALRegister_HFA,         GDALRegister_AIGrid,  GDALRegister_AAIGrid,
    GDALRegister_DTED,     GDALRegister_PNG,         GDALRegister_JPEG,    GDALRegister_GIF,
    GDALRegister_BMP,      GDALRegister_SRTMHGT,     GDALRegister_GSAG,    GDALRegister_GSBG,
    GDALRegister_GS7BG,    GDALRegister_JP2OpenJPEG, GDALRegister_USGSDEM, RegisterOGRShape,
    RegisterOGRTAB,        RegisterOGRS57,           RegisterOGRDGN,       RegisterOGRCSV,
    RegisterOGRGML,        RegisterOGRGPX,           RegisterOGRLIBKML,    RegisterOGRGeoJSON,
    RegisterOGRGeoPackage, RegisterOGRSQLite,        RegisterOGRDXF,       RegisterOGRFlatGeobuf,
    GDALRegister_XYZ,      GDALRegister_ENVI,        GDALRegister_EHdr};

/// Each file has a thread of its own: one on a full disk costs no edits of others.
thread_local int failedWrites = 0;

/// A file that is written. GDAL would hear late or never that a full disk has refused a part of it, and go
/// on.
class WrittenFile : public VSIVirtualHandle
{
public:
    explicit WrittenFile(VSIVirtualHandle* file) : file(file) {}

    size_t Write(const void* bytes, size_t size, size_t count) override
    {
        const bool done = file->Write(bytes, size, count) == count && file->Flush() == 0;
        return note(done ? 0 : -1) == 0 ? count : 0;
    }
    int Truncate(vsi_l_offset size) override { return note(file->Truncate(size)); }
    int Flush() override { return note(file->Flush()); }
    int Close() override { return note(file->Close()); }

    int Seek(vsi_l_offset offset, int from) override { return file->Seek(offset, from); }
    vsi_l_offset Tell() override { return file->Tell(); }
    size_t Read(void* bytes, size_t size, size_t count) override { return file->Read(bytes, size, count); }
    int Eof() override { return file->Eof(); }
    void* GetNativeFileDescriptor() override { return file->GetNativeFileDescriptor(); }

private:
    static int note(int result)
    {
        failedWrites += result != 0;
        return result;
    }

    const std::unique_ptr<VSIVirtualHandle> file;
};

/// The disk, where only files are opened: a pipe that a file names would never end.
class FilesOnDisk : public VSIFilesystemHandler
{
public:
    explicit FilesOnDisk(VSIFilesystemHandler& disk) : disk(disk) {}

    VSIVirtualHandle* Open(const char* name, const char* access, bool setError, CSLConstList options) override
    {
        VSIStatBufL found;
        const bool isOther = disk.Stat(name, &found, VSI_STAT_NATURE_FLAG) == 0 && !VSI_ISREG(found.st_mode);
        VSIVirtualHandle* file = isOther ? nullptr : disk.Open(name, access, setError, options);
        return file && std::strpbrk(access, "wa+") ? new WrittenFile(file) : file;
    }
    int Stat(const char* name, VSIStatBufL* found, int flags) override
    {
        return disk.Stat(name, found, flags);
    }
    int Unlink(const char* name) override { return disk.Unlink(name); }
    int Mkdir(const char* name, long mode) override { return disk.Mkdir(name, mode); }
    int Rmdir(const char* name) override { return disk.Rmdir(name); }
    int Rename(const char* from, const char* to) override { return disk.Rename(from, to); }
    char** ReadDirEx(const char* name, int most) override { return disk.ReadDirEx(name, most); }
    GIntBig GetDiskFreeSpace(const char* name) override { return disk.GetDiskFreeSpace(name); }
    int SupportsSparseFiles(const char* name) override { return disk.SupportsSparseFiles(name); }

private:
    VSIFilesystemHandler& disk;
};

/// Names in files lead to files on the disk, in memory and within others, and to no address.
void closeOtherFileSystems()
{
    static constexpr std::array open = {"/vsimem/", "/vsisubfile/", "/vsizip/"};
    // All that there were may be in use.
    static auto& before = *new std::vector<VSIFilesystemHandler*>{VSIFileManager::GetHandler("")};
    auto* const nowhere = new FilesOnDisk(*before.front()); // where "/vsicurl/..." is a name like others
    const CPLStringList all(VSIGetFileSystemsPrefixes());
    for (int i = 0; i < all.Count(); ++i) {
        if (std::ranges::any_of(open, [&](const char* each) { return EQUAL(each, all[i]); }))
            continue;
        before.push_back(VSIFileManager::GetHandler(all[i]));
        VSIFileManager::InstallHandler(all[i], nowhere);
    }
    VSIFileManager::InstallHandler("", new FilesOnDisk(*before.front()));
    CPLHTTPSetFetchCallback(
        [](const char*, CSLConstList, GDALProgressFunc, void*, CPLHTTPFetchWriteFunc, void*, void*) {
            auto* refused = static_cast<CPLHTTPResult*>(CPLCalloc(1, sizeof(CPLHTTPResult)));
            refused->nStatus = 1;
            refused->pszErrBuf = CPLStrdup("maps fetch nothing");
            return refused;
        },
        nullptr);
    OSRSetPROJEnableNetwork(false);
}

/// GDAL makes all shapes of a drawing's blocks, some as soon as it opens the file, and can't be stopped.
bool isEndlessDrawing(const QByteArray& path)
{
    constexpr const char* drawings[] = {"DXF", nullptr};
    return GDALIdentifyDriverEx(path.data(), GDAL_OF_VECTOR, drawings, nullptr) && MakesTooManyShapes(path);
}

} // namespace

void PrepareGdal()
{
    static const bool ready = [] {
        CPLSetErrorHandler(CPLQuietErrorHandler); // failures are thrown
        // Else views in a file call functions that fetch, run statements and open any other file.
        CPLSetConfigOption("SPATIALITE_LOAD", "NO");
        CPLSetConfigOption("OGR_SQLITE_STATIC_VIRTUAL_OGR", "NO");
        // Else it takes a later system for an outdated one, and features lie beside their places.
        CPLSetConfigOption("OSR_USE_NON_DEPRECATED", "NO");
        // Else a drawing lacks what its blocks have beyond some thousands.
        CPLSetConfigOption("DXF_FEATURE_LIMIT_PER_BLOCK", "-1");
        closeOtherFileSystems();
        for (const auto registerFormat : formats)
            registerFormat();
        constexpr GIntBig cache = 64 << 20; // else a twentieth of the memory fills with pixels
        GDALSetCacheMax64(cache);
        return true;
    }();
    Q_UNUSED(ready);
}

GDALDataset* OpenInGdal(const QString& path, unsigned flags, const QByteArray& option)
{
    PrepareGdal();
    CPLErrorReset();
    if (!QFileInfo(path).isFile())
        return nullptr;
    const QByteArray name = path.toUtf8();
    if (isEndlessDrawing(name)) {
        CPLError(CE_Failure, CPLE_OpenFailed, "it was cut off, or its blocks make too many shapes");
        return nullptr;
    }
    const char* const options[] = {"@WRITE_GFS=NO", // else GML gets a file beside it
                                   option.isEmpty() ? nullptr : option.data(), nullptr};
    return GDALDataset::Open(name.data(), flags, nullptr, options);
}

int FailedWrites()
{
    return failedWrites;
}

void FailInGdal(const QString& what)
{
    const QString why = QString::fromUtf8(CPLGetLastErrorMsg());
    // A document may name a connection instead of a file.
    throw StoreError{CDataInstanceMgr::WithoutPassword(why.isEmpty() ? what : what + u": "_s + why)};
}
