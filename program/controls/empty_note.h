#pragma once

#include <QLabel>

class QAbstractItemView;

/// Tells in the middle of an empty list why it is empty. It belongs to the list and comes and goes with its
/// rows.
class EmptyNote : public QWidget
{
    Q_OBJECT

public:
    /// The picture is one of the skin's whose names begin with Empty_.
    EmptyNote(QAbstractItemView* list, const QString& picture);

    /// What is missing, and why or what to do about it.
    void setTexts(const QString& missing, const QString& advice);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void update();

    QAbstractItemView* list;
    QLabel* missing;
    QLabel* advice;
};
