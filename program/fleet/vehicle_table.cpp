#include "program/fleet/vehicle_table.h"

#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QRandomGenerator>

#include "program/controls/list_ctrl_ex.h"
#include "program/controls/sort_list.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "support/base/files.h"
#include "support/base/text.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int lockCount = 4;

/// What names an element of the directory, or tells more of it: only the order of its attributes says so.
QString attribute(const XmlElement& element, size_t number)
{
    return number < element.attributes.size() ? element.attributes[number].second : QString();
}

QTreeWidgetItem* add(QTreeWidgetItem* parent, const XmlElement& element)
{
    return new QTreeWidgetItem(parent, {attribute(element, 0)});
}
} // namespace

CVehicleTable::CVehicleTable(const QString& directory, QWidget* parent)
    : PopupWindow(parent),
      directory(directory),
      positionGroup(new QGroupBox),
      positionText(new QLabel),
      treeGroup(new QGroupBox),
      tree(new QTreeWidget),
      stationGroup(new QGroupBox),
      people(new CSortListCtrl),
      locks(new CListCtrlEx),
      applyButton(new QPushButton)
{
    resize(860, 560);
    positionText->setWordWrap(true);
    tree->setHeaderHidden(true);
    Theme::setLook(applyButton, Theme::Look::MainButton);
    (new QHBoxLayout(positionGroup))->addWidget(positionText);
    (new QHBoxLayout(treeGroup))->addWidget(tree);
    auto station = new QVBoxLayout(stationGroup);
    station->addWidget(people, 1);
    station->addWidget(locks, 1);
    auto middle = new QHBoxLayout;
    middle->addWidget(treeGroup, 1);
    middle->addWidget(stationGroup, 2);
    auto column = new QVBoxLayout(this);
    column->addWidget(positionGroup);
    column->addLayout(middle, 1);
    column->addWidget(applyButton, 0, Qt::AlignRight);

    connect(tree, &QTreeWidget::itemClicked, this, &CVehicleTable::showStation);
    connect(people, &QTreeWidget::itemClicked, this,
            [this](const QTreeWidgetItem* person) { showLocks(person->text(0)); });
    ReloadTexts();
}

void CVehicleTable::ReloadTexts()
{
    setWindowTitle(LoadText(1324));
    positionGroup->setTitle(LoadText(1329));
    treeGroup->setTitle(LoadText(1330));
    applyButton->setText(LoadText(1328));
    people->SetHeadings(LoadText(1332));
    locks->setRowCount(0);
    locks->setColumnCount(0);
    using Kind = CListCtrlEx::CellKind;
    locks->InsertColumnEx(0, LoadText(1331), 100, Kind::Text, CListCtrlEx::SortKind::Number);
    for (int lock = 1; lock <= lockCount; ++lock)
        locks->InsertColumnEx(lock, LoadText(1327) + QString::number(lock), 80, Kind::Choice);
    LoadVehicleTree();
}

void CVehicleTable::SetVehicle(const QString& position)
{
    positionText->setText(position);
}

void CVehicleTable::LoadVehicleTree()
{
    tree->clear();
    stationGroup->setTitle({});
    auto root = new QTreeWidgetItem(tree);
    const auto file = readFile(directory);
    const auto document = file ? parseXml(*file) : std::nullopt;
    const XmlElement* nation = document ? document->find(u"Nation") : nullptr;
    if (!nation)
        return;
    root->setText(0, attribute(*nation, 0));
    for (const XmlElement& province : nation->children) {
        if (province.name != "Province"_L1)
            continue;
        QTreeWidgetItem* provinceItem = add(root, province);
        for (const XmlElement& city : province.children) {
            QTreeWidgetItem* cityItem = add(provinceItem, city);
            for (const XmlElement& station : city.children)
                add(cityItem, station)
                    ->setData(0, Qt::UserRole,
                              fillText(u"%s-%s-%s"_s,
                                       {attribute(city, 0), attribute(station, 0), attribute(station, 1)}));
        }
    }
    tree->expandAll();
}

void CVehicleTable::showStation(const QTreeWidgetItem* station)
{
    const QString name = station->data(0, Qt::UserRole).toString();
    if (name.isEmpty())
        return; // a city, or more
    static const std::pair<QString, QString> sample[] = {{u"王建国"_s, u"13800000001"_s},
                                                         {u"李秀英"_s, u"13800000002"_s},
                                                         {u"张伟"_s, u"13800000003"_s},
                                                         {u"刘洋"_s, u"13800000004"_s},
                                                         {u"陈静"_s, u"13800000005"_s}};
    stationGroup->setTitle(name);
    people->clear();
    locks->setRowCount(0);
    for (const auto& [person, phone] : sample) {
        const int number = QRandomGenerator::global()->bounded(1, 100'001);
        people->InsertItem(people->topLevelItemCount(), {fillText(u"%06d"_s, {number}), person, phone});
    }
}

void CVehicleTable::showLocks(const QString& number)
{
    const QString sealed = LoadText(104), unsealed = LoadText(105);
    QStringList texts{number};
    for (int lock = 1; lock <= lockCount; ++lock)
        texts.append(lock % 2 ? unsealed : sealed);
    locks->setRowCount(0);
    locks->InsertItem(0, texts);
    for (int lock = 1; lock <= lockCount; ++lock)
        locks->SetCellList(0, lock, {sealed, unsealed});
}
