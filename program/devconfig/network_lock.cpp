#include "program/devconfig/network_lock.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QWheelEvent>

#include "netclient/devcontrol/locks.h"
#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int longestId = 15;

/// A list that is made when it opens, and that only a choice from it or typing changes.
class LockIdBox : public QComboBox
{
public:
    explicit LockIdBox(std::function<void()> fill) : fill(std::move(fill))
    {
        setEditable(true);
        setInsertPolicy(NoInsert);
        lineEdit()->setMaxLength(longestId);
        setCompleter(nullptr);
    }
    void showPopup() override
    {
        fill();
        QComboBox::showPopup();
    }

protected:
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }

private:
    const std::function<void()> fill;
};

Answer<ElectronicLocks> getPlaces(LibInstance& library, const VideoRequest& vehicle)
{
    const Answer<ELockSet> set = GetElectronicLockID(library, vehicle);
    if (!set)
        return set.result;
    ElectronicLocks locks;
    for (size_t place = 0; place < locks.places.size(); ++place)
        locks.places[place].Id = int(place);
    for (const ELockEntry& lock : *set) {
        if (lock.Id >= 0 && lock.Id < int(locks.places.size()))
            locks.places[size_t(lock.Id)] = lock;
    }
    return locks;
}

Answer<ElectronicLocks> getLocks(LibInstance& library, const VideoRequest& vehicle)
{
    Answer<ElectronicLocks> locks = getPlaces(library, vehicle);
    if (!locks)
        return locks;
    const Answer<ELockSet> found = SearchElectronicLockID(library, vehicle);
    if (!found)
        return found.result;
    for (const ELockEntry& lock : *found) {
        if (!lock.LockId.isEmpty() && !locks->found.contains(lock.LockId))
            locks.value.found.append(lock.LockId);
    }
    return locks;
}

/// No lock can be at two places.
bool isPossible(const ELockSet& locks, const QString& id)
{
    const QString none = u"000000"_s, any = u"999999"_s;
    return id != none &&
           (id == any || id.isEmpty() || std::ranges::count(locks, id, &ELockEntry::LockId) == 1);
}

KestriloResult setLocks(LibInstance& library, const VideoRequest& vehicle, const ElectronicLocks& locks)
{
    return SetElectronicLockID(library, vehicle, locks.places);
}
} // namespace

CNetworkLock::CNetworkLock(CDunmarrowApp& app) : ParamPage(app, 765, getLocks, setLocks)
{
    auto table = new QWidget;
    auto grid = new QGridLayout(table);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setHorizontalSpacing(24);
    grid->setColumnStretch(3, 1);
    for (int column = 0; column < 3; ++column) {
        headings[size_t(column)] = new QLabel;
        Theme::setLook(headings[size_t(column)], Theme::Look::Note);
        grid->addWidget(headings[size_t(column)], 0, column);
    }
    form.setTextOf(headings[0], 1321);
    form.setTextOf(headings[1], 1323);
    form.setTextOf(headings[2], 1322);
    for (size_t place = 0; place < rows.size(); ++place) {
        Row& row = rows[place];
        row = {new QLabel, new QCheckBox, new LockIdBox([this, place] { listFreeLocks(place); })};
        row.id->setMinimumWidth(140);
        grid->addWidget(row.name, int(place) + 1, 0);
        grid->addWidget(row.used, int(place) + 1, 1);
        grid->addWidget(row.id, int(place) + 1, 2);
        connect(row.used, &QCheckBox::toggled, row.id, &QWidget::setEnabled);
        form.addValue([this, place] { showPlace(place); }, [this, place] { takePlace(place); });
    }
    form.addRow(0, table);
    ReloadTexts();
}

void CNetworkLock::ReloadTexts()
{
    ParamPage::ReloadTexts();
    for (size_t place = 0; place < rows.size(); ++place)
        rows[place].name->setText(lockName(place));
}

void CNetworkLock::showPlace(size_t place)
{
    Row& row = rows[place];
    const ELockEntry& lock = values.places[place];
    row.id->clear();
    row.id->setEditText(lock.LockId);
    Theme::setLook(row.id, Theme::Look::Normal);
    row.used->setChecked(lock.LockFlag);
    row.id->setEnabled(lock.LockFlag);
}

void CNetworkLock::takePlace(size_t place)
{
    Row& row = rows[place];
    ELockEntry& lock = values.places[place];
    lock.LockFlag = row.used->isChecked();
    lock.LockId = row.id->currentText();
}

void CNetworkLock::listFreeLocks(size_t place)
{
    QComboBox* box = rows[place].id;
    const QString current = box->currentText();
    QStringList free{told().places[place].LockId};
    free += values.found;
    free.removeDuplicates();
    free.removeAll(QString());
    for (const Row& other : rows) {
        if (other.id != box)
            free.removeAll(other.id->currentText());
    }
    box->clear();
    box->addItems(free);
    box->setCurrentIndex(free.indexOf(current));
    box->setEditText(current);
}

/// The controller needn't look for locks in reach once more.
CNetworkLock::Get CNetworkLock::requestAgain()
{
    return getPlaces;
}

bool CNetworkLock::check()
{
    bool isGood = true;
    for (size_t place = 0; place < rows.size(); ++place) {
        const ELockEntry& lock = values.places[place];
        const bool isMissing = lock.LockFlag && lock.LockId.isEmpty();
        // What the controller itself told stays.
        const bool isRight =
            lock == told().places[place] || (!isMissing && isPossible(values.places, lock.LockId));
        Theme::setLook(rows[place].id, isRight ? Theme::Look::Normal : Theme::Look::Error);
        isGood = isGood && isRight;
    }
    return isGood;
}

EditedRecord<ElectronicLocks>::Check CNetworkLock::checkOfBoth() const
{
    return [](const ElectronicLocks& now, const ElectronicLocks& next) -> quint32 {
        constexpr quint32 atTwoPlaces = 2771;
        for (size_t place = 0; place < next.places.size(); ++place) {
            const ELockEntry& lock = next.places[place];
            if (lock != now.places[place] && !isPossible(next.places, lock.LockId))
                return atTwoPlaces;
        }
        return 0;
    };
}
