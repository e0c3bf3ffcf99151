#pragma once

#include <set>

#include <QDate>
#include <QWidget>

class CPngButton;

/// A month's days in the platform's calendar, of which the operator chooses one, or some that follow each
/// other. Days with recordings have a mark. Months to come cannot be shown.
class CNewCalendarWnd : public QWidget
{
    Q_OBJECT

public:
    explicit CNewCalendarWnd(QWidget* parent = nullptr);

    /// Chooses the day and shows its month.
    void SetSelectedDate(QDate day);
    QDate firstDay() const { return std::min(anchor, rangeEnd); }
    QDate lastDay() const { return std::max(anchor, rangeEnd); }
    /// How many days can be chosen at once; one unless set.
    void SetMaxSelectDays(int days) { longest = days; }
    /// The first day of the month shown.
    QDate month() const { return shown; }

    void SetDayMark(QDate day);
    void ClearDayMarks();

    void ReloadTexts();

signals:
    /// Another month is shown, without marks.
    void monthChanged();
    void selectionChanged();

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    void showMonth(QDate day);
    void turn(int months);
    void select(QDate first, QDate last);
    void updateButtons();
    QDate dayAt(QPoint point) const;
    QRect cell(int number) const;
    QDate firstCell() const;

    QDate shown;
    QDate anchor;
    QDate rangeEnd;
    QDate hovered;
    bool isPicking = false;
    int longest = 1;
    std::set<QDate> marks;
    std::vector<std::pair<CPngButton*, int>> turns; ///< with the months that they turn by
};
