#pragma once

#include <functional>
#include <initializer_list>
#include <optional>
#include <type_traits>
#include <vector>

#include <QTime>
#include <QWidget>

class CNumEdit;
class QCheckBox;
class QComboBox;
class QGridLayout;
class QHBoxLayout;
class QLabel;
class QLineEdit;
class QTimeEdit;
class QVBoxLayout;

/// The texts of a list, made anew in each language: texts by their numbers, or what a function returns.
class Entries
{
public:
    Entries(std::initializer_list<quint32> texts);
    Entries(std::function<QStringList()> texts) : make(std::move(texts)) {}
    QStringList texts() const { return make(); }

private:
    std::function<QStringList()> make;
};
/// Each number, a blank and the unit: "10 seconds".
Entries withUnit(std::initializer_list<int> numbers, quint32 unit);

/// Where a value is kept that a control shows.
template <typename Value>
struct Place
{
    std::function<Value()> get;
    std::function<void(const Value&)> set;
};
/// A field of whatever record the owner is at that moment.
template <typename Owner, typename Value>
auto placeOf(std::function<Owner&()> owner, Value Owner::*field)
{
    using Shown = std::conditional_t<std::is_same_v<Value, QString>, QString, qint64>;
    return Place<Shown>{[owner, field] { return Shown(owner().*field); },
                        [owner, field](const Shown& value) { owner().*field = Value(value); }};
}

/// An entry of a list that stands for a value of its own, not for its position.
struct ListedValue
{
    qint64 value = 0;
    QString text;
};

/// Rows of labels and controls, each for a value that is kept elsewhere. Only what the operator changes is
/// ever stored: a value that a control cannot show, or a list lacks, stays as it is. Of one that a list lacks
/// its number is shown. Names are numbers of texts.
class ValueForm : public QWidget
{
    Q_OBJECT

public:
    ValueForm();

    /// The rows that follow stand in a group of this name.
    void addGroup(quint32 name);
    /// The value is the position in the list.
    QComboBox* addChoice(quint32 name, const Entries& entries, const Place<qint64>& value);
    /// A list that depends on other values: it is made anew each time the values are shown, and by relist().
    QComboBox* addList(quint32 name, std::function<std::vector<ListedValue>()> entries,
                       const Place<qint64>& value);
    /// The first entry is chosen.
    void relist(QComboBox* list);
    /// 0 or 1.
    QCheckBox* addCheck(quint32 name, const Place<qint64>& value);
    /// The longest that can be typed counts in bytes of the platform's code page.
    CNumEdit* addText(quint32 name, int longest, const Place<QString>& value);
    /// An empty field leaves the value as it was.
    CNumEdit* addNumber(quint32 name, const Place<qint64>& value);
    /// A number that may be 0, for which an empty field stands, too.
    CNumEdit* addCount(quint32 name, int longest, const Place<qint64>& value);
    /// Hours and minutes.
    QTimeEdit* addTime(quint32 name, const Place<QTime>& value);
    /// Words that cannot be changed.
    QLabel* addWords(quint32 name, const std::function<QString()>& words);
    /// Any control, which the page itself fills and reads. Without a name it takes the whole width; a broad
    /// one takes what the label leaves.
    enum class Width
    {
        Field,
        Broad
    };
    void addRow(quint32 name, QWidget* control, Width width = Width::Field);
    /// Stands at the right of the control in the last row.
    void addBeside(QWidget* control);
    /// The same for the unit of a value.
    void addUnit(quint32 text);
    /// Stands at the right of all rows.
    void addAside(QWidget* control);
    /// A control that changes no value, but chooses what is shown.
    void keepUsable(const QWidget* control);
    /// Until the next call, the values can be seen but not changed.
    void setReadOnly(bool readOnly);
    /// Hides or shows a control together with its label.
    void setRowVisible(const QWidget* control, bool visible);

    /// For controls that the page makes itself: their texts, and what they do in showValues and takeValues.
    void setTextOf(QWidget* labelOrButton, quint32 text);
    void addValue(std::function<void()> show, std::function<void()> take);

    /// Shows what is kept.
    void showValues();
    /// Keeps what the operator has changed since.
    void takeValues();
    /// Sets all texts, and lists their entries anew.
    void reloadTexts();

private:
    struct Value
    {
        std::function<void()> show;
        std::function<void()> take;
    };
    struct Row
    {
        const QWidget* control;
        QLabel* label;
    };

    CNumEdit* addEdit(quint32 name);
    CNumEdit* addDigits(quint32 name, const Place<qint64>& value, std::optional<qint64> empty);

    struct List
    {
        QComboBox* box;
        std::function<std::vector<ListedValue>()> entries;
    };
    void fill(const List& list, const QVariant& chosen);

    QHBoxLayout* sides;
    QVBoxLayout* left;
    QGridLayout* rowsOfAll;
    QGridLayout* grid; ///< of the group to which rows are added
    std::vector<List> lists;
    std::vector<Value> values;
    std::vector<Row> rows;
    std::vector<QWidget*> controls; ///< that change values
    std::vector<QWidget*> locked;   ///< those that could be used before the form became read-only
    std::vector<std::function<void()>> texts;
};
