#include "program/live/petrol_station_tree.h"

#include <QContextMenuEvent>
#include <QMenu>

#include "program/controls/texts.h"
#include "program/live/gas_station.h"

CPetrolStationTree::CPetrolStationTree(CDunmarrowApp& app) : StationTreeView(app)
{
    connect(this, &QTreeView::clicked, this, [this](const QModelIndex& index) { onClicked(index, false); });
    connect(this, &QTreeView::doubleClicked, this,
            [this](const QModelIndex& index) { onClicked(index, true); });
}

TreeSearch::Tree CPetrolStationTree::searched()
{
    return {.view = this,
            .hint = 1841,
            .nothingFound = 1842,
            .find =
                [this](const QString& text, int most) {
                    std::vector<TreeSearch::Match> matches;
                    for (const QModelIndex& index : model.search(text, most))
                        matches.push_back({index.data().toString(), model.id(index)});
                    return matches;
                },
            .select =
                [this](const QString& id) {
                    if (const QModelIndex index = model.find(id); index.isValid())
                        setCurrentIndex(index);
                }};
}

void CPetrolStationTree::CloseList()
{
    if (dialog)
        dialog->close();
}

void CPetrolStationTree::onClicked(const QModelIndex& index, bool twice)
{
    if (const StationNode* node = model.node(index); node && node->kind == StationNodeKind::Station)
        emit locate(node->station, twice);
}

void CPetrolStationTree::contextMenuEvent(QContextMenuEvent* event)
{
    const bool byKey = event->reason() == QContextMenuEvent::Keyboard;
    const QPersistentModelIndex index = byKey ? currentIndex() : indexAt(event->pos());
    const StationNode* node = model.node(index);
    const bool isEmpty = model.rowCount() == 0;
    if (!isEmpty && (!node || node->kind == StationNodeKind::Station))
        return;
    if (node)
        setCurrentIndex(index);

    auto menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const auto addInformation = [&] {
        if (node)
            menu->addAction(LoadText(1291), this, [this, index] { ShowStationDialog(index); });
    };
    const auto addRefresh = [&] { menu->addAction(LoadText(204), this, [this] { app.LoadStations(true); }); };
    const bool isDomain = node && node->kind == StationNodeKind::Domain;
    if (isDomain)
        addInformation();
    if (isDomain || !index.parent().isValid())
        addRefresh();
    if (!isDomain)
        addInformation();
    menu->popup(event->globalPos());
}

void CPetrolStationTree::ShowStationDialog(const QModelIndex& index)
{
    if (!index.isValid())
        return; // gone since the menu was opened
    if (!dialog) {
        dialog = new CGasStaion(app, this);
        connect(dialog, &CGasStaion::stationChosen, this, [this](const QString& code) {
            if (const auto station = app.stations.FindStation(code))
                emit locate(*station, true);
        });
    }
    dialog->setStations(model.stationsBelow(index));
    dialog->present();
}
