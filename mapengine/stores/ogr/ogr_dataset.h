#pragma once

#include <functional>
#include <set>

#include <QTemporaryDir>

#include "mapengine/stores/engine/dataset.h"

class GDALDataset;
class OGRFeature;
class OGRLayer;

/// A file that GDAL reads, with all its layers as one dataset. Shapefiles and MapInfo files take new features
/// and new values: edits go to a copy, which takes the place of the files when they are committed.
///
/// Ids are those of the file; those of further layers come after the ones before.
class OgrDataset : public IDataset
{
public:
    /// Opens the file when it is first needed.
    explicit OgrDataset(const QString& path);
    ~OgrDataset() override;

    DatasetInfo Describe() override;
    void Find(const DatasetQuery& query, IRowSink& sink) override;
    QString GetState() override;

    void Begin() override;
    void Commit() override;
    void Rollback() override;
    void BeginStep() override { undo.clear(); }
    void EndStep(bool keep) override;

    int Insert(const CFeature& feature, const std::vector<FieldAttrib>& values) override;
    void InsertRecord(const std::vector<FieldAttrib>& values) override;
    void Update(const CFeature& feature) override;
    void UpdateAttribute(int id, const std::vector<FieldAttrib>& values) override;
    void Remove(const std::vector<int>& ids) override;
    void RemoveAll() override;
    void Execute(const QString& sql) override;

    void SetSystem(const QString& definition) override;
    CGeoFeildList AddFeild(const CFeildDef& field) override;
    CGeoFeildList DeleteFeild(const QString& name) override;
    void BuildSpatialIndex() override;
    void BuildIndex(const QString& field) override;
    void RemoveIndex(const QString& field) override;
    void BuildFullTextIndex(const QString& field) override;

    std::shared_ptr<IDataset> OpenAgain() override { return std::make_shared<OgrDataset>(path); }
    void Cancel() override {}

private:
    struct Close
    {
        void operator()(GDALDataset* file) const;
    };
    struct Destroy
    {
        void operator()(OGRFeature* feature) const;
    };
    using File = std::unique_ptr<GDALDataset, Close>;
    using Row = std::unique_ptr<OGRFeature, Destroy>;

    /// The files, or the copy that is edited.
    void open();
    QString pathAside() const;
    void prepareQueries();
    /// What an edit must keep to.
    void readLimits();
    bool hasOldTexts() const;
    OGRLayer& layerToChange();
    Row find(int id, int& layerIndex) const;
    CGeoFeildList readFields() const;
    int columnOf(const FieldAttrib& value) const;
    qsizetype sizeInMapInfo(const QString& text) const;
    /// The text as the file writes it.
    QByteArray bytesOf(const QString& text, int column) const;
    /// What a shapefile's table holds for each column. Throws where it has no room.
    std::map<int, QByteArray> bytesInTable(const std::vector<FieldAttrib>& values) const;
    void setValues(OGRFeature& row, const std::vector<FieldAttrib>& values) const;
    /// Those of a shapefile, each where it stands: GDAL writes whole rows, and rounds the other numbers.
    void replaceValues(int id, const std::vector<FieldAttrib>& values);
    /// GDAL writes numbers with the decimals that a shapefile's columns declare: meanwhile they declare more
    /// where there is room for them.
    bool createRow(OGRFeature& row);
    /// Throws when the file holds something else than the row that was written.
    void compareWithFile(const OGRFeature& row);
    /// A file that was empty takes the kind of its first feature, the bounds of its features where it has no
    /// system, and texts that are longer in bytes than in letters.
    void makeFitFor(const CFeature& feature, const std::vector<FieldAttrib>& values);
    void makeRoomFor(const RectB& place);
    void makeAnew(const RectB& newRoom, int widened = -1);

    QString path;
    QString state;                        ///< of the files, when they were opened
    std::unique_ptr<QTemporaryDir> aside; ///< holds the copy that is edited
    File file;                            ///< goes first: servers don't delete what is open
    CGeoFeildList fields;
    QByteArray encoding;                     ///< of a shapefile's texts; empty where it names none
    QByteArray kindsOfColumns;               ///< in a shapefile's table, while it is edited
    int stride = 0;                          ///< between the ids of two layers
    int writes = 0;                          ///< edits so far
    bool canAppend = false;                  ///< nothing was read since the last new feature
    std::vector<std::function<void()>> undo; ///< what takes this step back, the last first
    int failedWrites = 0;                    ///< before this edit
    int inserted = 0;                        ///< in this edit
    std::set<std::pair<int, int>> changed;   ///< rows and columns
    bool wasEmpty = false;                   ///< before it, but for a shapefile's rows without shapes
    bool isDamaged = false;                  ///< a shapefile that can't take new features
    RectB room;                              ///< where the file can hold features; not valid: anywhere
    bool oneByteLetters = false;             ///< in a MapInfo file
    bool oldTexts = false;                   ///< new ones are of code page 936, as those that are there
};
