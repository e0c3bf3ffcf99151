#include "program/playback/bottom_playback.h"

#include <QHeaderView>
#include <QMenu>
#include <QStackedWidget>
#include <QTableView>

#include "program/controls/png_button.h"
#include "program/controls/spreadsheet.h"
#include "program/controls/texts.h"
#include "support/vod/vod.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int paneHeight = 160, windows = 4, rowHeight = 18;
}

CBottomPlayBack::CBottomPlayBack(CDunmarrowApp& app) : CBottomPlayBack(app, new QStackedWidget) {}

CBottomPlayBack::CBottomPlayBack(CDunmarrowApp& app, QStackedWidget* contents)
    : BottomPane(app, contents, paneHeight),
      gps(app.addressLookup()),
      line(new CRecordTimeCtrl),
      list(new QTableView),
      lineTab(addTab()),
      listTab(addTab())
{
    contents->addWidget(line);
    contents->addWidget(list);
    line->SetRowCount(windows);
    line->SetSyncMode(true);
    line->SetRecordTypeColor(VodType::Alarm, Theme::alarmIcon);

    list->setModel(&gps);
    list->setAlternatingRowColors(true);
    list->setSelectionBehavior(QTableView::SelectRows);
    list->setSelectionMode(QTableView::SingleSelection);
    list->setWordWrap(false);
    list->verticalHeader()->hide();
    list->verticalHeader()->setMinimumSectionSize(rowHeight);
    list->verticalHeader()->setDefaultSectionSize(rowHeight);
    list->horizontalHeader()->setStretchLastSection(true);
    list->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(list, &QTableView::customContextMenuRequested, this, &CBottomPlayBack::showMenu);
    connect(list, &QTableView::clicked, this,
            [this](const QModelIndex& index) { emit timeChosen(gps.time(index.row())); });
    ShowTrackTab(false);
    ReloadTexts();
}

void CBottomPlayBack::ReloadTexts()
{
    lineTab->setText(LoadText(1512));
    listTab->setText(LoadText(1521));
    for (int row = 0; row < windows; ++row)
        line->SetRowName(row, LoadText(286) + u"%1"_s.arg(row + 1, 2, 10, QLatin1Char('0')));
    line->ReloadTexts();
    gps.setHeadings(LoadText(1500));
    for (size_t column = 0; column < gps.headings().size(); ++column)
        list->setColumnWidth(int(column), gps.headings()[column].width);
}

void CBottomPlayBack::ShowTrackTab(bool show)
{
    listTab->setVisible(show);
}

void CBottomPlayBack::SelectGpsRow(const QDateTime& time)
{
    if (const int row = gps.rowAt(time); row >= 0 && row != list->currentIndex().row())
        list->setCurrentIndex(gps.index(row, 0));
}

void CBottomPlayBack::ExportGps()
{
    const QString now = Clock::now().toLocalTime().toString(u"(yyyy-MM-dd HH-mm-ss)"_s);
    ExportListToExcel(*list, app.settings.ExportExcel, u"GPS"_s + now, LoadText(414));
}

void CBottomPlayBack::showMenu(QPoint place)
{
    if (!gps.rowCount())
        return;
    QMenu menu(this);
    TrackAddresses& addresses = gps.addresses();
    if (app.settings.clientMode != ClientMode::SingleMap)
        menu.addAction(LoadText(addresses.isRunning() ? 310 : 309), &addresses,
                       addresses.isRunning() ? &TrackAddresses::stop : &TrackAddresses::start);
    menu.addAction(LoadText(701), this, &CBottomPlayBack::ExportGps);
    menu.addAction(LoadText(1047), &gps, &GpsList::clear);
    menu.exec(list->viewport()->mapToGlobal(place));
}
