/*
 * Shows the station model in a tree that keeps its place across reloads, and tells how loading
 * stands. When the model resets, place notes the view before the old items go and puts it back
 * once the new ones are there. Each signal of the station tree leads to ReloadTexts(), which
 * derives both notes from the present state.
 */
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
    emptyNote = new EmptyNote(this, u"Empty_Station.png"_s);
    footNote = new FootNote(this);
    // Has to follow setModel(): slots run in the order of their connection, and the view's own
    // answer to a reset drops what is expanded. restore() must come after that.
    connect(&model, &StationModel::modelAboutToBeReset, this, [this] { place.keep(*this, model); });
    connect(&model, &StationModel::modelReset, this, [this] { place.restore(*this, model); });
    // The model was filled before the connections above were made, so the first row is opened by
    // hand.
    expand(model.index(0, 0));
    for (const auto news : {&StationTree::began, &StationTree::changed})
        connect(&app.stationTree, news, this, &StationTreeView::ReloadTexts);
    connect(&app.stationTree, &StationTree::ended, this, &StationTreeView::ReloadTexts);
    StationTreeView::ReloadTexts();
}

void StationTreeView::ReloadTexts()
{
    constexpr quint32 loading = 1843, noStations = 1844, failed = 1845, notLoaded = 1846;
    const StationTree::State state = app.stationTree.state();
    const bool hasFailed = state == StationTree::State::Failed;
    const bool isLoaded = state == StationTree::State::Loaded;
    // Any state other than loaded or failed counts as loading.
    const QString news = isLoaded ? QString() : LoadText(hasFailed ? failed : loading);
    footNote->tell(news);
    // After a failure the empty view says that nothing is loaded and adds the failure as its
    // second text; while loading, both notes say the same.
    emptyNote->setTexts(hasFailed  ? LoadText(notLoaded)
                        : isLoaded ? LoadText(noStations)
                                   : news,
                        hasFailed ? news : QString());
}
