#include "program/controls/check_combo_box.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QStylePainter>

CCheckComboBox::CCheckComboBox(QWidget* parent) : QComboBox(parent)
{
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(16);
    view()->installEventFilter(this);
    view()->viewport()->installEventFilter(this);
}

void CCheckComboBox::setItems(const QStringList& texts, bool checked)
{
    clear();
    addItems(texts);
    setAllChecked(checked);
}

void CCheckComboBox::setChecked(int index, bool checked)
{
    setItemData(index, checked ? Qt::Checked : Qt::Unchecked, Qt::CheckStateRole);
    update();
}

void CCheckComboBox::setAllChecked(bool checked)
{
    for (int i = 0; i < count(); ++i)
        setChecked(i, checked);
}

bool CCheckComboBox::isChecked(int index) const
{
    return itemData(index, Qt::CheckStateRole).toInt() == Qt::Checked;
}

bool CCheckComboBox::areAllChecked() const
{
    return checkedItems().size() == size_t(count());
}

std::vector<int> CCheckComboBox::checkedItems() const
{
    std::vector<int> checked;
    for (int i = 0; i < count(); ++i) {
        if (isChecked(i))
            checked.push_back(i);
    }
    return checked;
}

void CCheckComboBox::toggle(int index)
{
    if (index < 0)
        return;
    setChecked(index, !isChecked(index));
    emit checksChanged();
}

bool CCheckComboBox::eventFilter(QObject* watched, QEvent* event)
{
    const auto entry = [this, event] {
        return view()->indexAt(static_cast<QMouseEvent*>(event)->position().toPoint()).row();
    };
    const bool isPress =
        event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
    if (watched == view()->viewport() && isPress)
        pressed = entry();
    // Left to the list, these would choose an entry and close it.
    if (watched == view()->viewport() && event->type() == QEvent::MouseButtonRelease) {
        // The click that opens the list ends in it, too.
        if (const int released = entry(); std::exchange(pressed, -1) == released)
            toggle(released);
        return true;
    }
    if (watched == view() && event->type() == QEvent::KeyPress &&
        static_cast<QKeyEvent*>(event)->key() == Qt::Key_Space) {
        toggle(view()->currentIndex().row());
        return true;
    }
    return QComboBox::eventFilter(watched, event);
}

void CCheckComboBox::paintEvent(QPaintEvent*)
{
    QStringList names;
    for (const int index : checkedItems())
        names += itemText(index);

    QStyleOptionComboBox option;
    initStyleOption(&option);
    const int room =
        style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this).width();
    option.currentText = fontMetrics().elidedText(names.join(QStringLiteral(", ")), Qt::ElideRight, room);
    option.currentIcon = {};
    QStylePainter painter(this);
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    painter.drawControl(QStyle::CE_ComboBoxLabel, option);
}
