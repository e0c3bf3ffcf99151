#include "program/views/station_tree_view.h"

#include "program/controls/empty_note.h"
#include "program/controls/foot_note.h"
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
    footNote = new FootNote(this);
    connect(&model, &StationModel::modelAboutToBeReset, this, [this] { place.keep(*this, model); });
    connect(&model, &StationModel::modelReset, this, [this] { place.restore(*this, model); });
    expand(model.index(0, 0));
    connect(&app.stationTree, &StationTree::began, this, [this] { tell(State::Loading); });
    // Also when the user signs out: the next one's are to come.
    connect(&app.stationTree, &StationTree::changed, this, [this] { tell(State::Loading); });
    connect(&app.stationTree, &StationTree::ended, this, [this](KestriloResult result) {
        tell(result == KestriloResult::Ok ? State::Loaded : State::Failed);
    });
    tell(app.stations.items().empty() ? State::Loading : State::Loaded);
}

void StationTreeView::tell(State next)
{
    state = next;
    ReloadTexts();
}

void StationTreeView::ReloadTexts()
{
    constexpr quint32 loading = 1843, noStations = 1844, failed = 1845, notLoaded = 1846;
    const bool hasFailed = state == State::Failed;
    const QString news = state == State::Loaded ? QString() : LoadText(hasFailed ? failed : loading);
    footNote->tell(news);
    emptyNote->setTexts(hasFailed                ? LoadText(notLoaded)
                        : state == State::Loaded ? LoadText(noStations)
                                                 : news,
                        hasFailed ? news : QString());
}
