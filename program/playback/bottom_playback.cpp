#include "program/playback/bottom_playback.h"

#include <QHeaderView>
#include <QHideEvent>
#include <QMenu>
#include <QStackedWidget>

#include "program/controls/empty_note.h"
#include "program/controls/png_button.h"
#include "program/controls/row_table.h"
#include "program/controls/spreadsheet.h"
#include "program/controls/texts.h"
#include "program/state/track_colors.h"
#include "program/state/vehicle_locks.h"
#include "support/base/seam.h"
#include "support/base/time.h"
#include "support/vod/vod.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int paneHeight = 160, windows = 4, rowHeight = 18;

/// Empty for those that the operator is not told of.
QString alarmText(const TrackAlarm& alarm)
{
    constexpr int parkedTooLong = 14, lastOfLocks = 13;
    if (alarm.kind == TrackAlarm::Vehicle && alarm.subType == parkedTooLong)
        return LoadText(540);
    const bool isOfLock =
        alarm.kind == TrackAlarm::Lock && alarm.subType >= 1 && alarm.subType <= lastOfLocks;
    return isOfLock ? LoadText(quint32(565 + alarm.subType)) : QString();
}

QString timeText(qint64 microseconds)
{
    return PlatformTime::format(PlatformTime::fromMicroseconds(microseconds));
}
} // namespace

CBottomPlayBack::CBottomPlayBack(CDunmarrowApp& app) : CBottomPlayBack(app, new QStackedWidget) {}

CBottomPlayBack::CBottomPlayBack(CDunmarrowApp& app, QStackedWidget* contents)
    : BottomPane(app, contents, paneHeight),
      gps(app.addressLookup()),
      line(new CRecordTimeCtrl),
      curve(new CVelocityCurveCtrl),
      list(new RowTable),
      alarmList(new CSortListCtrl),
      lockList(new CSortListCtrl),
      lineTab(addTab()),
      curveTab(addTab()),
      listTab(addTab()),
      alarmTab(addTab()),
      lockTab(addTab())
{
    contents->addWidget(line);
    contents->addWidget(curve);
    contents->addWidget(list);
    contents->addWidget(alarmList);
    contents->addWidget(lockList);
    line->SetRowCount(windows);
    line->SetSyncMode(true);
    curve->SetInfo(ReadTrackColors());
    line->SetRecordTypeColor(VodType::Alarm, Theme::alarmIcon);

    list->setModel(&gps);
    list->setSelectionMode(QTableView::SingleSelection);
    list->verticalHeader()->setMinimumSectionSize(rowHeight);
    list->verticalHeader()->setDefaultSectionSize(rowHeight);
    list->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(list, &QTableView::customContextMenuRequested, this, &CBottomPlayBack::showMenu);
    connect(list, &QTableView::clicked, this,
            [this](const QModelIndex& index) { emit timeChosen(gps.time(index.row())); });
    connect(alarmList, &QTreeWidget::itemClicked, this,
            [this](const QTreeWidgetItem* row) { emit timeChosen(row->data(0, Qt::UserRole).toDateTime()); });
    connect(lockList, &QTreeWidget::itemDoubleClicked, this, [this] { emit lockDetailWanted(vehicle); });
    const QString nothing = u"Empty_Search.png"_s;
    positionNote = new EmptyNote(list, nothing);
    alarmNote = new EmptyNote(alarmList, nothing);
    ShowTrackTab(false);
    ReloadTexts();
}

void CBottomPlayBack::ReloadTexts()
{
    lineTab->setText(LoadText(1512));
    curveTab->setText(LoadText(1397));
    listTab->setText(LoadText(1521));
    alarmTab->setText(LoadText(1394));
    lockTab->setText(LoadText(1120));
    nameRows();
    line->ReloadTexts();
    curve->ReloadTexts();
    gps.setHeadings(LoadText(1500));
    for (size_t column = 0; column < gps.headings().size(); ++column)
        list->setColumnWidth(int(column), gps.headings()[column].width);

    positionNote->setTexts(LoadText(2170), LoadText(2171));
    alarmNote->setTexts(LoadText(2172), {});
    alarmList->SetHeadings(LoadText(1765));
    std::ranges::for_each(alarms, [this](const TrackAlarm& alarm) { listAlarm(alarm); });
    lockList->SetHeadings(LoadText(1766));
    std::ranges::for_each(locks, [this](const TrackLocks& state) { listLocks(state); });
}

void CBottomPlayBack::nameRows()
{
    if (hasTrackRow)
        line->SetRowName(0, LoadText(1025));
    for (int i = 0; hasWindowRows && i < windows; ++i)
        line->SetRowName(rowOfWindow(i), LoadText(286) + u"%1"_s.arg(i + 1, 2, 10, QLatin1Char('0')));
}

void CBottomPlayBack::SetRows(bool ofTrack, bool ofWindows)
{
    hasTrackRow = ofTrack;
    hasWindowRows = ofWindows;
    line->SetRowCount(hasTrackRow + (hasWindowRows ? windows : 0));
    nameRows();
}

void CBottomPlayBack::SetTimeRange(QDate first, QDate last)
{
    line->SetTimeRange(first, last);
    curve->SetTimeRange(first, last);
}

void CBottomPlayBack::ShowTrackTab(bool show)
{
    curveTab->setVisible(show);
    listTab->setVisible(show);
    alarmTab->setVisible(show);
    lockTab->setVisible(show && app.settings.clientMode == ClientMode::Locks);
    if (!show && !lineTab->IsSelected()) {
        lineTab->click();
        FinishSlide();
    }
}

void CBottomPlayBack::addRecords(const std::vector<QByteArray>& records)
{
    std::vector<PuGpsInfo_t> positions;
    for (const QByteArray& record : records) {
        if (const auto position = ReadTrackPosition(record)) {
            positions.push_back(*position);
        } else if (const auto alarm = ReadTrackAlarm(record)) {
            alarms.push_back(*alarm);
            listAlarm(*alarm);
        } else if (const auto state = ReadTrackLocks(record)) {
            locks.push_back(*state);
            listLocks(*state);
        }
    }
    gps.add(positions);
    curve->AddPoints(positions);
}

void CBottomPlayBack::listAlarm(const TrackAlarm& alarm)
{
    const QString text = alarmText(alarm);
    if (text.isEmpty())
        return;
    const int row = alarmList->topLevelItemCount();
    alarmList->InsertItem(row, {QString::number(row + 1), timeText(alarm.time), text})
        ->setData(0, Qt::UserRole, PlatformTime::fromMicroseconds(alarm.time));
}

void CBottomPlayBack::listLocks(const TrackLocks& then)
{
    const int row = lockList->topLevelItemCount();
    QStringList texts{QString::number(row + 1), timeText(then.time), sealText(then.state.state)};
    for (const LockPosition& lock : then.state.locks)
        texts << lockText(lock.type);
    lockList->InsertItem(row, texts);
}

void CBottomPlayBack::ResetContent()
{
    gps.clear();
    curve->ClearPoints();
    alarms.clear();
    alarmList->clear();
    locks.clear();
    lockList->clear();
}

void CBottomPlayBack::hideEvent(QHideEvent* event)
{
    BottomPane::hideEvent(event);
    if (!event->spontaneous()) // else only the main window was reduced
        emit hidden();
}

void CBottomPlayBack::SetCurrentTime(const std::optional<QDateTime>& time)
{
    line->SetRowTime(0, time);
    curve->SetCurrentTime(time);
    const int row = time ? gps.rowAt(*time) : -1;
    if (row != list->currentIndex().row())
        list->setCurrentIndex(gps.index(row, 0));
}

void CBottomPlayBack::ExportGps()
{
    if (!gps.rowCount()) {
        showMessage(LoadText(1304), LoadText(1209), MessageKind::Notice);
        return;
    }
    const QString now = Clock::now().toLocalTime().toString(u"(yyyy-MM-dd HH-mm-ss)"_s);
    ExportListToExcel(*list, app.settings.ExportExcel, u"GPS"_s + now, u"GISData"_s);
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
    menu.addAction(LoadText(701), this, &CBottomPlayBack::ExportGps)->setEnabled(!addresses.isArriving());
    menu.addAction(LoadText(1047), this, &CBottomPlayBack::ResetContent);
    menu.exec(list->viewport()->mapToGlobal(place));
}
