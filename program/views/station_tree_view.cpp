#include "program/views/station_tree_view.h"

#include "program/controls/empty_note.h"
#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

StationTreeView::StationTreeView(CDunmarrowApp& app, bool hasChecks)
    : app(app), model(app.stations, app.stationTree, hasChecks)
{
    setModel(&model);
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setIndentation(14);
    setIconSize({18, 18});
    setFrameShape(NoFrame);
    emptyNote = new EmptyNote(this, u"Empty_Station.png"_s);
    connect(&model, &StationModel::modelAboutToBeReset, this, [this] { place.keep(*this, model); });
    connect(&model, &StationModel::modelReset, this, [this] { place.restore(*this, model); });
    expand(model.index(0, 0));
    connect(&app.stationTree, &StationTree::began, this, [this] { tellState(1843); });
    connect(&app.stationTree, &StationTree::ended, this, [this](KestriloResult result) {
        result == KestriloResult::Ok ? tellState(1844) : tellState(1846, 1845);
    });
    tellState(1843);
}

/// An empty tree says why it is empty.
void StationTreeView::tellState(quint32 missing, quint32 advice)
{
    emptyTexts = {missing, advice};
    ReloadTexts();
}

void StationTreeView::ReloadTexts()
{
    const auto [missing, advice] = emptyTexts;
    emptyNote->setTexts(LoadText(missing), advice ? LoadText(advice) : QString());
}
