#include "mapengine/stores/ogr/vector_files.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <tuple>

#include <sys/stat.h>
#include <unistd.h>

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QtEndian>
#include <QUuid>

#include <ogrsf_frmts.h>

#include "mapengine/map/core/free_names.h"
#include "mapengine/projection/projection.h"
#include "mapengine/stores/ogr/dbase_table.h"
#include "mapengine/stores/ogr/gdal.h"
#include "mapengine/stores/ogr/row_values.h"
#include "mapengine/stores/ogr/systems.h"
#include "support/base/files.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

bool IsMapInfo(const QString& path)
{
    return path.endsWith(u".tab"_s, Qt::CaseInsensitive);
}

bool IsShapefile(const QString& path)
{
    return path.endsWith(u".shp"_s, Qt::CaseInsensitive);
}

namespace {

constexpr QDir::Filters filesIn = QDir::Files | QDir::Hidden;

/// A dataset is several files with one name. Others of that name are none of its business, such as an ".ind":
/// the indexes of both kinds are called so, and found by what the ".tab" or the ".idm" says.
QFileInfoList partsOf(const QString& path)
{
    static const QStringList shapefile = {u"shp"_s, u"shx"_s, u"dbf"_s, u"prj"_s, u"cpg"_s,
                                          u"qix"_s, u"sbn"_s, u"sbx"_s, u"idm"_s},
                             mapInfo = {u"tab"_s, u"dat"_s, u"map"_s, u"id"_s};
    const QStringList& endings = IsMapInfo(path) ? mapInfo : shapefile;
    QFileInfoList files;
    const QFileInfo file(path);
    for (const QFileInfo& other : file.dir().entryInfoList(filesIn)) {
        if (other.completeBaseName() == file.completeBaseName() &&
            endings.contains(other.suffix(), Qt::CaseInsensitive))
            files << other;
    }
    return files;
}

/// The name of the one with such an ending, in small letters or capitals; empty where there is none.
QString partOf(const QString& path, const QString& ending)
{
    for (const QFileInfo& part : partsOf(path)) {
        if (part.suffix().compare(ending, Qt::CaseInsensitive) == 0)
            return part.filePath();
    }
    return {};
}

/// Behind a link is the file that others have, too.
QString placeOf(const QString& name)
{
    const QFileInfo file(name);
    return file.isSymLink() && file.exists() ? file.canonicalFilePath() : name;
}

} // namespace

QString StateOfFiles(const QString& path)
{
    const QFileInfo main(path);
    QString text;
    const QString stem = main.path() + u'/' + main.completeBaseName();
    for (const QString& name : {path, stem + u".dbf"_s, stem + u".DBF"_s, stem + u".dat"_s, stem + u".DAT"_s,
                                stem + u".map"_s, stem + u".MAP"_s}) {
        const QFileInfo part(name);
        text += u"%1 %2 "_s.arg(part.lastModified().toMSecsSinceEpoch()).arg(part.size());
    }
    return text;
}

QString TableOf(const QString& path)
{
    return partOf(path, u"dbf"_s);
}

static QString charsetOf(const QString& mapInfo)
{
    static const QRegularExpression charset(u"\\bcharset\\s+\"?(\\w+)"_s,
                                            QRegularExpression::CaseInsensitiveOption);
    return charset.match(QString::fromLatin1(readFile(mapInfo).value_or(QByteArray()))).captured(1);
}

bool SaysNoEncoding(const QString& path)
{
    const QString name = charsetOf(path);
    return name.isEmpty() || name.compare(u"Neutral"_s, Qt::CaseInsensitive) == 0;
}

bool HasOneByteLetters(const QString& path)
{
    static const QRegularExpression oneByte(
        u"^(ISO8859_\\d+|CodePage\\d+|Windows(Latin\\d|Cyrillic|Greek|Turkish|Hebrew|Arabic))$"_s,
        QRegularExpression::CaseInsensitiveOption);
    return charsetOf(path).contains(oneByte);
}

RectB RoomOf(const QString& path)
{
    QFile map(partOf(path, u"map"_s)); // its head says it
    constexpr qint64 scaleAt = 0x170;  // then that of y, and where 0 lies
    std::array<double, 4> head{};
    if (!map.open(QIODevice::ReadOnly) || !map.seek(scaleAt) ||
        map.read(reinterpret_cast<char*>(head.data()), sizeof head) != sizeof head)
        return {};
    const auto [scaleX, scaleY, zeroX, zeroY] = head;
    constexpr double largest = 1e9 + 0.5;
    if (!(scaleX > 0 && scaleY > 0))
        return {};
    return RectB(-(largest + zeroX) / scaleX, (largest - zeroY) / scaleY, (largest - zeroX) / scaleX,
                 -(largest + zeroY) / scaleY);
}

QString SystemOfEmpty(const QString& path)
{
    const QByteArray folder = "/vsimem/" + QUuid::createUuid().toByteArray(QUuid::Id128) + '/';
    for (const QFileInfo& part : partsOf(path))
        CPLCopyFile((folder + "empty." + part.suffix().toLower().toUtf8()).data(),
                    part.filePath().toUtf8().data());
    QString system;
    if (const GDALDatasetUniquePtr copy{
            GDALDataset::Open((folder + "empty.tab").data(), GDAL_OF_VECTOR | GDAL_OF_UPDATE)})
        system = SystemOf(copy->GetLayer(0)->GetSpatialRef());
    VSIRmdirRecursive(folder.chopped(1).data());
    return system;
}

// New files

namespace {

/// -1 where it can't be read.
int columnsIn(const GDALDatasetUniquePtr& file)
{
    return file ? file->GetLayer(0)->GetLayerDefn()->GetFieldCount() : -1;
}

/// On the same disk as the dataset, so that files can be moved.
std::unique_ptr<QTemporaryDir> folderBeside(const QString& path)
{
    const QFileInfo file(placeOf(path));
    auto folder = std::make_unique<QTemporaryDir>(file.absolutePath() + u"/.edit-XXXXXX"_s);
    // Who may write the folder could replace also what is only to be read.
    if (!folder->isValid() || (file.exists() && !file.isWritable()))
        throw StoreError{path + u" cannot be written"_s};
    return folder;
}

void forgetIndexes(const QString& mapInfo)
{
    static const QRegularExpression index(u"\\s+Index\\s+\\d+(?=\\s*;)"_s,
                                          QRegularExpression::CaseInsensitiveOption);
    const QString text = QString::fromLatin1(readFile(mapInfo).value_or(QByteArray()));
    if (text.contains(index) && !writeFile(mapInfo, QString(text).remove(index).toLatin1()))
        throw StoreError{mapInfo + u" cannot be written"_s};
}

/// How large the coordinates of a new MapInfo file may be. It holds whole numbers: the less room, the more
/// exact they are, here to some centimetres.
RectB roomIn(const QString& system)
{
    const auto known = CProjection::CreateProjection(system);
    constexpr double degrees = 360, any = 1000;
    if (known && !known->IsLatLong())
        return known->GetBound();
    const double side = known ? degrees : any;
    return RectB(-side, side, side, -side);
}

/// GDAL spoils Chinese names of fields in MapInfo files. It gets others, in whose place writeNames puts the
/// right ones.
CGeoFeildList withSubstitutes(CGeoFeildList fields)
{
    for (size_t i = 0; i < fields.size(); ++i) {
        if (fields[i].name.toUtf8().size() == fields[i].name.size())
            continue;
        QString name;
        for (size_t n = i; name.isEmpty() || GetFeildIndex(fields, name) >= 0; n += fields.size())
            name = u"FIELD_%1"_s.arg(n);
        fields[i].name = name;
    }
    return fields;
}

void writeNames(const QTemporaryDir& folder, const CGeoFeildList& fields)
{
    const CGeoFeildList substitutes = withSubstitutes(fields);
    for (const QFileInfo& file : QDir(folder.path()).entryInfoList({u"*.tab"_s}, filesIn)) {
        QByteArray text = readFile(file.filePath()).value_or(QByteArray());
        for (size_t i = 0; i < fields.size(); ++i)
            text.replace(' ' + substitutes[i].name.toUtf8() + ' ', ' ' + toGbk(fields[i].name) + ' ');
        if (!writeFile(file.filePath(), text))
            throw StoreError{file.filePath() + u" cannot be written"_s};
    }
}

} // namespace

std::unique_ptr<QTemporaryDir> MakeFiles(const QString& path, const CGeoFeildList& fields,
                                         std::deque<OGRFieldDefn>& columns, const OGRSpatialReference* system,
                                         int geometryType, const RectB& room)
{
    const bool mapInfo = IsMapInfo(path);
    auto folder = folderBeside(path);
    const QString aside = folder->filePath(QFileInfo(path).fileName());
    GDALDriver* driver = GetGDALDriverManager()->GetDriverByName(mapInfo ? "MapInfo File" : "ESRI Shapefile");
    CPLErrorReset();
    GDALDatasetUniquePtr made(driver ? driver->Create(aside.toUtf8().data(), 0, 0, 0, GDT_Unknown, nullptr)
                                     : nullptr);
    if (!made)
        FailInGdal(path + u" cannot be made"_s);
    QStringList corners;
    for (const double value : {room.minX, room.minY, room.maxX, room.maxY})
        corners << QString::number(value, 'g', 17);
    const QByteArray bounds = "BOUNDS=" + corners.join(u',').toLatin1();
    const char* const options[] = {mapInfo ? "ENCODING=CP936" : "ENCODING=UTF-8",
                                   mapInfo ? bounds.data() : nullptr, nullptr};
    OGRLayer* layer = made->CreateLayer(QFileInfo(path).completeBaseName().toUtf8().data(),
                                        const_cast<OGRSpatialReference*>(system),
                                        OGRwkbGeometryType(geometryType), const_cast<char**>(options));
    if (!layer)
        FailInGdal(path + u" cannot be made"_s);
    const CGeoFeildList names = mapInfo ? WithMapInfoNames(fields) : WithShortNames(fields),
                        named = mapInfo ? withSubstitutes(names) : names;
    for (size_t i = 0; i < fields.size(); ++i) {
        columns[i].SetName(named[i].name.toUtf8().data());
        if (layer->CreateField(&columns[i]) != OGRERR_NONE)
            FailInGdal(u"%1: no such field can be made"_s.arg(named[i].name));
    }
    CPLErrorReset();
    made.reset(); // writes it
    // GDAL writes the ending of the main file in small letters, whatever it was asked for.
    const QString ending = QFileInfo(aside).suffix();
    if (ending != ending.toLower())
        QFile::rename(aside.chopped(ending.size()) + ending.toLower(), aside);
    const bool isWritten = CPLGetLastErrorType() < CE_Failure;
    // Where there are no columns, GDAL adds one.
    if (!isWritten ||
        columnsIn(GDALDatasetUniquePtr(OpenInGdal(aside, GDAL_OF_VECTOR))) < int(columns.size()))
        FailInGdal(path + u" cannot be written"_s);
    if (mapInfo)
        writeNames(*folder, names);
    else if (geometryType == wkbUnknown)
        SayKind(aside, FeatureType::None); // GDAL has said: of lines
    return folder;
}

void CreateFiles(const QString& path, const CGeoFeildList& fields, const QString& system, FeatureType type)
{
    PrepareGdal();
    const bool mapInfo = IsMapInfo(path);
    if (!mapInfo && !IsShapefile(path))
        throw StoreError{path + u": no files of this kind can be made"_s};
    // What is there without a main file is others', such as the system of a picture.
    if (const QFileInfoList others = partsOf(path); !others.isEmpty() && !QFileInfo::exists(path))
        throw StoreError{u"%1 is there already"_s.arg(others.front().filePath())};
    if (mapInfo && fields.empty()) { // they need one
        CFeildDef number;
        number.name = u"ID"_s;
        number.type = FeildType::Integer;
        return CreateFiles(path, {number}, system, type);
    }
    std::deque<OGRFieldDefn> columns; // they can't be moved
    for (const CFeildDef& field : fields) {
        OGRFieldDefn& column = columns.emplace_back("", OFTString);
        switch (field.type) {
        case FeildType::Bool:
        case FeildType::TinyInt:
        case FeildType::SmallInt:
        case FeildType::Integer:
            column.SetType(OFTInteger);
            break;
        case FeildType::BigInt:
            // MapInfo files have no such numbers: as a text they stay whole.
            column.SetType(mapInfo ? OFTString : OFTInteger64);
            column.SetWidth(mapInfo ? 20 : 0);
            break;
        case FeildType::Float:
        case FeildType::Double:
            column.SetType(OFTReal);
            break;
        case FeildType::DateTime:
            // A shapefile knows only dates.
            column.SetType(mapInfo ? OFTDateTime : OFTString);
            column.SetWidth(mapInfo ? 0 : 19);
            break;
        case FeildType::Blob:
            throw StoreError{u"%1: these files hold no bytes"_s.arg(field.name)};
        case FeildType::Char:
            column.SetWidth(std::clamp(field.declaredLength, 1, longestText));
            break;
        }
    }
    OGRSpatialReference reference;
    const bool hasSystem = ReadSystem(system, reference);
    const auto make = [&](const OGRSpatialReference& as) {
        return MakeFiles(path, fields, columns, hasSystem ? &as : nullptr,
                         type == FeatureType::None ? int(wkbUnknown) : int(type),
                         roomIn(hasSystem ? system : QString()));
    };
    const StoreError unknown{path + u": files of this kind know no such coordinate system"_s};
    if (mapInfo && reference.IsProjected() && !reference.GetAttrValue("PROJECTION"))
        throw unknown; // GDAL would crash
    auto folder = make(reference);
    if (mapInfo && hasSystem) {
        const auto systemIn = [&path](const QTemporaryDir& made) {
            return SystemOfEmpty(made.filePath(QFileInfo(path).fileName()));
        };
        const QString told = systemIn(*folder);
        if (told.isEmpty())
            throw unknown;
        // They name few datums. Of some others they can say how they lie to WGS 84, as the definition does.
        constexpr double near = 10, elsewhere = 5000; // where more was lost, such as the first meridian
        OGRSpatialReference inFull;
        double off = MetresBetween(reference, told);
        if (off > near && inFull.importFromProj4(system.toUtf8().data()) == OGRERR_NONE) {
            auto other = make(inFull);
            if (const double otherOff = MetresBetween(reference, systemIn(*other)); otherOff < off) {
                folder = std::move(other);
                off = otherOff;
            }
        }
        if (off > elsewhere && std::isfinite(off))
            throw unknown;
    }
    ReplaceFiles(path, *folder);
}

std::unique_ptr<QTemporaryDir> CopyFiles(const QString& path)
{
    auto folder = folderBeside(path);
    // GDAL doesn't change the indexes of fields: edited files do without.
    for (const QFileInfo& part : partsOf(path)) {
        if (part.suffix().compare(u"idm"_s, Qt::CaseInsensitive) != 0 &&
            !QFile::copy(part.filePath(), folder->filePath(part.fileName())))
            throw StoreError{path + u" cannot be copied"_s};
    }
    if (IsMapInfo(path))
        forgetIndexes(folder->filePath(QFileInfo(path).fileName()));
    return folder;
}

/// A file that takes another one's place is for the same people, as far as this user may say so.
static void takeRights(const QByteArray& file, const QByteArray& before)
{
    struct stat had;
    if (stat(before.data(), &had) != 0)
        return;
    std::ignore = chown(file.data(), uid_t(-1), had.st_gid);
    std::ignore = chown(file.data(), had.st_uid, gid_t(-1));
    std::ignore = chmod(file.data(), had.st_mode);
}

void ReplaceFiles(const QString& path, QTemporaryDir& aside, const std::optional<QString>& state)
{
    const StoreError failed{path + u" cannot be written"_s};
    const QDir folder = QFileInfo(path).dir();
    // What says where the features are comes last: till then nobody sees the new ones.
    QStringList names;
    for (const QFileInfo& part : partsOf(aside.filePath(QFileInfo(path).fileName())))
        names << part.fileName();
    std::ranges::stable_partition(names, [](const QString& name) {
        static const QStringList last = {u"shx"_s, u"id"_s};
        return !last.contains(QFileInfo(name).suffix(), Qt::CaseInsensitive);
    });
    if (!names.contains(QFileInfo(path).fileName()))
        throw failed; // the folder cannot be read
    QStringList outdated;
    for (const QFileInfo& part : partsOf(path)) {
        if (!names.contains(part.fileName()))
            outdated << part.fileName();
    }

    struct File
    {
        QByteArray place, old; ///< nothing was there where old is empty
        bool isReplaced = false;
    };
    std::map<QString, File> files;
    const QString old = aside.filePath(u"old"_s);
    QDir().mkpath(old);
    for (const QString& name : names + outdated) {
        const QString place = placeOf(folder.filePath(name)), kept = old + u'/' + name;
        File& file = files[name];
        file.place = QFile::encodeName(place);
        if (!QFileInfo::exists(place))
            continue;
        file.old = QFile::encodeName(kept);
        if (link(file.place.data(), file.old.data()) != 0 && !QFile::copy(place, kept))
            throw failed;
    }
    for (const QString& name : names) { // or a power cut leaves empty ones in their places
        QFile file(aside.filePath(name));
        if (!file.open(QIODevice::ReadOnly) || (fsync(file.handle()) != 0 && errno != EINVAL))
            throw failed;
        if (!files[name].old.isEmpty())
            takeRights(QFile::encodeName(file.fileName()), files[name].place);
    }
    if (state && state != StateOfFiles(path)) // all before may have taken long
        throw StoreError{path + u" has been changed by somebody else meanwhile"_s};

    const auto replace = [&](const QString& name) {
        const QByteArray place = files[name].place;
        const bool done =
            outdated.contains(name)
                ? std::remove(place.data()) == 0
                : std::rename(QFile::encodeName(aside.filePath(name)).data(), place.data()) == 0;
        return files[name].isReplaced = done;
    };
    if (std::ranges::all_of(outdated + names, replace))
        return;
    for (const auto& [name, file] : files) {
        if (file.isReplaced && file.old.isEmpty())
            std::remove(file.place.data());
        else if (file.isReplaced && std::rename(file.old.data(), file.place.data()) != 0)
            aside.setAutoRemove(false); // the only one that is left
    }
    throw aside.autoRemove() ? failed : StoreError{u"%1; what it was is in %2"_s.arg(failed.text, old)};
}

void SayKind(const QString& path, FeatureType kind)
{
    static const std::map<FeatureType, quint32> numbers = {
        {FeatureType::None, 0},          {FeatureType::Point, 1},   {FeatureType::PolyLine, 3},
        {FeatureType::MultiPolyline, 3}, {FeatureType::Polygon, 5}, {FeatureType::MultiPolygon, 5},
        {FeatureType::MultiPoint, 8}};
    const auto number = numbers.find(kind);
    if (number == numbers.end())
        throw StoreError{u"no shapefile holds such a geometry"_s};
    constexpr qint64 kindAt = 32;
    QByteArray bytes(4, '\0');
    qToLittleEndian(number->second, bytes.data());
    for (const QString& ending : {u"shp"_s, u"shx"_s}) {
        QFile file(partOf(path, ending));
        if (!file.open(QIODevice::ReadWrite) || !file.seek(kindAt) || file.write(bytes) != bytes.size() ||
            !file.flush())
            throw StoreError{path + u" cannot be written"_s};
    }
}

// In the files of shapes and their index
constexpr int sizeAt = 24, word = 2, shapesBeginAt = 100, entrySize = 8;

/// A place or a size in bytes; 0 where the file has ended.
static qint64 bytesSaidAt(qint64 place, QFile& file)
{
    const QByteArray words = file.seek(place) ? file.read(4) : QByteArray();
    return words.size() < 4 ? 0 : qint64(qFromBigEndian<quint32>(words.data())) * word;
}

/// Where GDAL adds what is new, whatever comes behind.
static qint64 endOf(QFile& file)
{
    return bytesSaidAt(sizeAt, file);
}

/// Where the last shape begins; 0 where there is none.
static qint64 lastShapeIn(QFile& index)
{
    const qint64 entryAt = endOf(index) - entrySize;
    return entryAt < shapesBeginAt ? 0 : bytesSaidAt(entryAt, index);
}

bool CanTakeShapes(const QString& path)
{
    QFile index(partOf(path, u"shx"_s)), shapes(partOf(path, u"shp"_s));
    if (!index.open(QIODevice::ReadOnly) || !shapes.open(QIODevice::ReadOnly))
        return false;
    constexpr int headSize = 8; // of a shape: its number and size, which some indexes say wrong
    const qint64 last = lastShapeIn(index);
    if (endOf(shapes) < (last ? last + headSize + bytesSaidAt(last + 4, shapes) : shapesBeginAt))
        return false;
    const QString table = TableOf(path);
    return table.isEmpty() || DbaseTable(table).RowCount() == (endOf(index) - shapesBeginAt) / entrySize;
}

void RemoveLastRow(const QString& path)
{
    const StoreError failed{path + u" cannot be written"_s};
    const auto shorten = [&failed](QFile& file, qint64 size) {
        QByteArray words(4, '\0');
        qToBigEndian(quint32(size / word), words.data());
        if (!file.resize(size) || !file.seek(sizeAt) || file.write(words) != words.size() || !file.flush())
            throw failed;
    };
    QFile index(partOf(path, u"shx"_s)), shapes(partOf(path, u"shp"_s));
    const bool isOpen = index.open(QIODevice::ReadWrite) && shapes.open(QIODevice::ReadWrite);
    const qint64 shapeAt = isOpen ? lastShapeIn(index) : 0;
    if (shapeAt == 0)
        throw failed;
    shorten(index, endOf(index) - entrySize);
    shorten(shapes, shapeAt);
    if (const QString table = TableOf(path); !table.isEmpty())
        DbaseTable(table, QIODevice::ReadWrite).RemoveLastRow();
}

namespace {

/// The same after the column has become wider: then there are more blanks, or stars where it has no number.
QByteArrayView withoutFiller(QByteArrayView value)
{
    const qsizetype end = value.indexOf('\0'); // other programs write such instead of blanks
    const QByteArrayView word = (end < 0 ? value : value.first(end)).trimmed();
    return word.startsWith('*') && word.count('*') == word.size() ? QByteArrayView() : word;
}

QByteArray shapeOf(const OGRFeature& row)
{
    const OGRGeometry* shape = row.GetGeometryRef();
    QByteArray wkb(shape ? qsizetype(shape->WkbSize()) : 0, Qt::Uninitialized);
    if (shape)
        shape->exportToWkb(wkbNDR, reinterpret_cast<unsigned char*>(wkb.data()), wkbVariantIso);
    return wkb;
}

bool isSameIn(const OGRFeature& a, const OGRFeature& b, int column)
{
    if (a.GetFieldDefnRef(column)->GetType() != OFTReal)
        return QByteArrayView(a.GetFieldAsString(column)) == QByteArrayView(b.GetFieldAsString(column));
    const double value = a.GetFieldAsDouble(column), other = b.GetFieldAsDouble(column);
    return value == other || (std::isnan(value) && std::isnan(other));
}

} // namespace

void CompareFiles(const QString& path, const QString& edited, const std::set<std::pair<int, int>>& changed,
                  int added)
{
    const StoreError gaps{path + u" cannot be written: not all features would be in it"_s};
    const GDALDatasetUniquePtr before{OpenInGdal(path, GDAL_OF_VECTOR)},
        after{OpenInGdal(edited, GDAL_OF_VECTOR)};
    const int columns = columnsIn(before);
    if (columns < 0 || columnsIn(after) < columns)
        throw gaps;
    OGRLayer &old = *before->GetLayer(0), &now = *after->GetLayer(0);
    const bool hasTable = IsShapefile(path); // from which GDAL reads rounded numbers
    for (int i = 0; i < columns && hasTable; ++i) {
        for (OGRLayer* layer : {&old, &now})
            layer->GetLayerDefn()->GetFieldDefn(i)->SetIgnored(true);
    }
    DbaseTable oldTable(TableOf(path)), newTable(TableOf(edited));
    const auto differing = [&](const OGRFeature& row, const OGRFeature& other) {
        if (shapeOf(row) != shapeOf(other))
            return u"the shape"_s;
        if (QByteArrayView(row.GetStyleString()) != QByteArrayView(other.GetStyleString()))
            return u"the style"_s;
        const int id = int(row.GetFID());
        const bool isSameRow = hasTable && oldTable.Row(id) == newTable.Row(id);
        for (int i = 0; i < columns && !isSameRow; ++i) {
            const bool isSame =
                hasTable ? withoutFiller(oldTable.Value(id, i)) == withoutFiller(newTable.Value(id, i))
                         : isSameIn(row, other, i);
            if (!isSame && !changed.contains({id, i}))
                return TextOf(row.GetFieldDefnRef(i)->GetNameRef());
        }
        return QString();
    };
    while (const OGRFeatureUniquePtr row{old.GetNextFeature()}) {
        const OGRFeatureUniquePtr other{now.GetNextFeature()};
        if (!other || other->GetFID() != row->GetFID())
            throw gaps;
        if (const QString part = differing(*row, *other); !part.isEmpty())
            throw StoreError{u"%1 cannot be written: %2 of feature %3 would change, too"_s.arg(
                path, part, QString::number(row->GetFID()))};
    }
    now.GetSpatialRef(); // may name grids that aren't there: no feature's fault
    CPLErrorReset();
    while (const OGRFeatureUniquePtr row{now.GetNextFeature()}) {
        added -= row->GetGeometryRef() && CPLGetLastErrorType() < CE_Failure;
        CPLErrorReset();
    }
    if (added != 0)
        throw gaps;
}
