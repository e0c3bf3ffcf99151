#include "program/controls/time_field.h"

#include <algorithm>

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QLineEdit>

template <typename Base>
TimeField<Base>::TimeField(const QString& format)
{
    this->setTimeSpec(Qt::UTC); // in which no hour is missing
    this->setDisplayFormat(format);
    this->lineEdit()->installEventFilter(this);
}

template <typename Base>
void TimeField<Base>::selectPart()
{
    this->setSelectedSection(this->currentSection());
}

/// A double click would take the whole time for one word.
template <typename Base>
bool TimeField<Base>::eventFilter(QObject* watched, QEvent* event)
{
    const bool isDoubleClick = event->type() == QEvent::MouseButtonDblClick;
    if (!isDoubleClick && event->type() != QEvent::MouseButtonRelease)
        return Base::eventFilter(watched, event);
    isPartFull = false;
    if (isDoubleClick || !this->lineEdit()->hasSelectedText()) // else text was marked with the mouse
        selectPart();
    return isDoubleClick;
}

/// Pressed on the way to another key.
static bool isModifier(int key)
{
    constexpr int modifiers[] = {Qt::Key_Shift, Qt::Key_Control,  Qt::Key_Alt,
                                 Qt::Key_AltGr, Qt::Key_CapsLock, Qt::Key_Meta};
    return std::ranges::find(modifiers, key) != std::end(modifiers);
}

template <typename Base>
void TimeField<Base>::keyPressEvent(QKeyEvent* event)
{
    if (isModifier(event->key()))
        return Base::keyPressEvent(event);
    // Separators are neither.
    const auto isOfOnePart = [](const QString& text) {
        return std::ranges::all_of(text, [](QChar character) { return character.isLetterOrNumber(); });
    };
    if (event->matches(QKeySequence::Paste)) {
        if (!isOfOnePart(QApplication::clipboard()->text().trimmed()))
            this->lineEdit()->selectAll();
        return Base::keyPressEvent(event);
    }

    const QString typed = event->text();
    const bool isCommand = event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    const bool isText = !isCommand && !typed.isEmpty() && typed[0].isPrint();
    const bool erases = event->key() == Qt::Key_Backspace || event->key() == Qt::Key_Delete;
    if ((isText || erases) && !isOfOnePart(this->lineEdit()->selectedText())) {
        this->setCurrentSectionIndex(0); // begins anew
        selectPart();
    }
    const bool wasFull = std::exchange(isPartFull, false);
    if (isText && !isOfOnePart(typed)) {
        if (!wasFull && this->currentSectionIndex() + 1 < this->sectionCount()) {
            this->setCurrentSectionIndex(this->currentSectionIndex() + 1);
            selectPart();
        }
        return;
    }
    const int part = this->currentSectionIndex();
    Base::keyPressEvent(event);
    isPartFull = isText && this->currentSectionIndex() != part;
}

/// Its "Copy" and "Paste" are about the whole text.
template <typename Base>
void TimeField<Base>::contextMenuEvent(QContextMenuEvent* event)
{
    this->lineEdit()->selectAll();
    Base::contextMenuEvent(event);
}

template <typename Base>
QValidator::State TimeField<Base>::validate(QString& text, int& cursor) const
{
    text = text.trimmed(); // a cell copied from a table ends with a line break
    cursor = std::min(cursor, int(text.size()));
    return Base::validate(text, cursor);
}

template class TimeField<QDateEdit>;
template class TimeField<QTimeEdit>;
template class TimeField<QDateTimeEdit>;
