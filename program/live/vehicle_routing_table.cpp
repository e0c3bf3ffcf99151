#include "program/live/vehicle_routing_table.h"

#include <set>

#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>

#include "program/controls/check_list.h"
#include "program/controls/texts.h"
#include "program/controls/unsaved_changes.h"
#include "support/base/text.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr int codeColumn = 2;
constexpr size_t mostStations = 150;

/// As the window shows it: with a mode that it has, and with stations only where they count, in the order of
/// their codes.
Answer<StationAssignment> readAssignment(LibInstance& library, const VideoRequest& vehicle)
{
    Answer<StationAssignment> answer = GetPuMapGasStation(library, vehicle);
    if (answer->mode < UnsealMode::ByPlatform || answer->mode > UnsealMode::AtStations)
        answer.value.mode = UnsealMode::ByPlatform;
    if (answer->mode != UnsealMode::AtStations)
        answer.value.stations.clear();
    std::ranges::sort(answer.value.stations);
    return answer;
}
} // namespace

CVehicleRoutingTable::CVehicleRoutingTable(CDunmarrowApp& app, QWidget* parent)
    : PopupWindow(parent),
      app(app),
      positionLabel(new QLabel),
      positionText(new QLabel),
      assignment(new QWidget),
      modeGroup(new QGroupBox),
      treeGroup(new QGroupBox),
      tree(new StationTreeView(app, true)),
      assignButton(new QPushButton(u">>"_s)),
      removeButton(new QPushButton(u"<<"_s)),
      listGroup(new QGroupBox),
      assigned(new CCheckListCtrl),
      status(new QLabel),
      applyButton(new QPushButton)
{
    resize(980, 620);
    positionText->setTextFormat(Qt::PlainText);
    positionText->setWordWrap(true);
    positionText->setTextInteractionFlags(Qt::TextSelectableByMouse);
    auto top = new QHBoxLayout;
    top->addWidget(positionLabel, 0, Qt::AlignTop);
    top->addWidget(positionText, 1);

    auto modeRow = new QHBoxLayout(modeGroup);
    for (size_t i = 0; i < modes.size(); ++i) {
        modes[i] = new QRadioButton;
        modeRow->addWidget(modes[i]);
        connect(modes[i], &QRadioButton::clicked, this, [this, i] { setMode(UnsealMode(i + 1)); });
    }
    modeRow->addStretch();

    auto treeColumn = new QVBoxLayout(treeGroup);
    treeColumn->addWidget(tree);
    auto listColumn = new QVBoxLayout(listGroup);
    listColumn->addWidget(assigned);
    auto arrows = new QVBoxLayout;
    arrows->addStretch();
    arrows->addWidget(assignButton);
    arrows->addWidget(removeButton);
    arrows->addStretch();
    auto middle = new QHBoxLayout;
    middle->addWidget(treeGroup, 2);
    middle->addLayout(arrows);
    middle->addWidget(listGroup, 4);

    auto parts = new QVBoxLayout(assignment);
    parts->setContentsMargins(0, 0, 0, 0);
    parts->addWidget(modeGroup);
    parts->addLayout(middle, 1);

    auto bottom = new QHBoxLayout;
    bottom->addWidget(status, 1);
    bottom->addWidget(applyButton);
    Theme::setLook(applyButton, Theme::Look::MainButton);
    auto layout = new QVBoxLayout(this);
    layout->addLayout(top);
    layout->addWidget(assignment, 1);
    layout->addLayout(bottom);

    connect(assignButton, &QPushButton::clicked, this, &CVehicleRoutingTable::assignChecked);
    connect(removeButton, &QPushButton::clicked, this, &CVehicleRoutingTable::removeChecked);
    connect(applyButton, &QPushButton::clicked, this, &CVehicleRoutingTable::apply);
    connect(&app.stationTree, &StationTree::changed, this, [this] { showStations(listed()); }); // other names
    statusEnd.setSingleShot(true);
    connect(&statusEnd, &QTimer::timeout, status, &QLabel::clear);
    ReloadTexts();
}

void CVehicleRoutingTable::ReloadTexts()
{
    setWindowTitle(vehicle.PUName.isEmpty() ? LoadText(1324) : LoadText(1324) + " - "_L1 + vehicle.PUName);
    positionLabel->setText(LoadText(1329));
    modeGroup->setTitle(LoadText(1339));
    for (size_t i = 0; i < modes.size(); ++i)
        modes[i]->setText(LoadText(std::array{1337u, 1338u, 1340u}[i]));
    treeGroup->setTitle(LoadText(1330));
    listGroup->setTitle(LoadText(1333));
    assigned->SetHeadings(LoadText(1334));
    applyButton->setText(LoadText(1335));
    tree->ReloadTexts();
}

void CVehicleRoutingTable::SetVehicle(const VideoRequest& next, const QString& position)
{
    if (isVisible()) {
        if (!mayClose())
            return present();
        if (!isVisible())
            return; // the session ended during the question
    }
    vehicle = next;
    positionText->setText(position);
    ReloadTexts();
    present();
    LoadAssignment();
}

/// What the vehicle before had is nothing to this one.
void CVehicleRoutingTable::LoadAssignment()
{
    showStations({});
    setMode(UnsealMode::ByPlatform);
    assignment->setEnabled(false);
    applyButton->setEnabled(false);
    statusEnd.stop();
    status->setText(LoadText(2190));
    latest = 0;
    reading.start([&library = app.library, vehicle = vehicle] { return readAssignment(library, vehicle); },
                  [this](const Answer<StationAssignment>& answer) {
                      if (!answer) {
                          status->setText(LoadText(1220));
                          return;
                      }
                      showStations(answer->stations);
                      setMode(answer->mode);
                      record.read(*answer);
                      assignment->setEnabled(true);
                      applyButton->setEnabled(true);
                      status->clear();
                  });
}

/// Only where the vehicle itself unseals does it need stations.
void CVehicleRoutingTable::setMode(UnsealMode next)
{
    mode = next;
    modes[size_t(mode) - 1]->setChecked(true);
    const bool hasStations = mode == UnsealMode::AtStations;
    for (QWidget* part : std::initializer_list<QWidget*>{treeGroup, assignButton, removeButton, listGroup})
        part->setEnabled(hasStations);
    tree->stations().setChecked(hasStations ? listed() : std::vector<QString>());
}

// --- The stations ---

std::vector<QString> CVehicleRoutingTable::listed() const
{
    std::vector<QString> codes;
    for (int row = 0; row < assigned->topLevelItemCount(); ++row)
        codes.push_back(assigned->topLevelItem(row)->text(codeColumn));
    return codes;
}

StationAssignment CVehicleRoutingTable::shown() const
{
    if (mode != UnsealMode::AtStations)
        return {mode, {}};
    std::vector<QString> codes = listed();
    std::ranges::sort(codes);
    return {mode, std::move(codes)};
}

/// Of those that the tree doesn't know, only the code can be told; they stay with the vehicle.
void CVehicleRoutingTable::showStations(const std::vector<QString>& codes)
{
    assigned->clear();
    for (const QString& code : codes) {
        const GIS_FIXED_POINT station = app.stations.FindStation(code).value_or(GIS_FIXED_POINT());
        assigned->addRow({QString::number(assigned->topLevelItemCount() + 1), station.SpecialityName, code,
                          station.LockCard, station.UnLockCard});
    }
}

/// What the list would have with the stations that are ticked.
std::vector<QString> CVehicleRoutingTable::chosen() const
{
    std::vector<QString> codes = listed();
    std::erase_if(codes, [this](const QString& code) { return app.stations.FindStation(code).has_value(); });
    std::ranges::copy(tree->stations().checked(), std::back_inserter(codes));
    return codes;
}

void CVehicleRoutingTable::assignChecked()
{
    showStations(chosen());
}

/// Stations are ticked, here or there, but were not moved yet.
bool CVehicleRoutingTable::isChoosing() const
{
    return mode == UnsealMode::AtStations &&
           (!std::ranges::is_permutation(chosen(), listed()) || !assigned->checkedRows().empty());
}

void CVehicleRoutingTable::removeChecked()
{
    const std::vector<int> rows = assigned->checkedRows();
    std::vector<QString> codes = listed();
    for (auto row = rows.rbegin(); row != rows.rend(); ++row)
        codes.erase(codes.begin() + *row);
    showStations(codes);
    tree->stations().setChecked(codes);
}

bool CVehicleRoutingTable::apply()
{
    record.values = shown();
    // In other modes the platform wants one, too.
    const QString any = app.stations.GetFirstStation().value_or(GIS_FIXED_POINT()).Identifier;
    const size_t count = mode == UnsealMode::AtStations ? record.values.stations.size() : !any.isEmpty();
    if (count == 0 || count > mostStations) {
        constexpr quint32 noStations = 1846;
        const QString limit = u',' + fillText(LoadText(1342), {int(mostStations)});
        tell(LoadText(1336) + (count == 0 ? u": "_s + LoadText(noStations) : limit));
        return false;
    }
    const auto get = [&library = app.library, vehicle = vehicle] { return readAssignment(library, vehicle); };
    const auto set = [&library = app.library, vehicle = vehicle, any](StationAssignment next) {
        if (next.mode != UnsealMode::AtStations)
            next.stations = {any};
        return SetPuMapGasStation(library, vehicle, next);
    };
    const auto check = [](const StationAssignment&, const StationAssignment& next) {
        constexpr quint32 wrongCount = 2773;
        const bool isPossible = !next.stations.empty() && next.stations.size() <= mostStations;
        return next.mode != UnsealMode::AtStations || isPossible ? 0 : wrongCount;
    };
    applyButton->setEnabled(false);
    latest = ++orders;
    app.orders.give(vehicle.PUID, record.set(get, set, check), this,
                    [this, number = latest, to = vehicle](const OrderResult& order) {
                        if (number == latest)
                            return applied(order);
                        // The operator has gone on. What was read meanwhile may be older.
                        const bool isShown = !latest && isVisible() && vehicle.PUID == to.PUID;
                        if (isShown && !isChanged() && !isChoosing())
                            LoadAssignment();
                        if (order.isDone())
                            app.ShowNote(NoteKind::Notice, to.PUName + u'\n' + LoadText(1057));
                        else
                            app.tellFailure(to.PUName, order, 1336);
                    });
    return true;
}

void CVehicleRoutingTable::applied(const OrderResult& order)
{
    constexpr quint32 othersWereKept = 2763;
    record.values = shown();
    const bool hasOthers = record.setEnded(order);
    if (!(record.values == shown())) {
        // Those of the operator stay in the list, for the case that they count again.
        if (record.values.mode == UnsealMode::AtStations)
            showStations(record.values.stations);
        setMode(record.values.mode);
    }
    applyButton->setEnabled(assignment->isEnabled());
    const QString done = LoadText(1057) + (hasOthers ? u' ' + LoadText(othersWereKept) : QString());
    tell(endText(order, done, LoadText(1336), app.edition().ErrorReport));
}

void CVehicleRoutingTable::tell(const QString& text)
{
    status->setText(text);
    statusEnd.start(5s);
}

bool CVehicleRoutingTable::isChanged() const
{
    return assignment->isEnabled() && !(shown() == record.told());
}

bool CVehicleRoutingTable::mayClose()
{
    return mayLeave({.question = LoadText(2612).arg(vehicle.PUName),
                     .exist = [this] { return isChanged(); },
                     .keep = [this] { return apply(); }});
}

/// The user has signed out: nothing is asked.
void CVehicleRoutingTable::ResetContent()
{
    assignment->setEnabled(false);
    close();
}

void CVehicleRoutingTable::closeEvent(QCloseEvent* event)
{
    if (!mayClose()) {
        event->ignore();
        return;
    }
    assignment->setEnabled(false);
    latest = 0;
    reading.cancel();
    showStations({});
    tree->stations().setChecked({});
    PopupWindow::closeEvent(event);
}
