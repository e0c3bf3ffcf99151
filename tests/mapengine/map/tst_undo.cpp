// Changes to features are taken back and made again, whatever stores and hosts do meanwhile.

#include <random>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/mem_data_provider.h"
#include "mapengine/map/editing/edit_commands.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

/// Keeps attributes and records, too, and can refuse one of the next writes.
class Store : public CGeoMemDataProvider
{
public:
    Store() { BuildRTreeSpatialIndex(); }

    bool InsertElement(CFeature& feature, const std::vector<FieldAttrib>& given) override
    {
        if (!writes() || !CGeoMemDataProvider::InsertElement(feature))
            return false;
        for (const FieldAttrib& attribute : given)
            values[feature.GetGraphID()] = attribute.value;
        return true;
    }
    bool UpdateFeature(const CFeature& feature) override
    {
        return GetFeaturePtrById(feature.GetGraphID()) && writes() &&
               CGeoMemDataProvider::UpdateFeature(feature);
    }
    bool UpdateAttribute(int id, const std::vector<FieldAttrib>& given) override
    {
        if (!GetFeaturePtrById(id) || !writes())
            return false;
        values[id] = given[0].value;
        return true;
    }
    bool RemoveFeature(int id) override
    {
        if (!GetFeaturePtrById(id) || !writes())
            return false;
        values.erase(id);
        return CGeoMemDataProvider::RemoveFeature(id);
    }
    bool InsertRecord(const std::vector<FieldAttrib>& record) override
    {
        if (!writes())
            return false;
        records << record[0].value.toString();
        return true;
    }
    /// "+text" adds a record, "-text" removes it.
    bool ExecSql(const QString& sql) override
    {
        if (!writes())
            return false;
        if (sql.startsWith(u'+'))
            records << sql.mid(1);
        else
            records.removeOne(sql.mid(1));
        return true;
    }
    CGeoDataSets GetFeatureById(const std::vector<int>& ids) override
    {
        return CGeoDataSets(std::make_unique<Rows>(CGeoMemDataProvider::GetFeatureById(ids), *this));
    }

    /// All that it has.
    QStringList content()
    {
        QStringList all;
        for (const int id : GetAllFeatureId()) {
            const CFeature& feature = *GetFeaturePtrById(id);
            QString exact;
            feature.ForEachVertex(
                [&](const PointD& point) { exact += u"%1 %2,"_s.arg(point.x, 0, 'a').arg(point.y, 0, 'a'); });
            all << u"%1: %2 %3 %4"_s.arg(id)
                       .arg(exact)
                       .arg(feature.symbolStyle.LineWidth)
                       .arg(values[id].toString());
        }
        all.sort();
        QStringList rows = records;
        rows.sort();
        return all + rows;
    }

    const QStringList& GetRecords() const { return records; }

    int refused = 0; ///< the write of that number from now on; 0: none

private:
    class Rows : public CWrappingVisitor
    {
    public:
        Rows(CGeoDataSets rows, Store& store) : CWrappingVisitor(std::move(rows)), store(store) {}
        const CFeature* GetNext() override { return inner.GetNext(); }
        const CGeoFeildList& GetFeildList() const override
        {
            static const CGeoFeildList fields{{.name = u"name"_s}};
            return fields;
        }
        QVariant GetFeildValue(int) const override { return store.values[GetFeatureId()]; }

    private:
        Store& store;
    };

    bool writes() { return refused == 0 || --refused > 0; }

    std::map<int, QVariant> values;
    QStringList records;
};

/// A record as a query finds it.
class Record : public IVisitor
{
public:
    explicit Record(const QString& text) : text(text) {}
    const CFeature* GetNext() override { return nullptr; }
    bool FetchNext() override { return false; }
    void Rewind() override {}
    const CFeature* GetCur() override { return nullptr; }
    int GetFeatureId() const override { return -1; }
    const CGeoFeildList& GetFeildList() const override
    {
        static const CGeoFeildList fields{{.name = u"name"_s}};
        return fields;
    }
    QVariant GetFeildValue(int) const override { return text; }

private:
    QString text;
};

struct Edited
{
    Edited()
    {
        auto provider = std::make_shared<Store>();
        store = provider.get();
        layer = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoVectLayer>(map, u"layer"_s));
        layer->SetDataProvider(provider);
    }
    int add(const PointD& place)
    {
        CGeoPolyLine line(CCoordSequence({place, {place.x + 0.1, place.y + 1e-3}}));
        layer->AddFeature(line, {{u"name"_s, FeildType::Char, u"new"_s}});
        return line.GetGraphID();
    }
    std::unique_ptr<CFeature> copy(int id) const { return store->GetFeaturePtrById(id)->Clone(); }

    MapOnPaper map{{400, 400}};
    CUnReDoManager& steps = map.GetUnReManager();
    CGeoVectLayer* layer;
    Store* store;
};

} // namespace

class UndoTest : public Test
{
    Q_OBJECT

private slots:
    void anyChanges();
    void refusedBatchIsPutBack();
    void whatIsGoneNeedsNothing();
    void stepsEndWithTheirData();
};

/// Random changes of all kinds; undo and redo lead through the same contents again.
void UndoTest::anyChanges()
{
    const unsigned seed = qEnvironmentVariableIsSet("DUNMARROW_SEED")
                              ? qEnvironmentVariable("DUNMARROW_SEED").toUInt()
                              : std::random_device()();
    qInfo("seed %u", seed);
    std::mt19937 random(seed);
    const auto below = [&](size_t limit) { return int(random() % limit); };
    const auto place = [&] { return PointD(below(1000) * 0.1, below(1000) * 0.01); };

    Edited edited;
    CGeoVectLayer& layer = *edited.layer;
    Store& store = *edited.store;
    for (int i = 0; i < 5; ++i)
        edited.add(place());

    const auto change = [&](int kind) -> std::unique_ptr<CGeoCommand> {
        const std::vector<int> ids = store.GetAllFeatureId();
        const QString text = QString::number(random());
        if (kind >= 5 || ids.empty()) {
            switch (kind) {
            case 5:
                store.ExecSql(u'+' + text);
                return std::make_unique<CGeoSQLCommand>(layer, u'-' + text, u'+' + text);
            case 6: {
                if (store.GetRecords().isEmpty())
                    return nullptr;
                const QString old = store.GetRecords().at(below(size_t(store.GetRecords().size())));
                auto command = std::make_unique<CGeoDeleteRecordCommand>(
                    layer, u'-' + old, CGeoDataSets(std::make_unique<Record>(old)));
                store.ExecSql(u'-' + old);
                return command;
            }
            case 7: {
                const std::vector<FieldAttrib> record{{u"name"_s, FeildType::Char, text}};
                store.InsertRecord(record);
                return std::make_unique<CGeoInsertRecordCommand>(layer, u'-' + text, record);
            }
            default:
                return std::make_unique<CGeoInsertCommand>(layer, edited.add(place()));
            }
        }
        const int id = ids[size_t(below(ids.size()))];
        const std::unique_ptr<CFeature> before = edited.copy(id), after = before->Clone();
        switch (kind) {
        case 0: {
            auto command = std::make_unique<CGeoDeleteCommand>(layer, id);
            layer.DeleteFeature(id);
            return command;
        }
        case 1: {
            const PointD from = place(), to = place();
            after->Move(from, to);
            layer.UpdateFeature(*after);
            return std::make_unique<CGeoMoveCommand>(layer, *before, from, to);
        }
        case 2:
            after->UpdatePoint(1, place());
            layer.UpdateFeature(*after);
            return std::make_unique<CGeoUpdateFeatureCommand>(layer, *after, *before);
        case 3:
            after->symbolStyle.LineWidth = float(below(100));
            layer.UpdateFeature(*after);
            return std::make_unique<CGeoUpdateStyleCommand>(layer, id, before->symbolStyle,
                                                            after->symbolStyle);
        default: {
            const QVariant old = store.GetFeatureById({id}).GetNext() ? [&] {
                CGeoDataSets rows = store.GetFeatureById({id});
                rows.GetNext();
                return rows.GetFeildValue(0);
            }() : QVariant();
            const FieldAttrib value{u"name"_s, FeildType::Char, text};
            layer.UpdateAttribute(id, {value});
            return std::make_unique<CGeoUpdateAttributeCommand>(layer, id, value, old);
        }
        }
    };

    std::vector<QStringList> past{store.content()};
    size_t now = 0;
    for (int round = 0; round < 5000; ++round) {
        const int what = below(10);
        if (what < 4) {
            std::unique_ptr<CGeoCommand> command;
            if (below(4) == 0) {
                auto batch = std::make_unique<CGeoBatchCommand>();
                for (int i = below(4); i > 0; --i)
                    batch->AddCmd(change(below(9)));
                command = std::move(batch);
            } else {
                command = change(below(9));
            }
            if (!command)
                continue;
            edited.steps.AddCmd(std::move(command));
            past.resize(++now);
            past.push_back(store.content());
        } else if (what < 8) {
            const bool back = what < 6;
            const size_t last = back ? 0 : past.size() - 1;
            QCOMPARE(back ? edited.steps.CanUndo() : edited.steps.CanRedo(), now != last);
            const bool refuses = below(5) == 0;
            store.refused = refuses ? 1 + below(3) : 0;
            const bool done = back ? edited.steps.Undo() : edited.steps.Redo();
            QVERIFY(done || refuses || now == last);
            store.refused = 0;
            if (done)
                now += back ? -1 : 1;
        }
        QCOMPARE(store.content(), past[now]);
    }
}

void UndoTest::refusedBatchIsPutBack()
{
    Edited edited;
    auto batch = std::make_unique<CGeoBatchCommand>();
    for (int i = 0; i < 3; ++i) {
        const auto before = edited.copy(edited.add({double(i), 0}));
        batch->AddCmd(std::make_unique<CGeoMoveCommand>(*edited.layer, *before, PointD(), PointD(0.7, 0.1)));
        auto after = before->Clone();
        after->Move({}, {0.7, 0.1});
        edited.layer->UpdateFeature(*after);
    }
    edited.steps.AddCmd(std::move(batch));
    const QStringList moved = edited.store->content();
    edited.store->refused = 3;
    QVERIFY(!edited.steps.Undo() && edited.steps.CanUndo());
    QCOMPARE(edited.store->content(), moved);
    QVERIFY(edited.steps.Undo() && edited.store->content() != moved);
    QVERIFY(edited.steps.Redo());
    QCOMPARE(edited.store->content(), moved);
}

void UndoTest::whatIsGoneNeedsNothing()
{
    Edited edited;
    const int id = edited.add({1, 1});
    edited.steps.AddCmd(std::make_unique<CGeoInsertCommand>(*edited.layer, id));
    edited.steps.AddCmd(
        std::make_unique<CGeoMoveCommand>(*edited.layer, *edited.copy(id), PointD(), PointD(1, 1)));
    edited.layer->DeleteFeature(id);
    QVERIFY(edited.steps.Undo() && edited.steps.Undo() && !edited.steps.Undo());
    QVERIFY(edited.store->content().isEmpty());
}

void UndoTest::stepsEndWithTheirData()
{
    Edited edited;
    const auto record = [&](CGeoVectLayer& layer) {
        CGeoPoint point({1, 1});
        QVERIFY(layer.AddFeature(point));
        edited.steps.AddCmd(std::make_unique<CGeoInsertCommand>(layer, point.GetGraphID()));
    };
    CGeoLayerList& layers = *edited.map.GetGeoLayerList();
    CGeoVectLayer* other = layers.AddLayer(CGeoVectLayer::CreateMemLayer(edited.map, u"other"_s));
    record(*edited.layer);
    record(*other);
    layers.RemoveLayer(other);
    QVERIFY(edited.steps.Undo() && !edited.steps.CanUndo()); // that of the first layer

    QVERIFY(edited.steps.Redo());
    edited.store->BeginEdit();
    edited.store->CommitEdit();
    QVERIFY(edited.steps.CanUndo());
    edited.store->BeginEdit();
    record(*edited.layer);
    edited.store->CancelEdit();
    QVERIFY(!edited.steps.CanUndo());

    record(*edited.layer);
    edited.layer->SetDataProvider(std::make_shared<Store>());
    QVERIFY(!edited.steps.CanUndo());
}

QTEST_MAIN(UndoTest)
#include "tst_undo.moc"
