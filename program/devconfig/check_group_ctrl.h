#pragma once

#include <QWidget>

#include "program/controls/theme.h"

/// The 24 hours of a day in a row of cells that a click marks or clears, after one for all of them.
class CCheckGroupCtrl : public QWidget
{
    Q_OBJECT

public:
    explicit CCheckGroupCtrl(Theme::Colour colour);

    /// Bit h stands for the hour from h:00.
    quint32 hours() const { return marked; }
    void setHours(quint32 hours);

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    bool event(QEvent* event) override;

private:
    /// The cell for all comes first, then the hours.
    QRect cell(int index) const;

    const Theme::Colour colour;
    quint32 marked = 0;
};
