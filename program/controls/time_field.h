#pragma once

#include <QDateTimeEdit>

/// A field for a date, a time or both, as Base says: QDateEdit, QTimeEdit or QDateTimeEdit. It takes them as
/// people type them: a click selects the part that it hits, "10:15:25" can be typed with or without its
/// colons, and whole texts can be typed over or pasted. It knows no time zone: ask for its date() and time().
template <typename Base>
class TimeField : public Base
{
public:
    explicit TimeField(const QString& format);

    QValidator::State validate(QString& text, int& cursor) const override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void selectPart();

    bool isPartFull = false; ///< the part before the selected one has just been typed to its end
};

extern template class TimeField<QDateEdit>;
extern template class TimeField<QTimeEdit>;
extern template class TimeField<QDateTimeEdit>;
