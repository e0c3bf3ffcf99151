#include "mapengine/stores/ogr/ogr_dataset.h"

#include <array>
#include <cmath>
#include <deque>

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStringDecoder>
#include <QUuid>

#include <ogrsf_frmts.h>
#include <sqlite3.h>

#include "mapengine/map/core/data_instances.h"
#include "mapengine/map/core/free_names.h"
#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/wkb.h"
#include "mapengine/projection/projection.h"
#include "mapengine/stores/engine/field_value.h"
#include "mapengine/stores/ogr/gdal.h"
#include "support/base/files.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {

/// Texts in a dBASE table are never longer.
constexpr int longestText = 254;

/// Files that don't name their encoding are of either kind.
QString textOf(const char* bytes)
{
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(QByteArrayView(bytes));
    return utf8.hasError() ? fromGbk(bytes) : text;
}

bool isMapInfo(const QString& path)
{
    return path.endsWith(u".tab"_s, Qt::CaseInsensitive);
}

bool isShapefile(const QString& path)
{
    return path.endsWith(u".shp"_s, Qt::CaseInsensitive);
}

/// A dataset is several files with one name. Others of that name are none of its business.
QFileInfoList filesOf(const QString& path)
{
    static const QStringList shapefile = {u"shp"_s, u"shx"_s, u"dbf"_s, u"prj"_s, u"cpg"_s,
                                          u"qix"_s, u"sbn"_s, u"sbx"_s, u"idm"_s, u"ind"_s},
                             mapInfo = {u"tab"_s, u"dat"_s, u"map"_s, u"id"_s, u"ind"_s};
    const QStringList& endings = isMapInfo(path) ? mapInfo : shapefile;
    QFileInfoList files;
    const QFileInfo file(path);
    for (const QFileInfo& other : file.dir().entryInfoList(QDir::Files)) {
        if (other.completeBaseName() == file.completeBaseName() &&
            endings.contains(other.suffix(), Qt::CaseInsensitive))
            files << other;
    }
    return files;
}

/// GDAL finds nothing new by the indexes that it has made for a shapefile's fields: an edited one does
/// without.
bool isOutdatedByEdits(const QFileInfo& part, const QString& path)
{
    static const QStringList indexes = {u"idm"_s, u"ind"_s};
    return isShapefile(path) && indexes.contains(part.suffix(), Qt::CaseInsensitive);
}

/// Puts the files of a folder in place of a dataset's; when that fails, all is as before.
void replaceFiles(const QString& path, const QTemporaryDir& aside)
{
    const QDir target = QFileInfo(path).dir();
    const QString old = aside.filePath(u"old"_s);
    QDir().mkpath(old);
    QStringList movedAway, movedIn;
    const auto undo = [&] {
        for (const QString& name : movedIn)
            QFile::remove(target.filePath(name));
        for (const QString& name : movedAway)
            QFile::rename(old + u'/' + name, target.filePath(name));
        throw StoreError{path + u" cannot be written"_s};
    };
    for (const QFileInfo& file : filesOf(path)) {
        if (!QFile::rename(file.filePath(), old + u'/' + file.fileName()))
            undo();
        movedAway << file.fileName();
    }
    for (const QFileInfo& file : QDir(aside.path()).entryInfoList(QDir::Files)) {
        if (!QFile::rename(file.filePath(), target.filePath(file.fileName())))
            undo();
        movedIn << file.fileName();
    }
}

/// Of a MapInfo file, whose texts are then of any.
bool saysNoEncoding(const QString& path)
{
    static const QRegularExpression charset(u"\\bcharset\\s+\"?(\\w+)"_s,
                                            QRegularExpression::CaseInsensitiveOption);
    const QString head = QString::fromLatin1(readFile(path).value_or(QByteArray()));
    const QString name = charset.match(head).captured(1);
    return name.isEmpty() || name.compare(u"Neutral"_s, Qt::CaseInsensitive) == 0;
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

/// The same of a file that is there, from the head of its part ".map".
RectB roomOf(const QString& path)
{
    QFile map;
    for (const QFileInfo& part : filesOf(path)) {
        if (part.suffix().compare(u"map"_s, Qt::CaseInsensitive) == 0)
            map.setFileName(part.filePath());
    }
    constexpr qint64 scaleAt = 0x170; // then that of y, and where 0 lies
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

/// GDAL tells the system of an empty MapInfo file only to who may write: so it gets a copy.
QString systemOfEmpty(const QString& path)
{
    const QByteArray folder = "/vsimem/" + QUuid::createUuid().toByteArray(QUuid::Id128) + '/';
    for (const QFileInfo& part : filesOf(path))
        CPLCopyFile((folder + "empty." + part.suffix().toLower().toUtf8()).data(),
                    part.filePath().toUtf8().data());
    QString system;
    if (const GDALDatasetUniquePtr copy{
            GDALDataset::Open((folder + "empty.tab").data(), GDAL_OF_VECTOR | GDAL_OF_UPDATE)})
        system = SystemOf(copy->GetLayer(0)->GetSpatialRef());
    VSIRmdirRecursive(folder.chopped(1).data());
    return system;
}

/// How many features can really be read, whole; -1 when it isn't a file of so many fields.
int countIn(const QString& path, size_t fields)
{
    const GDALDatasetUniquePtr file{GDALDataset::Open(path.toUtf8().data(), GDAL_OF_VECTOR)};
    // Where there are none, GDAL adds one.
    if (!file || (fields > 0 && size_t(file->GetLayer(0)->GetLayerDefn()->GetFieldCount()) != fields))
        return -1;
    int count = 0;
    CPLErrorReset();
    while (OGRFeatureUniquePtr(file->GetLayer(0)->GetNextFeature())) {
        count += CPLGetLastErrorType() < CE_Failure;
        CPLErrorReset();
    }
    return count;
}

/// A new shapefile without features says that it is of this kind. GDAL would say: of lines.
void sayAnyKind(const QTemporaryDir& folder)
{
    constexpr qint64 kindAt = 32;
    for (const QFileInfo& part : QDir(folder.path()).entryInfoList({u"*.shp"_s, u"*.shx"_s})) {
        QFile file(part.filePath());
        if (!file.open(QIODevice::ReadWrite) || !file.seek(kindAt) || file.write(QByteArray(4, '\0')) != 4 ||
            !file.flush())
            throw StoreError{part.filePath() + u" cannot be written"_s};
    }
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
    for (const QFileInfo& file : QDir(folder.path()).entryInfoList({u"*.tab"_s})) {
        QByteArray text = readFile(file.filePath()).value_or(QByteArray());
        for (size_t i = 0; i < fields.size(); ++i)
            text.replace(' ' + substitutes[i].name.toUtf8() + ' ', ' ' + toGbk(fields[i].name) + ' ');
        if (!writeFile(file.filePath(), text))
            throw StoreError{file.filePath() + u" cannot be written"_s};
    }
}

/// On the same disk as the dataset, so that files can be moved.
std::unique_ptr<QTemporaryDir> folderBeside(const QString& path)
{
    auto folder = std::make_unique<QTemporaryDir>(QFileInfo(path).absolutePath() + u"/.edit-XXXXXX"_s);
    if (!folder->isValid())
        throw StoreError{path + u" cannot be written"_s};
    return folder;
}

FeildType fieldType(const OGRFieldDefn& field)
{
    switch (field.GetType()) {
    case OFTInteger:
        return FeildType::Integer;
    case OFTInteger64:
        return FeildType::BigInt;
    case OFTReal:
        return FeildType::Double;
    case OFTBinary:
        return FeildType::Blob;
    case OFTDate:
    case OFTDateTime:
        return FeildType::DateTime;
    default:
        return FeildType::Char;
    }
}

QVariant valueOf(const OGRFeature& row, int column)
{
    if (!row.IsFieldSetAndNotNull(column))
        return {};
    switch (fieldType(*row.GetFieldDefnRef(column))) {
    case FeildType::Integer:
    case FeildType::BigInt:
        return qint64(row.GetFieldAsInteger64(column));
    case FeildType::Double:
        return row.GetFieldAsDouble(column);
    case FeildType::Blob: {
        int size = 0;
        const GByte* bytes = const_cast<OGRFeature&>(row).GetFieldAsBinary(column, &size);
        return QByteArray(reinterpret_cast<const char*>(bytes), size);
    }
    case FeildType::DateTime:
        return TimeText(textOf(row.GetFieldAsString(column)));
    default:
        return textOf(row.GetFieldAsString(column));
    }
}

/// Files round numbers, and leave out blanks at the ends of texts.
bool isSameValue(const OGRFeature& a, const OGRFeature& b, int column)
{
    const OGRFieldDefn& field = *a.GetFieldDefnRef(column);
    switch (field.GetType()) {
    case OFTInteger:
    case OFTInteger64:
        return a.GetFieldAsInteger64(column) == b.GetFieldAsInteger64(column);
    case OFTReal: {
        const double value = a.GetFieldAsDouble(column), other = b.GetFieldAsDouble(column);
        if (!std::isfinite(value))
            return value == other || (std::isnan(value) && std::isnan(other));
        const double digits = 1e-9 * std::abs(value);
        const double decimals = field.GetWidth() > 0 ? 0.51 * std::pow(10, -field.GetPrecision()) : 0;
        return std::abs(value - other) <= std::max(digits, decimals);
    }
    case OFTString:
        return QByteArray(a.GetFieldAsString(column)).trimmed() ==
               QByteArray(b.GetFieldAsString(column)).trimmed();
    default:
        return b.IsFieldSetAndNotNull(column);
    }
}

/// Lines and areas always come as multi features: files don't tell them apart.
std::unique_ptr<CFeature> featureOf(const OGRFeature& row)
{
    const OGRGeometry* stored = row.GetGeometryRef();
    if (!stored)
        return nullptr;
    const std::unique_ptr<OGRGeometry> flat(stored->getLinearGeometry());
    flat->flattenTo2D();
    QByteArray wkb(qsizetype(flat->WkbSize()), Qt::Uninitialized);
    if (flat->exportToWkb(wkbNDR, reinterpret_cast<unsigned char*>(wkb.data())) != OGRERR_NONE)
        return nullptr;
    auto feature = FromWkb(wkb);
    std::unique_ptr<CGeoCollection> all;
    if (feature && feature->GetType() == FeatureType::PolyLine)
        all = std::make_unique<CGeoMultiPolyline>();
    else if (feature && feature->GetType() == FeatureType::Polygon)
        all = std::make_unique<CGeoMultiPolygon>();
    if (!all)
        return feature;
    all->AddFeature(std::move(feature));
    return all;
}

FeatureType kindOf(OGRwkbGeometryType type)
{
    switch (wkbFlatten(type)) {
    case wkbPoint:
        return FeatureType::Point;
    case wkbMultiPoint:
        return FeatureType::MultiPoint;
    case wkbLineString:
    case wkbMultiLineString:
        return FeatureType::MultiPolyline;
    case wkbPolygon:
    case wkbMultiPolygon:
        return FeatureType::MultiPolygon;
    default:
        return FeatureType::None;
    }
}

} // namespace

void OgrDataset::Close::operator()(GDALDataset* file) const
{
    GDALClose(file);
}

void OgrDataset::Destroy::operator()(OGRFeature* feature) const
{
    OGRFeature::DestroyFeature(feature);
}

OgrDataset::OgrDataset(const QString& path, std::shared_ptr<const std::atomic<bool>> isUnwanted)
    : unwanted(std::move(isUnwanted)), path(path)
{
    PrepareGdal();
    open(path, false);
}

OgrDataset::~OgrDataset() = default;

/// Tables in files of SQLite may be endless queries. Nothing else that GDAL does can be stopped.
void OgrDataset::endWhenUnwanted()
{
    const QString driver = QString::fromUtf8(file->GetDriverName());
    if (!unwanted || (driver != "SQLite"_L1 && driver != "GPKG"_L1))
        return;
    constexpr int often = 10'000; // steps of the query
    const auto isUnwanted = [](void* flag) { return int(*static_cast<const std::atomic<bool>*>(flag)); };
    if (auto* database = static_cast<sqlite3*>(file->GetInternalHandle("SQLITE_HANDLE")))
        sqlite3_progress_handler(database, often, isUnwanted, const_cast<std::atomic<bool>*>(unwanted.get()));
}

void OgrDataset::open(const QString& from, bool toChange)
{
    // Where this fails, nothing is open: the next query must try once more.
    const QString now = toChange ? state : stateOfFiles();
    state.clear();
    const unsigned flags = GDAL_OF_VECTOR | (toChange ? GDAL_OF_UPDATE : GDAL_OF_READONLY);
    const QByteArray name = from.toUtf8();
    CPLErrorReset();
    file.reset(GDALDataset::Open(name.data(), flags));
    if (!file || file->GetLayerCount() == 0)
        FailInGdal(path + u" cannot be opened"_s);
    endWhenUnwanted();
    // Without a word about the encoding GDAL takes texts for western ones. Those that are said to be of GB
    // 2312 have the letters of its successor, too.
    const char* encoding = file->GetLayer(0)->GetMetadataItem("SOURCE_ENCODING", "SHAPEFILE");
    const char* said = file->GetLayer(0)->GetMetadataItem("ENCODING_FROM_CPG", "SHAPEFILE");
    const bool isRaw = encoding && !said && (EQUAL(encoding, "ISO-8859-1") || !*encoding);
    const bool isGbk = encoding && (EQUAL(encoding, "GB2312") || EQUAL(encoding, "EUC-CN"));
    if (isRaw || isGbk) {
        const char* const options[] = {isRaw ? "ENCODING=" : "ENCODING=CP936", nullptr};
        file.reset(GDALDataset::Open(name.data(), flags, nullptr, options));
        if (!file)
            FailInGdal(path + u" cannot be opened"_s);
    }
    const bool isNeutral = toChange && isMapInfo(path) && saysNoEncoding(from);
    oldTexts = toChange && (isRaw || isNeutral) && hasOldTexts(isNeutral);
    room = toChange && isMapInfo(path) ? roomOf(from) : RectB();
    fields = readFields();
    stride = 0;
    for (int i = 0; i < file->GetLayerCount() && file->GetLayerCount() > 1; ++i) {
        OGRLayer& layer = *file->GetLayer(i);
        layer.ResetReading();
        while (const Row row = Row(layer.GetNextFeature()))
            stride = std::max(stride, int(std::min<GIntBig>(row->GetFID(), 1 << 24)) + 1);
    }
    state = now;
}

bool OgrDataset::hasOldTexts(bool neutral) const
{
    bool hasNewTexts = false;
    OGRLayer& layer = *file->GetLayer(0);
    layer.ResetReading();
    while (const Row row = Row(layer.GetNextFeature())) {
        for (int i = 0; i < row->GetFieldCount(); ++i) {
            QStringDecoder utf8(QStringDecoder::Utf8);
            const QByteArrayView bytes(row->GetFieldAsString(i));
            const QString text = utf8(bytes);
            if (utf8.hasError())
                return true;
            hasNewTexts = hasNewTexts || text.size() < bytes.size();
        }
    }
    return neutral && !hasNewTexts;
}

QString OgrDataset::stateOfFiles() const
{
    const QFileInfo main(path);
    QString text;
    const QString stem = main.path() + u'/' + main.completeBaseName();
    for (const QString& name :
         {path, stem + u".dbf"_s, stem + u".DBF"_s, stem + u".dat"_s, stem + u".DAT"_s}) {
        const QFileInfo part(name);
        text += u"%1 %2 "_s.arg(part.lastModified().toMSecsSinceEpoch()).arg(part.size());
    }
    return text;
}

CGeoFeildList OgrDataset::readFields() const
{
    CGeoFeildList list;
    OGRFeatureDefn& columns = *file->GetLayer(0)->GetLayerDefn();
    for (int i = 0; i < columns.GetFieldCount(); ++i) {
        const OGRFieldDefn& column = *columns.GetFieldDefn(i);
        CFeildDef field;
        field.name = textOf(column.GetNameRef());
        field.type = fieldType(column);
        field.declaredLength = column.GetWidth();
        list.push_back(field);
    }
    return list;
}

DatasetInfo OgrDataset::Describe()
{
    if (!aside)
        open(path, false); // a copy may have put other files there
    DatasetInfo info;
    info.type = kindOf(file->GetLayer(0)->GetGeomType());
    for (int i = 0; i < file->GetLayerCount(); ++i) {
        OGRLayer& layer = *file->GetLayer(i);
        info.count += int(layer.GetFeatureCount());
        if (kindOf(layer.GetGeomType()) != info.type)
            info.type = FeatureType::None;
        OGREnvelope extent;
        if (layer.GetExtent(&extent) == OGRERR_NONE && info.count > 0)
            info.bound.UionBox({extent.MinX, extent.MinY, extent.MaxX, extent.MaxY});
    }
    const bool isEmptyTable = !aside && info.count == 0 && isMapInfo(path);
    info.system = isEmptyTable ? systemOfEmpty(path) : SystemOf(file->GetLayer(0)->GetSpatialRef());
    info.fields = fields;
    info.readOnly = !isShapefile(path) && !isMapInfo(path);
    info.onlyGrows = true;
    return info;
}

// Reading

OgrDataset::Row OgrDataset::find(int id, int& layerIndex) const
{
    layerIndex = stride ? id / stride : 0;
    OGRLayer* layer = id >= 0 ? file->GetLayer(layerIndex) : nullptr;
    return Row(layer ? layer->GetFeature(stride ? id % stride : id) : nullptr);
}

void OgrDataset::Find(const DatasetQuery& query, IRowSink& sink)
{
    if (!query.sql.isEmpty())
        throw StoreError{u"this kind of dataset takes no queries"_s};
    if (!aside && state != stateOfFiles())
        open(path, false);
    CGeoFeildList wanted;
    std::vector<int> columns;
    for (size_t i = 0; i < fields.size(); ++i) {
        if (!query.fields || query.fields->contains(fields[i].name, Qt::CaseInsensitive)) {
            wanted.push_back(fields[i]);
            columns.push_back(int(i));
        }
    }
    sink.Begin(wanted);
    const auto add = [&](const OGRFeature& row, int layerIndex) {
        FoundRow found;
        found.id = layerIndex * stride + int(row.GetFID());
        if (query.withShapes) {
            found.feature = featureOf(row);
            if (!found.feature && !query.withUnreadable)
                return true;
        }
        if (found.feature) {
            found.feature->SetGraphID(found.id);
            found.feature->GetEnvelope();
        }
        // The further layers may have other fields.
        for (const int column : columns) {
            const int own =
                layerIndex ? row.GetFieldIndex(fields[size_t(column)].name.toUtf8().data()) : column;
            found.values.push_back(own < 0 ? QVariant() : valueOf(row, own));
        }
        return sink.Add(std::move(found));
    };
    if (query.ids) {
        for (const int id : *query.ids) {
            int layerIndex = 0;
            const Row row = find(id, layerIndex);
            if (row && !add(*row, layerIndex))
                return;
        }
        return;
    }
    for (int i = 0; i < file->GetLayerCount(); ++i) {
        OGRLayer& layer = *file->GetLayer(i);
        if (query.box)
            layer.SetSpatialFilterRect(query.box->minX, query.box->minY, query.box->maxX, query.box->maxY);
        else
            layer.SetSpatialFilter(nullptr);
        // Databases need the word before a further condition.
        static const QRegularExpression further(u"^\\s*and\\b"_s, QRegularExpression::CaseInsensitiveOption);
        const QByteArray condition = QString(query.condition).remove(further).trimmed().toUtf8();
        if (layer.SetAttributeFilter(condition.isEmpty() ? nullptr : condition.data()) != OGRERR_NONE)
            throw StoreError{QString::fromUtf8(CPLGetLastErrorMsg())};
        layer.ResetReading();
        while (const Row row = Row(layer.GetNextFeature())) {
            if (!add(*row, i))
                return;
        }
    }
}

// Writing

QString OgrDataset::GetState()
{
    return stateOfFiles() + QString::number(writes);
}

/// The files of an empty dataset, in a folder beside it. The columns are of the fields in the same order.
static std::unique_ptr<QTemporaryDir> makeFiles(const QString& path, const CGeoFeildList& fields,
                                                std::deque<OGRFieldDefn>& columns,
                                                const OGRSpatialReference* system,
                                                OGRwkbGeometryType geometryType, const RectB& room)
{
    const bool mapInfo = isMapInfo(path);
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
                                        const_cast<OGRSpatialReference*>(system), geometryType,
                                        const_cast<char**>(options));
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
    if (CPLGetLastErrorType() >= CE_Failure || countIn(aside, columns.size()) != 0)
        FailInGdal(path + u" cannot be written"_s);
    if (mapInfo)
        writeNames(*folder, names);
    else if (geometryType == wkbUnknown)
        sayAnyKind(*folder);
    return folder;
}

void OgrDataset::Create(const QString& path, const CGeoFeildList& fields, const QString& system,
                        FeatureType type)
{
    PrepareGdal();
    const bool mapInfo = isMapInfo(path);
    if (!mapInfo && !isShapefile(path))
        throw StoreError{path + u": no files of this kind can be made"_s};
    if (mapInfo && fields.empty()) { // they need one
        CFeildDef number;
        number.name = u"ID"_s;
        number.type = FeildType::Integer;
        return Create(path, {number}, system, type);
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
    const auto folder = makeFiles(path, fields, columns, hasSystem ? &reference : nullptr,
                                  type == FeatureType::None ? wkbUnknown : OGRwkbGeometryType(type),
                                  roomIn(hasSystem ? system : QString()));
    if (mapInfo && hasSystem && systemOfEmpty(folder->filePath(QFileInfo(path).fileName())).isEmpty())
        throw StoreError{path + u": files of this kind know no such coordinate system"_s};
    replaceFiles(path, *folder);
}

void OgrDataset::Begin()
{
    ++writes;
    if (Describe().readOnly)
        throw StoreError{u"this kind of file is only read"_s};
    if (aside)
        return;
    auto folder = folderBeside(path);
    for (const QFileInfo& part : filesOf(path)) {
        if (!isOutdatedByEdits(part, path) &&
            !QFile::copy(part.filePath(), folder->filePath(part.fileName())))
            throw StoreError{path + u" cannot be copied"_s};
    }
    open(folder->filePath(QFileInfo(path).fileName()), true);
    aside = std::move(folder);
    inserted = 0;
    wasEmpty = file->GetLayer(0)->GetFeatureCount() == 0;
    takesAnyKind = isShapefile(path) && file->GetLayer(0)->GetGeomType() == wkbUnknown;
}

void OgrDataset::Commit()
{
    ++writes;
    if (!aside)
        return;
    const auto folder = std::move(aside);
    CPLErrorReset();
    file.reset(); // writes what is left
    const bool written = CPLGetLastErrorType() < CE_Failure;
    try {
        if (!written)
            FailInGdal(path + u" cannot be written"_s);
        if (state != stateOfFiles())
            throw StoreError{path + u" has been changed by somebody else meanwhile"_s};
        // On a full disk GDAL loses features without a word.
        if (countIn(folder->filePath(QFileInfo(path).fileName()), fields.size()) !=
            countIn(path, fields.size()) + inserted)
            throw StoreError{path + u" cannot be written: not all features would be in it"_s};
        replaceFiles(path, *folder);
    } catch (const StoreError&) {
        open(path, false);
        throw;
    }
    open(path, false);
}

void OgrDataset::Rollback()
{
    ++writes;
    if (!aside)
        return;
    file.reset();
    aside.reset();
    open(path, false);
}

OGRLayer& OgrDataset::layerToChange() const
{
    if (!aside)
        throw StoreError{u"not being edited"_s};
    return *file->GetLayer(0);
}

void OgrDataset::setValues(OGRFeature& row, const std::vector<FieldAttrib>& values) const
{
    for (const FieldAttrib& value : values) {
        const int column = GetFeildIndex(fields, value.name);
        if (column < 0)
            throw StoreError{u"there is no field \"%1\""_s.arg(value.name)};
        const QVariant fitting = FitValue(value.value, fields[size_t(column)]);
        if (!fitting.isValid()) {
            row.SetFieldNull(column);
            continue;
        }
        switch (fitting.typeId()) {
        case QMetaType::Double:
            row.SetField(column, fitting.toDouble());
            break;
        case QMetaType::QString: {
            const QByteArray text = oldTexts ? toGbk(fitting.toString()) : fitting.toString().toUtf8();
            if (oldTexts && fromGbk(text) != fitting.toString())
                throw StoreError{
                    u"%1: the file has no letters for \"%2\""_s.arg(value.name, fitting.toString())};
            // Shapefiles widen the field; MapInfo files would cut the text.
            const int width = isMapInfo(path) ? fields[size_t(column)].declaredLength : 0;
            const qsizetype inGbk = toGbk(fitting.toString()).size();
            if (std::min(text.size(), inGbk) > longestText || (width > 0 && inGbk > width))
                throw StoreError{u"%1: the text is too long"_s.arg(value.name)};
            row.SetField(column, text.data());
            if (!row.IsFieldSetAndNotNull(column))
                throw StoreError{u"%1: \"%2\" is no time"_s.arg(value.name, fitting.toString())};
            break;
        }
        default:
            row.SetField(column, GIntBig(fitting.toLongLong()));
            if (row.GetFieldAsInteger64(column) != fitting.toLongLong())
                throw StoreError{
                    u"%1: the field cannot hold the number %2"_s.arg(value.name, fitting.toString())};
        }
    }
}

void OgrDataset::compareWithFile(const OGRFeature& row) const
{
    const Row stored(layerToChange().GetFeature(row.GetFID()));
    for (int i = 0; i < row.GetFieldCount(); ++i) {
        if (row.IsFieldSetAndNotNull(i) && !(stored && isSameValue(row, *stored, i)))
            throw StoreError{u"%1: the file cannot hold \"%2\""_s.arg(fields[size_t(i)].name,
                                                                      textOf(row.GetFieldAsString(i)))};
    }
}

void OgrDataset::makeFitFor(const CFeature& feature, const std::vector<FieldAttrib>& values)
{
    if (takesAnyKind && inserted == 0)
        makeAnew(int(feature.GetType()), {});
    const RectB place = feature.GetEnvelope();
    const auto fits = [&] {
        return !room.valid || !place.valid ||
               (room.ptInRect({place.minX, place.minY}) && room.ptInRect({place.maxX, place.maxY}));
    };
    constexpr double metres = 1e8; // also where they begin with the number of a zone
    if (!fits() && wasEmpty && SystemOf(layerToChange().GetSpatialRef()).isEmpty())
        makeAnew(wkbUnknown, RectB(-metres, metres, metres, -metres));
    if (!fits())
        throw StoreError{u"it lies outside of what the file can hold"_s};
    if (!wasEmpty || !isMapInfo(path) || !room.valid)
        return; // shapefiles widen their fields themselves
    for (const FieldAttrib& value : values) {
        const int column = GetFeildIndex(fields, value.name);
        if (column < 0 || fields[size_t(column)].type != FeildType::Char)
            continue;
        const CFeildDef& field = fields[size_t(column)];
        const qsizetype size = toGbk(FitValue(value.value, field).toString()).size();
        if (size > field.declaredLength && size <= longestText)
            makeAnew(wkbUnknown, room, column);
    }
}

void OgrDataset::makeAnew(int geometryType, const RectB& newRoom, int widened)
{
    OGRLayer& old = layerToChange();
    std::deque<OGRFieldDefn> columns;
    for (int i = 0; i < old.GetLayerDefn()->GetFieldCount(); ++i)
        columns.emplace_back(old.GetLayerDefn()->GetFieldDefn(i));
    if (widened >= 0)
        columns[size_t(widened)].SetWidth(longestText);
    auto folder =
        makeFiles(path, fields, columns, old.GetSpatialRef(), OGRwkbGeometryType(geometryType), newRoom);
    const File before = std::move(file);
    open(folder->filePath(QFileInfo(path).fileName()), true);
    aside.swap(folder);
    OGRLayer& layer = layerToChange();
    old.ResetReading();
    while (const Row row = Row(old.GetNextFeature())) {
        const Row copy(OGRFeature::CreateFeature(layer.GetLayerDefn()));
        copy->SetFrom(row.get());
        // Each keeps its id, also after one that is there no more.
        bool written = true;
        do {
            if (copy->GetFID() != OGRNullFID)
                written = layer.DeleteFeature(copy->GetFID()) == OGRERR_NONE;
            copy->SetFID(OGRNullFID);
            written = written && layer.CreateFeature(copy.get()) == OGRERR_NONE;
        } while (written && copy->GetFID() < row->GetFID());
        if (!written)
            FailInGdal(path + u" cannot be written"_s);
    }
}

int OgrDataset::Insert(const CFeature& feature, const std::vector<FieldAttrib>& values)
{
    ++writes;
    makeFitFor(feature, values);
    OGRLayer& layer = layerToChange();
    const Row row(OGRFeature::CreateFeature(layer.GetLayerDefn()));
    const QByteArray wkb = ToWkb(feature);
    OGRGeometry* geometry = nullptr;
    CPLErrorReset();
    if (OGRGeometryFactory::createFromWkb(wkb.data(), layer.GetSpatialRef(), &geometry, size_t(wkb.size())) !=
        OGRERR_NONE)
        FailInGdal(u"no geometry that these files can hold"_s);
    row->SetGeometryDirectly(geometry);
    setValues(*row, values);
    if (layer.CreateFeature(row.get()) != OGRERR_NONE)
        FailInGdal(u"refused"_s);
    changes.push_back({row->GetFID(), nullptr});
    ++inserted;
    compareWithFile(*row);
    return int(row->GetFID());
}

void OgrDataset::UpdateAttribute(int id, const std::vector<FieldAttrib>& values)
{
    ++writes;
    OGRLayer& layer = layerToChange();
    int layerIndex = 0;
    const Row row = find(id, layerIndex);
    if (!row || layerIndex)
        throw StoreError{u"there is no feature %1"_s.arg(id)};
    Row before(row->Clone());
    setValues(*row, values);
    CPLErrorReset();
    if (layer.SetFeature(row.get()) != OGRERR_NONE)
        FailInGdal(u"refused"_s);
    changes.push_back({row->GetFID(), std::move(before)});
    compareWithFile(*row);
}

void OgrDataset::EndStep(bool keep)
{
    ++writes;
    while (!keep && !changes.empty()) {
        const Change last = std::move(changes.back());
        changes.pop_back();
        OGRLayer& layer = layerToChange();
        CPLErrorReset();
        if ((last.before ? layer.SetFeature(last.before.get()) : layer.DeleteFeature(last.id)) != OGRERR_NONE)
            FailInGdal(u"an edit cannot be taken back"_s);
        inserted -= !last.before;
    }
}

// Files only take new features and new values.

[[noreturn]] static void refuse()
{
    throw StoreError{u"not supported by this kind of dataset"_s};
}

void OgrDataset::InsertRecord(const std::vector<FieldAttrib>&)
{
    refuse();
}
void OgrDataset::Update(const CFeature&)
{
    refuse();
}
void OgrDataset::Remove(const std::vector<int>&)
{
    refuse();
}
void OgrDataset::RemoveAll()
{
    refuse();
}
void OgrDataset::Execute(const QString&)
{
    refuse();
}
void OgrDataset::SetSystem(const QString&)
{
    refuse();
}
CGeoFeildList OgrDataset::AddFeild(const CFeildDef&)
{
    refuse();
}
CGeoFeildList OgrDataset::DeleteFeild(const QString&)
{
    refuse();
}
void OgrDataset::BuildSpatialIndex()
{
    refuse();
}
void OgrDataset::BuildIndex(const QString&)
{
    refuse();
}
void OgrDataset::RemoveIndex(const QString&)
{
    refuse();
}
void OgrDataset::BuildFullTextIndex(const QString&)
{
    refuse();
}
