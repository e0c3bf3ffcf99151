#include "mapengine/stores/sql/sql_dataset.h"

#include "mapengine/map/core/free_names.h"
#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/wkb.h"
#include "mapengine/stores/engine/field_value.h"

using namespace Qt::StringLiterals;

template <typename Work>
auto SqlDataset::use(Work work)
{
    try {
        return work(database->Get());
    } catch (const StoreError& error) {
        if (error.lost)
            database->Forget();
        throw;
    }
}

void SqlDataset::ask(const SqlDatabase::Work& work)
{
    use([&](ISqlConnection&) { database->Read(work); });
}

void SqlDataset::describe(const SqlDatabase::Work& work)
{
    use([&](ISqlConnection&) { database->Describe(work); });
}

SqlDataset::SqlDataset(std::shared_ptr<SqlDatabase> ownDatabase, const QString& name)
    : database(std::move(ownDatabase)), dialect(*database->dialect)
{
    describe([&](ISqlConnection& connection) { read(connection, name); });
}

void SqlDataset::read(ISqlConnection& connection, const QString& name)
{
    SqlTable now = dialect.Read(connection, name);
    if (now.name.isEmpty())
        throw StoreError{u"there is no dataset \"%1\""_s.arg(name)};
    if (!now.ownSystem.isEmpty() && now.srid == 0) { // its last rows may have gone
        now.srid = table.srid;
        now.system = table.system;
    }
    table = std::move(now);
}

QString SqlDataset::GetState()
{
    QString state;
    ask([&state](ISqlConnection& connection) { state = connection.GetState(); });
    return state;
}

SqlDataset::~SqlDataset()
{
    try {
        database->Rollback(this);
    } catch (const StoreError&) {
        database->Forget();
    }
}

std::shared_ptr<IDataset> SqlDataset::OpenAgain()
{
    return std::make_shared<SqlDataset>(std::make_shared<SqlDatabase>(database->dialect), table.name);
}

void SqlDataset::Begin()
{
    if (!table.hasUniqueIds)
        throw StoreError{u"\"%1\" is only shown: it has no column of unique whole numbers"_s.arg(table.name)};
    database->Begin(this);
    struct : IRowSink
    {
        void Begin(const CGeoFeildList&) override {}
        bool Add(FoundRow) override { return false; }
    } nothing;
    DatasetQuery forNothing;
    forNothing.ids = {-1};
    try {
        Find(forNothing, nothing); // notices when a column has gone
    } catch (const StoreError&) {
        database->Leave(this);
        throw;
    }
}

DatasetInfo SqlDataset::Describe()
{
    DatasetInfo info;
    describe([&](ISqlConnection& connection) {
        read(connection, table.name);
        info.count = connection.GetValue(u"SELECT count(*) FROM "_s + Quoted(table.name)).toInt();
        if (info.count > 0)
            info.bound = dialect.GetBound(connection, table);
    });
    info.type = table.type;
    info.system = table.system;
    info.fields = table.fields;
    info.readOnly = dialect.IsReadOnly() || !table.hasUniqueIds;
    return info;
}

const CFeildDef& SqlDataset::fieldOf(const QString& name) const
{
    const int index = GetFeildIndex(table.fields, name);
    if (index < 0)
        throw StoreError{u"there is no field \"%1\""_s.arg(name)};
    return table.fields[size_t(index)];
}

// Reading

namespace {

std::unique_ptr<CFeature> makeFeature(const ISqlRows& rows, int shape, int id, int externData, int level)
{
    auto feature = FromWkb(rows.GetBytes(shape));
    if (!feature)
        return nullptr;
    if (externData >= 0)
        feature->SetExternData(rows.GetBytes(externData));
    if (id >= 0)
        feature->SetGraphID(IdOf(rows.GetValue(id)));
    if (level >= 0)
        feature->zLevel = rows.GetValue(level).toInt();
    feature->GetEnvelope(); // here, where nobody waits for it
    return feature;
}

} // namespace

void SqlDataset::Find(const DatasetQuery& query, IRowSink& sink)
{
    if (!query.sql.isEmpty()) {
        const auto find = [&](ISqlConnection& connection) { findBySql(connection, query, sink); };
        if (query.changes)
            use([&](ISqlConnection&) { database->Change(this, find); });
        else
            ask(find);
        return;
    }
    CGeoFeildList fields;
    std::copy_if(table.fields.begin(), table.fields.end(), std::back_inserter(fields),
                 [&query](const CFeildDef& field) {
                     return !query.fields || query.fields->contains(field.name, Qt::CaseInsensitive);
                 });
    sink.Begin(fields);
    const auto find = [&](ISqlConnection& connection) { findOwn(connection, fields, query, sink); };
    const QStringList columns = columnsOf(fields, query.withShapes);
    try {
        ask(find);
    } catch (const StoreError& error) {
        if (error.lost || error.later || error.stopped)
            throw;
        // Somebody may have dropped a column: the query goes on without it.
        describe([this](ISqlConnection& connection) { read(connection, table.name); });
        if (columnsOf(fields, query.withShapes) == columns)
            throw;
        ask(find);
    }
}

QString SqlDataset::idIn(std::span<const int> ids) const
{
    if (table.gid.isEmpty())
        return u"1=0"_s;
    QStringList texts;
    for (const int id : ids)
        texts << QString::number(id);
    return Quoted(table.gid) + u" IN ("_s + texts.join(u',') + u')';
}

QStringList SqlDataset::columnsOf(const CGeoFeildList& fields, bool withShapes) const
{
    const auto own = [](const QString& name, bool wanted = true) {
        return name.isEmpty() || !wanted ? u"NULL"_s : Quoted(name);
    };
    QStringList columns = {withShapes ? dialect.ToWkb(Quoted(table.geometry)) : u"NULL"_s, own(table.gid),
                           own(table.externData, withShapes), own(table.level, withShapes)};
    for (const CFeildDef& field : fields) {
        const int index = GetFeildIndex(table.fields, field.name);
        columns << (index < 0 ? u"NULL"_s : table.select[size_t(index)]);
    }
    return columns;
}

void SqlDataset::findOwn(ISqlConnection& connection, const CGeoFeildList& fields, const DatasetQuery& query,
                         IRowSink& sink) const
{
    const QStringList columns = columnsOf(fields, query.withShapes);
    const int firstField = int(columns.size()) - int(fields.size());
    const QString select =
        u"SELECT "_s + columns.join(u',') + u" FROM "_s + Quoted(table.name) + u" WHERE "_s;
    std::vector<QString> conditions;
    if (query.ids) {
        constexpr size_t some = 500;
        for (size_t first = 0; first < query.ids->size(); first += some) {
            const size_t count = std::min(some, query.ids->size() - first);
            conditions.push_back(idIn(std::span(*query.ids).subspan(first, count)));
        }
    } else if (query.box) {
        constexpr double margin = 0.0001; // features on the edge of the box belong to it
        RectB box = *query.box;
        box.Inflate(margin, margin);
        conditions.push_back(dialect.InBox(table, box));
    } else
        conditions.push_back(u"1=1"_s);
    for (const QString& condition : conditions) {
        const auto rows =
            connection.Query(select + condition + u' ' + dialect.Translate(query.condition, table));
        while (rows->Next()) {
            FoundRow row;
            row.id = IdOf(rows->GetValue(1));
            if (query.withShapes && !(row.feature = makeFeature(*rows, 0, 1, 2, 3)) && !query.withUnreadable)
                continue;
            for (int i = 0; i < int(fields.size()); ++i)
                row.values.push_back(rows->GetValue(firstField + i));
            if (!sink.Add(std::move(row)))
                return;
        }
    }
}

void SqlDataset::findBySql(ISqlConnection& connection, const DatasetQuery& query, IRowSink& sink) const
{
    QString sql = query.newColumns.isEmpty() ? dialect.Translate(query.sql.trimmed(), table)
                                             : dialect.InsertTelling(query.sql.trimmed(), query.newColumns);
    if (query.withShapes) {
        if (!sql.startsWith(u"select "_s, Qt::CaseInsensitive))
            throw StoreError{u"not a query for features"_s};
        // With a column before it, some databases want to know whose "everything" is meant.
        if (const qsizetype all = sql.indexOf(u'*'); all >= 0 && sql.left(all).trimmed().size() == 6)
            sql.insert(all, Quoted(table.name) + u'.');
        sql.insert(7, dialect.ToWkb(Quoted(table.geometry)) + u" AS the_geo_wkb,"_s);
    }
    const auto rows = connection.Query(sql);
    int shape = -1, id = -1, externData = -1, level = -1;
    CGeoFeildList fields;
    std::vector<int> columns;
    for (int i = 0; i < rows->GetColumnCount(); ++i) {
        const QString name = rows->GetName(i);
        const auto is = [&name](const QString& own) { return name.compare(own, Qt::CaseInsensitive) == 0; };
        if (is(u"the_geo_wkb"_s))
            shape = i;
        else if (is(u"externdata"_s))
            externData = i;
        else if (is(u"ZLEVEL"_s))
            level = i;
        else if (!is(table.geometry)) {
            if (is(table.gid))
                id = i;
            CFeildDef field;
            field.name = name;
            field.type = rows->GetType(i);
            fields.push_back(field);
            columns.push_back(i);
        }
    }
    sink.Begin(fields);
    while (rows->Next()) {
        FoundRow row;
        if (id >= 0)
            row.id = IdOf(rows->GetValue(id));
        if (query.withShapes && !(row.feature = makeFeature(*rows, shape, id, externData, level)))
            continue;
        for (const int column : columns)
            row.values.push_back(rows->GetValue(column));
        if (!sink.Add(std::move(row)))
            return;
    }
}

// Writing

void SqlDataset::assign(Assignment& all, const CFeature& feature) const
{
    if (!feature.GetEnvelope().valid)
        throw StoreError{u"a feature without a place"_s};
    std::unique_ptr<CFeature> fitting;
    if (table.type != FeatureType::None && feature.GetType() != table.type) {
        fitting = AsKind(feature, table.type);
        // Some databases undo the whole edit when they find out themselves.
        if (!fitting)
            throw StoreError{u"another kind of geometry"_s};
    }
    if (auto arranged = dialect.Arranged(fitting ? *fitting : feature))
        fitting = std::move(arranged);
    const CFeature& stored = fitting ? *fitting : feature;
    const auto add = [&](const QString& column, QVariant value) {
        if (column.isEmpty())
            return;
        all.columns << Quoted(column);
        all.values.push_back(std::move(value));
    };
    add(table.geometry, ToWkb(stored));
    add(table.externData, stored.GetExternData());
    add(table.level, qint64(feature.zLevel));
    for (const FieldAttrib& extra : dialect.ExtraValues(feature))
        add(extra.name, extra.value);
}

void SqlDataset::assign(Assignment& all, const std::vector<FieldAttrib>& values, int id) const
{
    for (const FieldAttrib& value : values) {
        const CFeildDef& field = fieldOf(value.name);
        const auto whole = past.Find(id, field.name, value.value);
        all.columns << Quoted(field.name);
        all.values.push_back(whole ? *whole : FitValue(value.value, field));
    }
}

std::vector<FieldAttrib> SqlDataset::stored(const std::vector<FieldAttrib>& values) const
{
    std::vector<FieldAttrib> some;
    std::copy_if(values.begin(), values.end(), std::back_inserter(some), [this](const FieldAttrib& value) {
        return !table.computed.contains(value.name, Qt::CaseInsensitive);
    });
    return some;
}

SqlDataset::Assignment SqlDataset::rowOf(const CFeature& feature,
                                         const std::vector<FieldAttrib>& values) const
{
    const int id = feature.GetGraphID();
    Assignment all;
    assign(all, feature);
    all.srid = past.FindSrid(id).value_or(table.srid);
    QVariant& shape = all.values.front();
    if (const auto whole = past.Find(id, table.geometry, shape))
        shape = *whole;
    else if (table.hasHeights) // some databases undo the whole edit when they find out themselves
        throw StoreError{u"the shapes of this dataset have heights"_s};
    assign(all, stored(values), id);
    return all;
}

std::pair<QStringList, std::vector<QVariant>> SqlDataset::bind(const Assignment& all, bool isNew) const
{
    QStringList texts;
    std::vector<QVariant> bound;
    for (size_t i = 0; i < all.values.size(); ++i) {
        if (!all.values[i].isValid()) { // what is bound has a type, which some databases hold against it
            texts << u"NULL"_s;
            continue;
        }
        bound.push_back(all.values[i]);
        const QString text = dialect.Placeholder(int(bound.size()));
        texts << (all.columns[qsizetype(i)] != Quoted(table.geometry) ? text
                  : isNew                                             ? dialect.FromWkb(text, all.srid)
                                                                      : dialect.NewShape(text, table));
    }
    return {texts, bound};
}

int SqlDataset::Insert(const CFeature& feature, const std::vector<FieldAttrib>& values)
{
    return use([&](ISqlConnection& connection) {
        const Assignment all = rowOf(feature, values);
        const auto [texts, bound] = bind(all, true);
        const int id = dialect.Insert(connection, table, all.columns, texts, bound, feature.GetGraphID());
        if (id == -1)
            throw StoreError{u"the ids of this dataset are used up"_s};
        return id;
    });
}

bool SqlDataset::InsertMany(const std::vector<StoredFeature>& features)
{
    return use([&](ISqlConnection& connection) {
        QStringList columns;
        std::vector<std::vector<QVariant>> rows;
        for (const StoredFeature& each : features) {
            Assignment all = rowOf(*each.feature, each.values);
            if (all.srid != table.srid)
                return false;
            if (each.feature->GetGraphID() != -1) {
                all.columns << Quoted(table.gid);
                all.values.push_back(qint64(each.feature->GetGraphID()));
            }
            columns = all.columns;
            rows.push_back(std::move(all.values));
        }
        return dialect.InsertRows(connection, table, columns, rows);
    });
}

void SqlDataset::InsertRecord(const std::vector<FieldAttrib>& values)
{
    use([&](ISqlConnection& connection) {
        Assignment all;
        std::vector<FieldAttrib> own;
        int id = -1;
        for (const FieldAttrib& value : stored(values)) {
            if (value.name.compare(table.gid, Qt::CaseInsensitive) == 0)
                id = value.value.toInt();
            else
                own.push_back(value);
        }
        assign(all, own, id);
        const auto [texts, bound] = bind(all, true);
        dialect.Insert(connection, table, all.columns, texts, bound, id);
    });
}

void SqlDataset::update(Assignment all, int id)
{
    use([&](ISqlConnection& connection) {
        const QString where = u" WHERE "_s + Quoted(table.gid) + u'=' + QString::number(id);
        auto rows = PastRows::Read(connection, table, where + dialect.LockText());
        if (rows.size() != 1)
            throw StoreError{u"there is no feature %1"_s.arg(id)};
        PastRows::Row& row = rows.front().second;
        if (const auto shape = row.columns.find(table.geometry);
            shape != row.columns.end() && all.columns.contains(Quoted(table.geometry))) {
            if (all.values.front() != shape->second.known)
                throw StoreError{u"feature %1 has heights, which would be lost"_s.arg(id)};
            all.values.front() = shape->second.whole;
        }
        past.Keep(id, std::move(row));
        const auto [texts, bound] = bind(all, false);
        QStringList parts;
        for (qsizetype i = 0; i < all.columns.size(); ++i)
            parts << all.columns[i] + u'=' + texts[i];
        if (!parts.isEmpty())
            connection.Execute(u"UPDATE "_s + Quoted(table.name) + u" SET "_s + parts.join(u',') + where,
                               bound);
    });
}

void SqlDataset::Update(const CFeature& feature)
{
    Assignment all;
    assign(all, feature);
    update(all, feature.GetGraphID());
}

void SqlDataset::UpdateAttribute(int id, const std::vector<FieldAttrib>& values)
{
    Assignment all;
    assign(all, values, id);
    update(all, id);
}

void SqlDataset::Remove(const std::vector<int>& ids)
{
    use([&](ISqlConnection& connection) {
        const QString where = u" WHERE "_s + idIn(ids);
        auto rows = PastRows::Read(connection, table, where + dialect.LockText());
        if (rows.size() != ids.size())
            throw StoreError{u"there is no such feature"_s};
        for (auto& [id, row] : rows)
            past.Keep(id, std::move(row));
        connection.Execute(u"DELETE FROM "_s + Quoted(table.name) + where);
    });
}

void SqlDataset::RemoveAll()
{
    Execute(u"DELETE FROM "_s + Quoted(table.name));
}

void SqlDataset::Execute(const QString& sql)
{
    use([&](ISqlConnection& connection) { connection.Execute(sql); });
}

// What the table is

void SqlDataset::SetSystem(const QString& definition)
{
    use([&](ISqlConnection& connection) {
        dialect.SetSystem(connection, table, definition);
        read(connection, table.name);
    });
}

CGeoFeildList SqlDataset::AddFeild(const CFeildDef& field)
{
    if (!IsPlainName(field.name))
        throw StoreError{u"\"%1\" cannot be the name of a field"_s.arg(field.name)};
    return use([&](ISqlConnection& connection) {
        connection.Execute(u"ALTER TABLE "_s + Quoted(table.name) + dialect.AddColumn() +
                           dialect.ColumnType(field));
        read(connection, table.name);
        return table.fields;
    });
}

CGeoFeildList SqlDataset::DeleteFeild(const QString& name)
{
    const CFeildDef field = fieldOf(name);
    return use([&](ISqlConnection& connection) {
        if (field.index)
            dialect.DropIndex(connection, table, field.name);
        connection.Execute(u"ALTER TABLE "_s + Quoted(table.name) + u" DROP COLUMN "_s + Quoted(field.name));
        read(connection, table.name);
        return table.fields;
    });
}

void SqlDataset::BuildSpatialIndex()
{
    use([&](ISqlConnection& connection) { dialect.BuildSpatialIndex(connection, table); });
}

void SqlDataset::BuildIndex(const QString& name)
{
    const CFeildDef& field = fieldOf(name);
    Execute(u"CREATE INDEX "_s + Quoted(dialect.IndexName(table, field.name)) + u" ON "_s +
            Quoted(table.name) + u" ("_s + Quoted(field.name) + u')');
}

void SqlDataset::RemoveIndex(const QString& name)
{
    const CFeildDef& field = fieldOf(name);
    use([&](ISqlConnection& connection) { dialect.DropIndex(connection, table, field.name); });
}

void SqlDataset::BuildFullTextIndex(const QString& name)
{
    const CFeildDef& field = fieldOf(name);
    use([&](ISqlConnection& connection) { dialect.BuildFullTextIndex(connection, table, field.name); });
}
