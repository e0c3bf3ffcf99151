#include "program/live/gas_station.h"

#include <QGroupBox>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>

#include "program/controls/sort_list.h"
#include "program/controls/spreadsheet.h"
#include "program/controls/texts.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

namespace {
enum Column : int
{
    Number,
    Area,
    Name,
    Code,
    LockCard,
    UnLockCard,
    Longitude,
    Latitude,
    Radius
};
}

CGasStaion::CGasStaion(CDunmarrowApp& app, QWidget* parent)
    : PopupWindow(parent),
      app(app),
      group(new QGroupBox),
      text(new QLineEdit),
      byName(new QPushButton),
      byCard(new QPushButton),
      exportButton(new QPushButton),
      list(new CSortListCtrl)
{
    resize(960, 560);
    auto buttons = new QHBoxLayout;
    buttons->addWidget(text, 1);
    buttons->addWidget(byName);
    buttons->addWidget(byCard);
    buttons->addStretch(1);
    buttons->addWidget(exportButton);
    auto inside = new QVBoxLayout(group);
    inside->addWidget(list);
    auto layout = new QVBoxLayout(this);
    layout->addLayout(buttons);
    layout->addWidget(group, 1);
    list->setSelectionMode(QAbstractItemView::SingleSelection);
    list->setNumberColumns({0, Longitude, Latitude, Radius});

    connect(byName, &QPushButton::clicked, this, [this] { findNext({Name}); });
    connect(byCard, &QPushButton::clicked, this, [this] { findNext({LockCard, UnLockCard}); });
    connect(exportButton, &QPushButton::clicked, this, &CGasStaion::exportRows);
    connect(list, &QTreeWidget::itemDoubleClicked, this,
            [this](const QTreeWidgetItem* row) { emit stationChosen(row->text(Code)); });
    connect(list, &CSortListCtrl::sorted, this, [this] { search = {}; });
    ReloadTexts();
}

void CGasStaion::ReloadTexts()
{
    setWindowTitle(LoadText(1292));
    group->setTitle(LoadText(1292));
    exportButton->setText(LoadText(701));
    byName->setText(LoadText(1309));
    byCard->setText(LoadText(1310));
    QString headings;
    const std::pair<quint32, int> columns[] = {{1294, 50}, {1295, 130}, {1296, 190}, {1297, 80}, {1298, 95},
                                               {1299, 95}, {1300, 95},  {1301, 95},  {1302, 80}};
    for (const auto& [title, width] : columns)
        headings += LoadText(title) + u",%1;"_s.arg(width);
    list->SetHeadings(headings);
    fill();
}

void CGasStaion::setStations(std::vector<StationModel::Row> next)
{
    stations = std::move(next);
    fill();
}

void CGasStaion::fill()
{
    search = {};
    list->clear();
    for (const auto& [place, station] : stations) {
        list->InsertItem(list->topLevelItemCount(),
                         {QString::number(list->topLevelItemCount() + 1), place, station.SpecialityName,
                          station.Identifier, station.LockCard, station.UnLockCard,
                          QString::number(station.lng, 'f', 6), QString::number(station.lat, 'f', 6),
                          QString::number(station.radius, 'f', 2)});
    }
}

/// Enter looks on as the last button did.
bool CGasStaion::PreTranslateMessage(QKeyEvent* key)
{
    const bool isEnter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
    if (isEnter && text->hasFocus())
        findNext(search.columns.empty() ? std::vector<int>{Name} : search.columns);
    return PopupWindow::PreTranslateMessage(key);
}

void CGasStaion::findNext(const std::vector<int>& columns)
{
    if (search.text != text->text() || search.columns != columns)
        search = {text->text(), columns};
    list->clearSelection();
    const int count = int(columns.size());
    const int cells = search.text.isEmpty() ? 0 : list->topLevelItemCount() * count;
    for (int step = 1; step <= cells; ++step) {
        const int cell = (search.cell + step) % cells;
        QTreeWidgetItem* row = list->topLevelItem(cell / count);
        if (!row->text(columns[size_t(cell % count)]).contains(search.text))
            continue;
        search.cell = cell;
        list->setCurrentItem(row);
        return;
    }
    search.cell = -1;
}

void CGasStaion::exportRows()
{
    if (stations.empty()) {
        showMessage(LoadText(1304), LoadText(1209), MessageKind::Notice);
        return;
    }
    const QString name = LoadText(1308) + Clock::now().toLocalTime().toString(u"(yyyy_MM_dd_HH_mm_ss)"_s);
    ExportListToExcel(*list, app.settings.ExportExcel, name, LoadText(1308));
}

void CGasStaion::closeEvent(QCloseEvent* event)
{
    setStations({});
    text->clear();
    PopupWindow::closeEvent(event);
}
