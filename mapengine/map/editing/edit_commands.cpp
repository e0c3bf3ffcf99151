#include "mapengine/map/editing/edit_commands.h"

// Several at once

bool CGeoBatchCommand::Undo()
{
    for (auto command = commands.rbegin(); command != commands.rend(); ++command) {
        if ((*command)->Undo())
            continue;
        while (command != commands.rbegin())
            (*--command)->Redo();
        return false;
    }
    return true;
}

bool CGeoBatchCommand::Redo()
{
    for (auto command = commands.begin(); command != commands.end(); ++command) {
        if ((*command)->Redo())
            continue;
        while (command != commands.begin())
            (*--command)->Undo();
        return false;
    }
    return true;
}

bool CGeoBatchCommand::MayComeLater() const
{
    return std::ranges::all_of(commands, [](const auto& command) { return command->MayComeLater(); });
}

bool CGeoBatchCommand::Changes(const CGeoLayer& layer) const
{
    return std::ranges::any_of(commands, [&layer](const auto& command) { return command->Changes(layer); });
}

bool CGeoBatchCommand::Holds()
{
    return commands.empty() ||
           (std::erase_if(commands, [](const auto& command) { return !command->Holds(); }),
            !commands.empty());
}

// One layer

CLayerCommand::CLayerCommand(CGeoVectLayer& layer) : layer(layer), layerHistory(layer.GetHistory().Now())
{
    if (const CGeoDataProvider* store = layer.GetDataProvider())
        storeHistory = store->GetHistory().Now();
}

CLayerCommand::Stored CLayerCommand::fetch(int id) const
{
    CGeoDataSets rows = layer.SearchByFsId(id);
    const CFeature* feature = rows.GetNext();
    if (!feature)
        return {.feature = nullptr, .values = {}, .known = rows && rows.GetError().isEmpty()};
    return {.feature = feature->Clone(), .values = rows.GetFeildValues()};
}

bool CLayerCommand::tell(bool done) const
{
    if (!done)
        layer.TellError(layer.GetDataProvider()->GetError());
    return done;
}

bool CLayerCommand::isGone(int id) const
{
    const Stored stored = fetch(id);
    return stored.known && !stored.feature;
}

bool CLayerCommand::insert(const Stored& stored)
{
    const std::unique_ptr<CFeature> copy = stored.feature->Clone();
    return tell(layer.AddFeature(*copy, stored.values));
}

bool CLayerCommand::remove(int id)
{
    return tell(layer.DeleteFeature(id) || isGone(id));
}

bool CLayerCommand::update(const CFeature& feature)
{
    return tell(layer.UpdateFeature(feature) || isGone(feature.GetGraphID()));
}

bool CLayerCommand::execute(const QString& sql)
{
    return tell(layer.GetDataProvider()->ExecSql(sql));
}

bool CGeoInsertCommand::Undo()
{
    Stored stored = fetch(id);
    if (!stored.feature)
        return tell(stored.known);
    if (!remove(id))
        return false;
    taken = std::move(stored);
    return true;
}

bool CGeoInsertCommand::Redo()
{
    return !taken.feature || insert(taken);
}

bool CGeoDeleteManyCommand::Redo()
{
    std::map<int, StoredFeature> left;
    for (const StoredFeature& each : deleted)
        left.emplace(each.feature->GetGraphID(), each);
    std::vector<int> ids;
    for (const auto& [id, each] : left)
        ids.push_back(id);
    std::vector<StoredFeature> removed;
    for (const int id : layer.DeleteFeatures(ids))
        removed.push_back(left.extract(id).mapped());
    if (std::all_of(left.begin(), left.end(), [this](const auto& each) { return isGone(each.first); }))
        return true;
    tell(false);
    layer.RestoreFeatures(removed);
    return false;
}

std::unique_ptr<CFeature> CGeoMoveCommand::moved(const CFeature& feature, const PointD& from,
                                                 const PointD& to)
{
    auto copy = feature.Clone();
    copy->Move(from, to);
    return copy;
}

bool CGeoUpdateStyleCommand::set(const SYMBOL_STYLE& style)
{
    const Stored stored = fetch(id);
    if (!stored.feature)
        return tell(stored.known);
    stored.feature->symbolStyle = style;
    return update(*stored.feature);
}

bool CGeoUpdateAttributeCommand::set(const FieldAttrib& value)
{
    return tell(layer.UpdateAttribute(id, {value}) || !fetch(id).feature);
}

bool CGeoInsertRecordCommand::insertRecord()
{
    return tell(layer.GetDataProvider()->InsertRecord(record));
}
