#pragma once

#include "mapengine/map/core/vect_layer.h"

/// One change to the data of layers, which can be taken back and done again. It is recorded when the change
/// has been made.
class MAP_EXPORT CGeoCommand
{
public:
    CGeoCommand() = default;
    CGeoCommand(const CGeoCommand&) = delete;
    CGeoCommand& operator=(const CGeoCommand&) = delete;
    virtual ~CGeoCommand() = default;

    // False, and nothing has changed, when a store refuses: the layer has told why (CGeoLayer::TellError). A
    // feature that somebody else has removed needs nothing.
    virtual bool Undo() = 0;
    virtual bool Redo() = 0;
    /// Whether what was just refused may be done later: the store is being edited, and takes such changes.
    virtual bool MayComeLater() const = 0;

    virtual bool Changes(const CGeoLayer& layer) const = 0;

    /// Lets go of layers and edits that have ended. False when that leaves nothing.
    virtual bool Holds() = 0;
};

/// Several changes that were one to the operator.
class MAP_EXPORT CGeoBatchCommand : public CGeoCommand
{
public:
    void AddCmd(std::unique_ptr<CGeoCommand> command)
    {
        if (command)
            commands.push_back(std::move(command));
    }
    bool IsEmpty() const { return commands.empty(); }

    // From the last to the first, and the other way round. When one is refused, those before it are put back.
    bool Undo() override;
    bool Redo() override;
    bool MayComeLater() const override;
    bool Changes(const CGeoLayer& layer) const override;
    bool Holds() override;

private:
    std::vector<std::unique_ptr<CGeoCommand>> commands;
};

/// What all changes to one layer share.
class MAP_EXPORT CLayerCommand : public CGeoCommand
{
public:
    bool MayComeLater() const override { return edits() != CGeoDataProvider::Edits::None; }
    bool Changes(const CGeoLayer& other) const override { return &layer == &other; }
    bool Holds() override { return !layerHistory.expired() && !storeHistory.expired(); }

protected:
    explicit CLayerCommand(CGeoVectLayer& layer);

    struct Stored
    {
        std::unique_ptr<CFeature> feature; ///< null when it is not there
        std::vector<FieldAttrib> values;
        bool known = true; ///< the store could say
    };
    Stored fetch(int id) const;

    bool insert(const Stored& stored);
    bool remove(int id);
    bool update(const CFeature& feature);
    /// Passes on whether a write was done, and tells why not.
    bool tell(bool done) const;
    bool execute(const QString& sql);
    bool isGone(int id) const;
    CGeoDataProvider::Edits edits() const { return layer.GetDataProvider()->GetEdits(); }

    CGeoVectLayer& layer;

private:
    std::weak_ptr<const void> layerHistory;
    std::weak_ptr<const void> storeHistory;
};

class MAP_EXPORT CGeoInsertCommand : public CLayerCommand
{
public:
    CGeoInsertCommand(CGeoVectLayer& layer, int id) : CLayerCommand(layer), id(id) {}
    bool Undo() override;
    bool Redo() override;
    bool MayComeLater() const override { return edits() == CGeoDataProvider::Edits::All; }

private:
    int id;
    Stored taken; ///< as it was when it was last undone
};

class MAP_EXPORT CGeoDeleteCommand : public CLayerCommand
{
public:
    /// Made before the feature is removed.
    CGeoDeleteCommand(CGeoVectLayer& layer, int id) : CLayerCommand(layer), id(id), deleted(fetch(id)) {}
    bool Undo() override { return !deleted.feature || insert(deleted); }
    /// Refused also where the feature could not be read, and would be lost.
    bool Redo() override { return tell(deleted.known) && remove(id); }

private:
    int id;
    Stored deleted;
};

/// Many features were deleted at once.
class MAP_EXPORT CGeoDeleteManyCommand : public CLayerCommand
{
public:
    CGeoDeleteManyCommand(CGeoVectLayer& layer, std::vector<StoredFeature> deleted)
        : CLayerCommand(layer), deleted(std::move(deleted))
    {
    }
    bool Undo() override { return tell(layer.RestoreFeatures(deleted)); }
    bool Redo() override;

private:
    std::vector<StoredFeature> deleted;
};

/// Shape, texts and styles of a feature have changed.
class MAP_EXPORT CGeoUpdateFeatureCommand : public CLayerCommand
{
public:
    CGeoUpdateFeatureCommand(CGeoVectLayer& layer, const CFeature& after, const CFeature& before)
        : CLayerCommand(layer), after(after.Clone()), before(before.Clone())
    {
    }
    bool Undo() override { return update(*before); }
    bool Redo() override { return update(*after); }

private:
    std::unique_ptr<const CFeature> after;
    std::unique_ptr<const CFeature> before;
};

/// It remembers both places: taking a distance off again would leave rounding errors.
class MAP_EXPORT CGeoMoveCommand : public CGeoUpdateFeatureCommand
{
public:
    /// The points are in the layer's own coordinates.
    CGeoMoveCommand(CGeoVectLayer& layer, const CFeature& before, const PointD& from, const PointD& to)
        : CGeoUpdateFeatureCommand(layer, *moved(before, from, to), before)
    {
    }

private:
    static std::unique_ptr<CFeature> moved(const CFeature& feature, const PointD& from, const PointD& to);
};

class MAP_EXPORT CGeoUpdateStyleCommand : public CLayerCommand
{
public:
    CGeoUpdateStyleCommand(CGeoVectLayer& layer, int id, const SYMBOL_STYLE& before,
                           const SYMBOL_STYLE& after)
        : CLayerCommand(layer), id(id), before(before), after(after)
    {
    }
    bool Undo() override { return set(before); }
    bool Redo() override { return set(after); }

private:
    bool set(const SYMBOL_STYLE& style);

    int id;
    SYMBOL_STYLE before;
    SYMBOL_STYLE after;
};

class MAP_EXPORT CGeoUpdateAttributeCommand : public CLayerCommand
{
public:
    /// Without a value before there was none.
    CGeoUpdateAttributeCommand(CGeoVectLayer& layer, int id, const FieldAttrib& after,
                               const QVariant& before = {})
        : CLayerCommand(layer), id(id), after(after), before{after.name, after.type, before}
    {
    }
    bool Undo() override { return set(before); }
    bool Redo() override { return set(after); }

private:
    bool set(const FieldAttrib& value);

    int id;
    FieldAttrib after;
    FieldAttrib before;
};

// Rows without geometry. Statements are the program's own: no text from outside may change them.

class MAP_EXPORT CGeoSQLCommand : public CLayerCommand
{
public:
    CGeoSQLCommand(CGeoVectLayer& layer, const QString& undoSql, const QString& redoSql)
        : CLayerCommand(layer), undoSql(undoSql), redoSql(redoSql)
    {
    }
    bool Undo() override { return execute(undoSql); }
    bool Redo() override { return execute(redoSql); }

private:
    QString undoSql;
    QString redoSql;
};

class MAP_EXPORT CGeoInsertRecordCommand : public CLayerCommand
{
public:
    CGeoInsertRecordCommand(CGeoVectLayer& layer, const QString& deleteSql,
                            const std::vector<FieldAttrib>& record)
        : CLayerCommand(layer), deleteSql(deleteSql), record(record)
    {
    }
    bool Undo() override { return execute(deleteSql); }
    bool Redo() override { return insertRecord(); }

protected:
    bool insertRecord();
    bool deleteRecord() { return execute(deleteSql); }

private:
    QString deleteSql;
    std::vector<FieldAttrib> record;
};

class MAP_EXPORT CGeoDeleteRecordCommand : public CGeoInsertRecordCommand
{
public:
    /// Made before the current one of the rows is deleted.
    CGeoDeleteRecordCommand(CGeoVectLayer& layer, const QString& deleteSql, const CGeoDataSets& rows)
        : CGeoInsertRecordCommand(layer, deleteSql, rows.GetFeildValues())
    {
    }
    bool Undo() override { return insertRecord(); }
    bool Redo() override { return deleteRecord(); }
};
