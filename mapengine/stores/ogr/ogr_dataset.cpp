#include "mapengine/stores/ogr/ogr_dataset.h"

#include <cmath>
#include <deque>
#include <tuple>

#include <QFileInfo>
#include <QRegularExpression>
#include <QStringDecoder>

#include <ogrsf_frmts.h>
#include <sqlite3.h>

#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/wkb.h"
#include "mapengine/stores/engine/field_value.h"
#include "mapengine/stores/engine/store_thread.h"
#include "mapengine/stores/ogr/dbase_table.h"
#include "mapengine/stores/ogr/gdal.h"
#include "mapengine/stores/ogr/row_values.h"
#include "mapengine/stores/ogr/systems.h"
#include "mapengine/stores/ogr/vector_files.h"
#include "mapengine/stores/sqlite/spatial_functions.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

void OgrDataset::Close::operator()(GDALDataset* file) const
{
    GDALClose(file);
}

void OgrDataset::Destroy::operator()(OGRFeature* feature) const
{
    OGRFeature::DestroyFeature(feature);
}

OgrDataset::OgrDataset(const QString& path) : path(path) {}

OgrDataset::~OgrDataset() = default;

/// Tables in files of SQLite may be queries: they call functions, and may be endless. Nothing else that GDAL
/// does can be stopped.
void OgrDataset::prepareQueries()
{
    const QString driver = QString::fromUtf8(file->GetDriverName());
    if (driver != "SQLite"_L1 && driver != "GPKG"_L1)
        return;
    auto* database = static_cast<sqlite3*>(file->GetInternalHandle("SQLITE_HANDLE"));
    if (!database)
        return;
    if (!AddSpatialFunctions(database, driver == "GPKG"_L1))
        throw StoreError{path + u": "_s + QString::fromUtf8(sqlite3_errmsg(database))};
    constexpr int often = 10'000; // steps of the query
    sqlite3_progress_handler(
        database, often, [](void*) { return int(StoreThread::IsUnwanted()); }, nullptr);
}

void OgrDataset::open()
{
    // Where this fails, nothing is open: the next query must try once more, and no edit can be saved.
    file.reset();
    canAppend = false;
    const QString now = aside ? state : StateOfFiles(path);
    state.clear();
    const unsigned flags = GDAL_OF_VECTOR | (aside ? GDAL_OF_UPDATE : GDAL_OF_READONLY);
    const QString name = aside ? pathAside() : path;
    file.reset(OpenInGdal(name, flags));
    if (!file || file->GetLayerCount() == 0)
        FailInGdal(path + u" cannot be opened"_s);
    prepareQueries();
    // Without a word about the encoding GDAL takes texts for western ones. Those that are said to be of GB
    // 2312 have the letters of its successor, too.
    encoding = file->GetLayer(0)->GetMetadataItem("SOURCE_ENCODING", "SHAPEFILE");
    const char* said = file->GetLayer(0)->GetMetadataItem("ENCODING_FROM_CPG", "SHAPEFILE");
    const bool isRaw = !encoding.isNull() && !said && (encoding == "ISO-8859-1" || encoding.isEmpty());
    static const QRegularExpression codePage(
        u"^(?:ANSI|OEM) (125[0-8]|437|737|775|8[5-7]\\d|932|936|949|950)$"_s,
        QRegularExpression::CaseInsensitiveOption);
    const QString page = codePage.match(QString::fromLatin1(said)).captured(1); // GDAL knows only numbers
    if (isRaw || !page.isEmpty() || encoding == "GB2312" || encoding == "EUC-CN") {
        encoding = isRaw ? "" : page.isEmpty() ? "CP936" : "CP" + page.toLatin1();
        file.reset(OpenInGdal(name, flags, "ENCODING=" + encoding));
        if (!file)
            FailInGdal(path + u" cannot be opened"_s);
    }
    fields = readFields();
    stride = 0;
    for (int i = 0; i < file->GetLayerCount() && file->GetLayerCount() > 1; ++i) {
        OGRLayer& layer = *file->GetLayer(i);
        layer.ResetReading();
        while (const Row row = Row(layer.GetNextFeature()))
            stride = std::max(stride, int(std::min<GIntBig>(row->GetFID(), 1 << 24)) + 1);
    }
    if (aside || !StoreThread::IsUnwanted()) // else queries have ended early: the next search opens it anew
        state = now;
}

bool OgrDataset::hasOldTexts() const
{
    if (IsShapefile(path))
        return encoding.isEmpty() && !DbaseTable(TableOf(pathAside())).HasOnlyUtf8();
    if (!SaysNoEncoding(pathAside()))
        return false;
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
    return !hasNewTexts;
}

CGeoFeildList OgrDataset::readFields() const
{
    CGeoFeildList list;
    OGRFeatureDefn& columns = *file->GetLayer(0)->GetLayerDefn();
    for (int i = 0; i < columns.GetFieldCount(); ++i) {
        const OGRFieldDefn& column = *columns.GetFieldDefn(i);
        CFeildDef field;
        field.name = TextOf(column.GetNameRef());
        field.type = FieldTypeOf(column);
        field.declaredLength = column.GetWidth();
        list.push_back(field);
    }
    return list;
}

DatasetInfo OgrDataset::Describe()
{
    canAppend = false;
    if (!aside || !file)
        open(); // a copy may have put other files there
    DatasetInfo info;
    info.type = KindOf(file->GetLayer(0)->GetGeomType());
    for (int i = 0; i < file->GetLayerCount(); ++i) {
        OGRLayer& layer = *file->GetLayer(i);
        info.count += int(layer.GetFeatureCount());
        if (KindOf(layer.GetGeomType()) != info.type)
            info.type = FeatureType::None;
        OGREnvelope extent;
        if (layer.GetExtent(&extent) == OGRERR_NONE && info.count > 0)
            info.bound.UionBox({extent.MinX, extent.MinY, extent.MaxX, extent.MaxY});
    }
    const bool isEmptyTable = !aside && info.count == 0 && IsMapInfo(path);
    info.system = isEmptyTable ? SystemOfEmpty(path) : SystemOf(file->GetLayer(0)->GetSpatialRef());
    info.fields = fields;
    info.readOnly = !IsShapefile(path) && !IsMapInfo(path);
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
    canAppend = false;
    if (!query.sql.isEmpty())
        throw StoreError{u"this kind of dataset takes no queries"_s};
    if (!file || (!aside && state != StateOfFiles(path)))
        open();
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
            found.feature = FeatureOf(row);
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
            found.values.push_back(own < 0 ? QVariant() : ValueOf(row, own));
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
    return StateOfFiles(path) + QString::number(writes);
}

void OgrDataset::Begin()
{
    ++writes;
    if (!IsShapefile(path) && !IsMapInfo(path))
        throw StoreError{u"this kind of file is only read"_s};
    if (aside)
        return;
    const QString now = StateOfFiles(path);
    failedWrites = FailedWrites();
    aside = CopyFiles(path); // where this fails, the old state is still that of the open file
    state = now;
    try {
        open();
        readLimits();
    } catch (const StoreError&) {
        Rollback();
        throw;
    }
    changed.clear();
    inserted = 0;
    file->GetLayer(0)->ResetReading();
    wasEmpty = true;
    while (const Row row = Row(wasEmpty ? file->GetLayer(0)->GetNextFeature() : nullptr))
        wasEmpty = IsShapefile(path) && !row->GetGeometryRef();
}

QString OgrDataset::pathAside() const
{
    return aside->filePath(QFileInfo(path).fileName());
}

void OgrDataset::readLimits()
{
    oldTexts = hasOldTexts();
    room = IsMapInfo(path) ? RoomOf(pathAside()) : RectB();
    oneByteLetters = IsMapInfo(path) && HasOneByteLetters(pathAside());
    kindsOfColumns = DbaseTable(TableOf(pathAside())).Kinds();
    isDamaged = IsShapefile(path) && !CanTakeShapes(pathAside());
}

void OgrDataset::Commit()
{
    ++writes;
    if (!aside)
        return;
    if (changed.empty() && inserted == 0)
        return Rollback(); // the files keep their indexes
    const QString edited = pathAside();
    const auto folder = std::move(aside);
    CPLErrorReset();
    file.reset(); // writes what is left; the next query opens what is there then
    if (CPLGetLastErrorType() >= CE_Failure || FailedWrites() != failedWrites)
        FailInGdal(path + u" cannot be written"_s);
    try { // GDAL spoils what nobody has edited, and on a full disk it loses features, all without a word
        CompareFiles(path, edited, changed, inserted);
    } catch (const StoreError&) {
        if (state == StateOfFiles(path)) // else these aren't the files that were edited
            throw;
    }
    ReplaceFiles(path, *folder, state);
}

void OgrDataset::Rollback()
{
    ++writes;
    if (!aside)
        return;
    file.reset();
    aside.reset();
}

OGRLayer& OgrDataset::layerToChange()
{
    if (!aside)
        throw StoreError{u"not being edited"_s};
    if (!file)
        open();
    return *file->GetLayer(0);
}

int OgrDataset::columnOf(const FieldAttrib& value) const
{
    const int column = GetFeildIndex(fields, value.name);
    if (column < 0)
        throw StoreError{u"there is no field \"%1\""_s.arg(value.name)};
    return column;
}

qsizetype OgrDataset::sizeInMapInfo(const QString& text) const
{
    return oneByteLetters ? text.size() : toGbk(text).size();
}

QByteArray OgrDataset::bytesOf(const QString& text, int column) const
{
    const CFeildDef& field = fields[size_t(column)];
    // GDAL takes all that are no numbers and days for texts: yes and no, numbers in bytes, places of notes.
    const bool isText = field.type == FeildType::Char && column < kindsOfColumns.size();
    const char kind = isText ? kindsOfColumns[column] : 'C';
    const bool isYesOrNo = kind == 'L' && text.size() == 1 && u"TtFfYyNn?"_s.contains(text);
    if (kind != 'C' && !isYesOrNo && !text.isEmpty())
        throw StoreError{u"%1: the field cannot hold \"%2\""_s.arg(field.name, text)};
    const QByteArray plain = oldTexts ? toGbk(text) : text.toUtf8();
    const QByteArray bytes = encoding.isEmpty() ? plain : Recoded(plain, "UTF-8", encoding);
    if (oldTexts ? fromGbk(bytes) != text : !encoding.isEmpty() && Recoded(bytes, encoding, "UTF-8") != plain)
        throw StoreError{u"%1: the file has no letters for \"%2\""_s.arg(field.name, text)};
    // Shapefiles widen the field; MapInfo files would cut the text.
    const bool isCut = IsMapInfo(path) && field.type == FeildType::Char && field.declaredLength > 0;
    if ((IsMapInfo(path) ? sizeInMapInfo(text) : bytes.size()) > (isCut ? field.declaredLength : longestText))
        throw StoreError{u"%1: the text is too long"_s.arg(field.name)};
    return bytes;
}

std::map<int, QByteArray> OgrDataset::bytesInTable(const std::vector<FieldAttrib>& values) const
{
    std::map<int, QByteArray> all;
    qsizetype more = 0; // in each row: columns become wider
    for (const FieldAttrib& value : values) {
        const int column = columnOf(value);
        const CFeildDef& field = fields[size_t(column)];
        const OGRFieldDefn& definition = *file->GetLayer(0)->GetLayerDefn()->GetFieldDefn(column);
        const QVariant fitting = FitValue(value.value, field);
        QByteArray& bytes = all[column];
        if (fitting.isValid())
            bytes = field.type == FeildType::Char ? bytesOf(fitting.toString(), column)
                                                  : BytesOf(fitting, definition);
        if (bytes.size() <= definition.GetWidth())
            continue;
        more += bytes.size() - definition.GetWidth();
        if (!DbaseTable(TableOf(pathAside())).CanGrow(more))
            throw StoreError{u"%1: the value is too long"_s.arg(field.name)};
    }
    return all;
}

void OgrDataset::setValues(OGRFeature& row, const std::vector<FieldAttrib>& values) const
{
    if (IsShapefile(path))
        bytesInTable(values); // or they are refused
    for (const FieldAttrib& value : values) {
        const int column = columnOf(value);
        const CFeildDef& field = fields[size_t(column)];
        const QVariant fitting = FitValue(value.value, field);
        if (!fitting.isValid()) {
            row.SetFieldNull(column);
            continue;
        }
        if (fitting.typeId() == QMetaType::QString) {
            const QByteArray bytes = bytesOf(fitting.toString(), column);
            const bool isEncodedByGdal = !encoding.isEmpty();
            row.SetField(column, isEncodedByGdal ? fitting.toString().toUtf8().data() : bytes.data());
            if (!row.IsFieldSetAndNotNull(column))
                throw StoreError{u"%1: \"%2\" is no time"_s.arg(field.name, fitting.toString())};
            continue;
        }
        if (fitting.typeId() == QMetaType::Double) {
            row.SetField(column, fitting.toDouble());
            continue;
        }
        row.SetField(column, GIntBig(fitting.toLongLong()));
        if (row.GetFieldAsInteger64(column) != fitting.toLongLong())
            throw StoreError{
                u"%1: the field cannot hold the number %2"_s.arg(field.name, fitting.toString())};
    }
}

void OgrDataset::compareWithFile(const OGRFeature& row)
{
    const Row stored(layerToChange().GetFeature(row.GetFID()));
    for (int i = 0; i < row.GetFieldCount(); ++i) {
        if (row.IsFieldSetAndNotNull(i) && !(stored && IsSameValue(row, *stored, i, IsShapefile(path))))
            throw StoreError{u"%1: the file cannot hold \"%2\""_s.arg(fields[size_t(i)].name,
                                                                      TextOf(row.GetFieldAsString(i)))};
    }
}

void OgrDataset::makeFitFor(const CFeature& feature, const std::vector<FieldAttrib>& values)
{
    if (IsMapInfo(path) && !canAppend)
        file.reset(); // after reading others GDAL writes the corners of new ones over theirs
    // Solids are of an unknown kind, too.
    if (wasEmpty && IsShapefile(path) && layerToChange().GetGeomType() == wkbUnknown) {
        const auto say = [this](FeatureType kind) {
            file.reset(); // or it would not see it
            SayKind(pathAside(), kind);
        };
        say(feature.GetType());
        undo.push_back([say] { say(FeatureType::None); });
    }
    const RectB place = feature.GetEnvelope();
    const auto fits = [&] {
        return !room.valid || !place.valid ||
               (room.ptInRect({place.minX, place.minY}) && room.ptInRect({place.maxX, place.maxY}));
    };
    if (!fits() && wasEmpty && SystemOf(layerToChange().GetSpatialRef()).isEmpty())
        makeRoomFor(place);
    if (!fits())
        throw StoreError{u"it lies outside of what the file can hold"_s};
    if (!wasEmpty || !room.valid)
        return; // shapefiles widen their fields themselves
    for (const FieldAttrib& value : values) {
        const int column = GetFeildIndex(fields, value.name);
        if (column < 0 || fields[size_t(column)].type != FeildType::Char)
            continue;
        const CFeildDef& field = fields[size_t(column)];
        const qsizetype size = sizeInMapInfo(FitValue(value.value, field).toString());
        if (size > field.declaredLength && size <= longestText)
            makeAnew(room, column);
    }
}

void OgrDataset::makeRoomFor(const RectB& place)
{
    // The more room, the less exact are all places in it: one that was mistyped must not move the others.
    constexpr double metres = 1e8, degrees = 1e4; // metres may begin with the number of a zone
    OGREnvelope there;
    const bool isKnown = inserted > 1 && layerToChange().GetExtent(&there) == OGRERR_NONE;
    const bool inDegrees = isKnown && (there.MinX < there.MaxX || there.MinY < there.MaxY) &&
                           std::max(-there.MinX, there.MaxX) <= 360 &&
                           std::max(-there.MinY, there.MaxY) <= 90;
    double reach = 0;
    for (const double edge : {place.minX, place.minY, place.maxX, place.maxY})
        reach = std::max(reach, std::abs(edge));
    if (reach > (inDegrees ? degrees : metres))
        return;
    const double side = std::min(2 * reach, metres);
    makeAnew(RectB(-side, side, side, -side));
}

void OgrDataset::makeAnew(const RectB& newRoom, int widened)
{
    OGRLayer& old = layerToChange();
    std::deque<OGRFieldDefn> columns;
    for (int i = 0; i < old.GetLayerDefn()->GetFieldCount(); ++i)
        columns.emplace_back(old.GetLayerDefn()->GetFieldDefn(i));
    if (widened >= 0)
        columns[size_t(widened)].SetWidth(longestText);
    auto folder = MakeFiles(path, fields, columns, old.GetSpatialRef(), wkbUnknown, newRoom);
    const File before = std::move(file);
    aside.swap(folder);
    open();
    readLimits();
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

bool OgrDataset::createRow(OGRFeature& row)
{
    OGRLayer& layer = layerToChange();
    std::map<int, int> declared;
    const auto declare = [&layer](int column, int decimals) {
        OGRFieldDefn other(layer.GetLayerDefn()->GetFieldDefn(column));
        other.SetPrecision(decimals);
        return layer.AlterFieldDefn(column, &other, ALTER_WIDTH_PRECISION_FLAG) == OGRERR_NONE;
    };
    for (int i = 0; i < row.GetFieldCount() && IsShapefile(path); ++i) {
        const OGRFieldDefn& column = *row.GetFieldDefnRef(i);
        if (column.GetType() != OFTReal || !row.IsFieldSetAndNotNull(i))
            continue;
        const int before = column.GetPrecision(), needed = DecimalsOf(row.GetFieldAsDouble(i), column);
        if (needed != before && declare(i, needed))
            declared[i] = before;
    }
    bool done = layer.CreateFeature(&row) == OGRERR_NONE;
    for (const auto& [column, decimals] : declared)
        done = declare(column, decimals) && done;
    return done;
}

int OgrDataset::Insert(const CFeature& feature, const std::vector<FieldAttrib>& values)
{
    ++writes;
    if (!feature.GetEnvelope().valid)
        throw StoreError{u"a feature without a place"_s};
    if (isDamaged)
        throw StoreError{path + u" is damaged: it takes no new features"_s};
    makeFitFor(feature, values);
    OGRLayer& layer = layerToChange();
    if (IsShapefile(path) && fields.empty()) { // GDAL adds no rows to a table without columns
        OGRFieldDefn number("FID", OFTInteger);
        if (layer.CreateField(&number) != OGRERR_NONE)
            FailInGdal(u"refused"_s);
        fields = readFields();
    }
    const Row row(OGRFeature::CreateFeature(layer.GetLayerDefn()));
    // GDAL would take areas for lines, and the parts of a MapInfo file's multipoint for features of their
    // own.
    const bool isTakenApart =
        feature.GetType() == FeatureType::MultiPoint || feature.GetType() == FeatureType::Collection;
    const FeatureType kind = IsShapefile(path) ? KindOf(layer.GetGeomType())
                             : isTakenApart    ? FeatureType::Point
                                               : FeatureType::None;
    const auto fitting = AsKind(feature, kind);
    if (!fitting)
        throw StoreError{u"another kind of geometry than the file holds"_s};
    const QByteArray wkb = ToWkb(*fitting);
    OGRGeometry* geometry = nullptr;
    CPLErrorReset();
    if (OGRGeometryFactory::createFromWkb(wkb.data(), layer.GetSpatialRef(), &geometry, size_t(wkb.size())) !=
        OGRERR_NONE)
        FailInGdal(u"no geometry that these files can hold"_s);
    row->SetGeometryDirectly(geometry);
    setValues(*row, values);
    if (!createRow(*row)) {
        const auto takeBackValues = [this] {
            const Row rest(OGRFeature::CreateFeature(layerToChange().GetLayerDefn()));
            canAppend = false;
            if (layerToChange().CreateFeature(rest.get()) == OGRERR_NONE)
                std::ignore = layerToChange().DeleteFeature(rest->GetFID()); // or the edit can't be saved
        };
        if (IsMapInfo(path)) // GDAL has written its values: unless they go, the next feature is not whole
            undo.push_back(takeBackValues);
        FailInGdal(u"refused"_s);
    }
    ++inserted;
    undo.push_back([this, id = row->GetFID()] {
        --inserted; // where this fails, the edit can't be saved
        if (IsShapefile(path)) {
            // GDAL would only mark it, or drop all that others have marked: the next ones had other ids.
            file.reset();
            RemoveLastRow(pathAside());
        } else if (layerToChange().DeleteFeature(id) != OGRERR_NONE) {
            FailInGdal(u"an edit cannot be taken back"_s);
        }
    });
    compareWithFile(*row);
    canAppend = true;
    return int(row->GetFID());
}

void OgrDataset::UpdateAttribute(int id, const std::vector<FieldAttrib>& values)
{
    ++writes;
    canAppend = false;
    OGRLayer& layer = layerToChange();
    int layerIndex = 0;
    const Row row = find(id, layerIndex);
    if (!row || layerIndex)
        throw StoreError{u"there is no feature %1"_s.arg(id)};
    if (IsShapefile(path))
        return replaceValues(id, values);
    const std::shared_ptr<OGRFeature> before(row->Clone(), Destroy());
    before->SetStyleString(row->GetStyleString()); // which a clone lacks
    setValues(*row, values);
    undo.push_back([this, before] { // also when it is refused: GDAL has written the values before that one
        if (layerToChange().SetFeature(before.get()) != OGRERR_NONE)
            FailInGdal(u"an edit cannot be taken back"_s);
    });
    CPLErrorReset();
    if (layer.SetFeature(row.get()) != OGRERR_NONE)
        FailInGdal(u"refused"_s);
    compareWithFile(*row);
    for (const FieldAttrib& value : values)
        changed.insert({id, columnOf(value)});
}

void OgrDataset::replaceValues(int id, const std::vector<FieldAttrib>& values)
{
    OGRLayer& layer = layerToChange();
    const std::map<int, QByteArray> all = bytesInTable(values);
    for (const auto& [column, bytes] : all) {
        OGRFieldDefn wider(layer.GetLayerDefn()->GetFieldDefn(column));
        if (bytes.size() <= wider.GetWidth())
            continue;
        wider.SetWidth(int(bytes.size()));
        if (layer.AlterFieldDefn(column, &wider, ALTER_WIDTH_PRECISION_FLAG) != OGRERR_NONE)
            FailInGdal(path + u" cannot be written"_s);
    }
    const auto replace = [this, id](int column, const QByteArray& bytes) {
        file.reset(); // or it would not see them
        return DbaseTable(TableOf(pathAside()), QIODevice::ReadWrite).Replace(id, column, bytes);
    };
    for (const auto& [column, bytes] : all) {
        const QByteArray before = replace(column, bytes);
        undo.push_back([=, column = column] { replace(column, before); });
        changed.insert({id, column});
    }
}

void OgrDataset::EndStep(bool keep)
{
    ++writes;
    while (!keep && !undo.empty()) {
        const auto takeBack = std::move(undo.back());
        undo.pop_back();
        CPLErrorReset();
        takeBack();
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
