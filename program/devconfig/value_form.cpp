#include "program/devconfig/value_form.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QSignalBlocker>

#include "program/controls/num_edit.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "program/controls/time_field.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int labelWidth = 190, fieldWidth = 210;

QGridLayout* makeGrid(QWidget* parent = nullptr)
{
    auto grid = new QGridLayout(parent);
    grid->setSpacing(8);
    grid->setColumnMinimumWidth(0, labelWidth);
    grid->setColumnMinimumWidth(1, fieldWidth);
    grid->setColumnStretch(3, 1);
    return grid;
}

/// Stores a control's value when it has one, and another than was shown.
template <typename Value, typename Show, typename Read>
std::pair<std::function<void()>, std::function<void()>> changes(const Place<Value>& place, const Show& show,
                                                                const Read& read)
{
    auto shown = std::make_shared<std::optional<Value>>();
    return {[place, show, read, shown] {
                show(place.get());
                *shown = read();
            },
            [place, read, shown] {
                const std::optional<Value> now = read();
                if (now && now != *shown)
                    place.set(*now);
                *shown = now;
            }};
}

std::optional<qint64> chosenIn(const QComboBox* box, const QVariant& value)
{
    return box->currentIndex() < 0 ? std::nullopt : std::optional(value.toLongLong());
}
} // namespace

Entries::Entries(std::initializer_list<quint32> texts)
    : make([numbers = std::vector(texts)] {
          QStringList entries;
          for (const quint32 number : numbers)
              entries += LoadText(number);
          return entries;
      })
{
}

Entries withUnit(std::initializer_list<int> numbers, quint32 unit)
{
    return Entries([numbers = std::vector(numbers), unit] {
        QStringList entries;
        for (const int number : numbers)
            entries += u"%1 %2"_s.arg(number).arg(LoadText(unit));
        return entries;
    });
}

ValueForm::ValueForm()
    : sides(new QHBoxLayout(this)), left(new QVBoxLayout), rowsOfAll(makeGrid()), grid(rowsOfAll)
{
    sides->setContentsMargins(0, 0, 0, 0);
    sides->setSpacing(24);
    sides->addLayout(left);
    left->addLayout(rowsOfAll);
}

void ValueForm::addGroup(quint32 name)
{
    auto group = new QGroupBox;
    rowsOfAll->addWidget(group, rowsOfAll->rowCount(), 0, 1, -1);
    grid = makeGrid(group);
    texts.emplace_back([group, name] { group->setTitle(LoadText(name)); });
}

void ValueForm::addRow(quint32 name, QWidget* control, Width width)
{
    controls.push_back(control);
    const int row = grid->rowCount();
    if (name == 0) {
        grid->addWidget(control, row, 0, 1, -1);
        return;
    }
    auto label = new QLabel;
    grid->addWidget(label, row, 0, Qt::AlignRight | Qt::AlignVCenter);
    if (width == Width::Broad)
        grid->addWidget(control, row, 1, 1, -1);
    else
        grid->addWidget(control, row, 1);
    label->setBuddy(control);
    rows.push_back({control, label});
    setTextOf(label, name);
}

void ValueForm::addBeside(QWidget* control)
{
    controls.push_back(control);
    grid->addWidget(control, grid->rowCount() - 1, 2);
}

void ValueForm::addUnit(quint32 text)
{
    auto unit = new QLabel;
    setTextOf(unit, text);
    addBeside(unit);
}

void ValueForm::addAside(QWidget* control)
{
    controls.push_back(control);
    left->addStretch();
    sides->addWidget(control, 1);
}

void ValueForm::keepUsable(const QWidget* control)
{
    std::erase(controls, control);
}

void ValueForm::setReadOnly(bool readOnly)
{
    for (QWidget* control : std::exchange(locked, {}))
        control->setEnabled(true);
    for (QWidget* control : controls) {
        if (!readOnly || !control->isEnabledTo(this) || qobject_cast<QLabel*>(control))
            continue;
        control->setEnabled(false);
        locked.push_back(control);
    }
    for (ValueForm* inner : findChildren<ValueForm*>())
        inner->setReadOnly(readOnly);
}

void ValueForm::setRowVisible(const QWidget* control, bool visible)
{
    for (const Row& row : rows) {
        if (row.control == control)
            row.label->setVisible(visible);
    }
    const_cast<QWidget*>(control)->setVisible(visible);
}

void ValueForm::setTextOf(QWidget* labelOrButton, quint32 text)
{
    texts.emplace_back([labelOrButton, text] { labelOrButton->setProperty("text", LoadText(text)); });
}

void ValueForm::addValue(std::function<void()> show, std::function<void()> take)
{
    values.push_back({std::move(show), std::move(take)});
}

QComboBox* ValueForm::addChoice(quint32 name, const Entries& entries, const Place<qint64>& value)
{
    auto box = new QComboBox;
    addRow(name, box);
    texts.emplace_back([box, entries] {
        const QSignalBlocker quiet(box);
        const int chosen = box->currentIndex();
        box->clear();
        box->addItems(entries.texts());
        box->setCurrentIndex(chosen);
    });
    const auto [show, take] = changes(
        value,
        [box](qint64 index) {
            box->setPlaceholderText(u'#' + QString::number(index)); // nobody knows what it stands for
            box->setCurrentIndex(index >= 0 && index < box->count() ? int(index) : -1);
        },
        [box] { return chosenIn(box, box->currentIndex()); });
    addValue(show, take);
    return box;
}

void ValueForm::fill(const List& list, const QVariant& chosen)
{
    const QSignalBlocker quiet(list.box);
    list.box->clear();
    for (const ListedValue& entry : list.entries())
        list.box->addItem(entry.text, entry.value);
    list.box->setCurrentIndex(list.box->findData(chosen));
}

QComboBox* ValueForm::addList(quint32 name, std::function<std::vector<ListedValue>()> entries,
                              const Place<qint64>& value)
{
    auto box = new QComboBox;
    addRow(name, box);
    const List list{box, std::move(entries)};
    lists.push_back(list);
    const auto [show, take] = changes(
        value,
        [this, list](qint64 chosen) {
            list.box->setPlaceholderText(QString::number(chosen));
            fill(list, chosen);
        },
        [box] { return chosenIn(box, box->currentData()); });
    addValue(show, take);
    return box;
}

void ValueForm::relist(QComboBox* list)
{
    fill(*std::ranges::find(lists, list, &List::box), {});
    list->setCurrentIndex(0);
}

QCheckBox* ValueForm::addCheck(quint32 name, const Place<qint64>& value)
{
    auto box = new QCheckBox;
    controls.push_back(box);
    grid->addWidget(box, grid->rowCount(), 1, 1, -1);
    setTextOf(box, name);
    const auto [show, take] = changes(
        value, [box](qint64 on) { box->setChecked(on != 0); }, [box] { return qint64(box->isChecked()); });
    addValue(show, take);
    return box;
}

CNumEdit* ValueForm::addEdit(quint32 name)
{
    auto edit = new CNumEdit;
    addRow(name, edit);
    return edit;
}

CNumEdit* ValueForm::addText(quint32 name, int longest, const Place<QString>& value)
{
    CNumEdit* edit = addEdit(name);
    edit->SetFormat(CNumEdit::Format::Text, longest);
    const auto [show, take] = changes(
        value, [edit](const QString& text) { edit->setText(text); }, [edit] { return edit->text(); });
    addValue(show, take);
    return edit;
}

CNumEdit* ValueForm::addNumber(quint32 name, const Place<qint64>& value)
{
    return addDigits(name, value, {});
}

CNumEdit* ValueForm::addCount(quint32 name, int longest, const Place<qint64>& value)
{
    CNumEdit* edit = addDigits(name, value, 0);
    edit->SetFormat(CNumEdit::Format::Count, longest);
    return edit;
}

CNumEdit* ValueForm::addDigits(quint32 name, const Place<qint64>& value, std::optional<qint64> empty)
{
    CNumEdit* edit = addEdit(name);
    const auto [show, take] = changes(
        value, [edit](qint64 number) { edit->setText(QString::number(number)); },
        [edit, value, empty] {
            if (edit->text().isEmpty())
                edit->setText(QString::number(empty ? *empty : value.get()));
            return edit->text().toLongLong();
        });
    addValue(show, take);
    return edit;
}

QTimeEdit* ValueForm::addTime(quint32 name, const Place<QTime>& value)
{
    auto edit = new TimeField<QTimeEdit>(u"HH:mm"_s);
    addRow(name, edit);
    const auto [show, take] = changes(
        value, [edit](const QTime& time) { edit->setTime(time.isValid() ? time : QTime(0, 0)); },
        [edit] { return edit->time(); });
    addValue(show, take);
    return edit;
}

QLabel* ValueForm::addWords(quint32 name, const std::function<QString()>& words)
{
    auto label = new QLabel;
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    label->setMinimumHeight(25); // as a field
    addRow(name, label);
    addValue([label, words] { label->setText(words()); }, [] {});
    return label;
}

void ValueForm::showValues()
{
    for (const Value& value : values)
        value.show();
}

void ValueForm::takeValues()
{
    for (const Value& value : values)
        value.take();
}

void ValueForm::reloadTexts()
{
    for (const auto& set : texts)
        set();
}
