#include "mapengine/stores/ogr/ogr_dataset.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStringDecoder>

#include <ogrsf_frmts.h>

#include "mapengine/map/core/data_instances.h"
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
    static const QStringList shapefile = {u"shp"_s, u"shx"_s, u"dbf"_s, u"prj"_s,
                                          u"cpg"_s, u"qix"_s, u"sbn"_s, u"sbx"_s},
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
        // GDAL writes the ending of the main file in small letters, whatever it was asked for.
        const QString asked = QFileInfo(path).fileName(),
                      name =
                          file.fileName().compare(asked, Qt::CaseInsensitive) == 0 ? asked : file.fileName();
        if (!QFile::rename(file.filePath(), target.filePath(name)))
            undo();
        movedIn << name;
    }
}

/// GDAL spoils Chinese names of fields in MapInfo files. It gets others, in whose place writeNames puts the
/// right ones.
CGeoFeildList withSubstitutes(CGeoFeildList fields)
{
    for (size_t i = 0; i < fields.size(); ++i) {
        if (fields[i].name.toUtf8().size() > fields[i].name.size())
            fields[i].name = u"FIELD_%1"_s.arg(i);
    }
    return fields;
}

void writeNames(const QTemporaryDir& folder, const CGeoFeildList& fields)
{
    constexpr qsizetype longest = 31;
    const CGeoFeildList substitutes = withSubstitutes(fields);
    for (const QFileInfo& file : QDir(folder.path()).entryInfoList({u"*.tab"_s})) {
        QByteArray text = readFile(file.filePath()).value_or(QByteArray());
        for (size_t i = 0; i < fields.size(); ++i)
            text.replace(' ' + substitutes[i].name.toUtf8() + ' ',
                         ' ' + toGbk(fields[i].name, longest) + ' ');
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

OgrDataset::OgrDataset(const QString& path) : path(path)
{
    PrepareGdal();
    open(path, false);
}

OgrDataset::~OgrDataset() = default;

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
    // Without a word about the encoding GDAL takes texts for western ones.
    const char* encoding = file->GetLayer(0)->GetMetadataItem("SOURCE_ENCODING", "SHAPEFILE");
    const char* said = file->GetLayer(0)->GetMetadataItem("ENCODING_FROM_CPG", "SHAPEFILE");
    const bool isRaw = encoding && !said && (EQUAL(encoding, "ISO-8859-1") || !*encoding);
    if (isRaw) {
        const char* const raw[] = {"ENCODING=", nullptr};
        file.reset(GDALDataset::Open(name.data(), flags, nullptr, raw));
        if (!file)
            FailInGdal(path + u" cannot be opened"_s);
    }
    oldTexts = isRaw && toChange && hasOldTexts();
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

bool OgrDataset::hasOldTexts() const
{
    OGRLayer& layer = *file->GetLayer(0);
    layer.ResetReading();
    while (const Row row = Row(layer.GetNextFeature())) {
        for (int i = 0; i < row->GetFieldCount(); ++i) {
            QStringDecoder utf8(QStringDecoder::Utf8);
            const QString text = utf8(QByteArrayView(row->GetFieldAsString(i)));
            if (utf8.hasError())
                return true;
        }
    }
    return false;
}

QString OgrDataset::stateOfFiles() const
{
    const QFileInfo main(path);
    QString text;
    for (const QString& name : {path, main.path() + u'/' + main.completeBaseName() + u".dbf"_s,
                                main.path() + u'/' + main.completeBaseName() + u".dat"_s}) {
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
    info.system = SystemOf(file->GetLayer(0)->GetSpatialRef());
    info.fields = fields;
    info.readOnly = !isShapefile(path) && !isMapInfo(path);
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
            if (!found.feature)
                return true;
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

void OgrDataset::Create(const QString& path, const CGeoFeildList& fields, const QString& system,
                        FeatureType type)
{
    PrepareGdal();
    const bool mapInfo = isMapInfo(path);
    if (!mapInfo && !isShapefile(path))
        throw StoreError{path + u": no files of this kind can be made"_s};
    const auto folder = folderBeside(path);
    const QString aside = folder->filePath(QFileInfo(path).fileName());
    GDALDriver* driver = GetGDALDriverManager()->GetDriverByName(mapInfo ? "MapInfo File" : "ESRI Shapefile");
    CPLErrorReset();
    File made(driver ? driver->Create(aside.toUtf8().data(), 0, 0, 0, GDT_Unknown, nullptr) : nullptr);
    if (!made)
        FailInGdal(path + u" cannot be made"_s);
    OGRSpatialReference reference;
    const bool hasSystem = ReadSystem(system, reference);
    const char* const encoding[] = {mapInfo ? "ENCODING=CP936" : "ENCODING=UTF-8", nullptr};
    OGRLayer* layer = made->CreateLayer(
        QFileInfo(path).completeBaseName().toUtf8().data(), hasSystem ? &reference : nullptr,
        type == FeatureType::None ? wkbUnknown : OGRwkbGeometryType(type), const_cast<char**>(encoding));
    if (!layer)
        FailInGdal(path + u" cannot be made"_s);
    for (const CFeildDef& field : mapInfo ? withSubstitutes(fields) : WithShortNames(fields)) {
        OGRFieldDefn column(field.name.toUtf8().data(), OFTString);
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
        if (layer->CreateField(&column) != OGRERR_NONE)
            FailInGdal(u"%1: no such field can be made"_s.arg(field.name));
    }
    made.reset(); // writes it
    if (mapInfo)
        writeNames(*folder, fields);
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
        if (!QFile::copy(part.filePath(), folder->filePath(part.fileName())))
            throw StoreError{path + u" cannot be copied"_s};
    }
    open(folder->filePath(QFileInfo(path).fileName()), true);
    aside = std::move(folder);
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
            if (text.size() > longestText || (width > 0 && toGbk(fitting.toString()).size() > width))
                throw StoreError{u"%1: the text is too long"_s.arg(value.name)};
            row.SetField(column, text.data());
            break;
        }
        default:
            row.SetField(column, GIntBig(fitting.toLongLong()));
        }
    }
}

int OgrDataset::Insert(const CFeature& feature, const std::vector<FieldAttrib>& values)
{
    ++writes;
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
