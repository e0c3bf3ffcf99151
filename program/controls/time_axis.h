#pragma once

#include <optional>
#include <vector>

#include <QDateTime>

/// Which part of some days of the platform a time line shows, and where a moment lies in it. Pixels count
/// from the left end of what is shown.
class TimeAxis
{
public:
    static constexpr int Ticks = 12; ///< across the width

    /// For each level of zoom the minutes between two ticks.
    explicit TimeAxis(std::vector<int> levels = {120, 60, 30, 15, 10, 5}) : minutes(std::move(levels)) {}

    /// Shows the first day from its start, at the widest level.
    void setDays(QDate first, QDate last);
    void setWidth(int pixels);

    int x(const QDateTime& time) const;
    QDateTime time(int x) const;
    /// Whether the moment is in view.
    bool shows(const QDateTime& time) const;
    /// Moments that have a mark, of those in view.
    std::vector<QDateTime> ticks() const;

    /// One level in or out. This moment, or the one at this place, stays where it is unless the days end.
    void zoom(bool in, const QDateTime& kept);
    void zoom(bool in, int x) { zoom(in, time(x)); }
    /// What stays where it is when a button zooms: what plays if it is in view, else the left end.
    QDateTime keptByButtons(const std::optional<QDateTime>& playing) const;
    int level() const { return zoomLevel; }
    bool mayZoom(bool in) const { return in ? zoomLevel + 1 < int(minutes.size()) : zoomLevel > 0; }
    /// Moves to later moments, or to earlier ones, as far as the days go.
    void scroll(qint64 milliseconds);
    void scrollPixels(int pixels);
    /// The moment becomes the first one in view.
    void scrollTo(const QDateTime& time);
    /// As the arrows and the keys for pages, begin and end say; false for other keys.
    bool scrollByKey(int key);
    /// What one tick stands for, in milliseconds.
    qint64 tick() const;

private:
    std::vector<int> minutes;
    qint64 inView() const { return Ticks * tick(); }

    // Milliseconds since 1970
    qint64 begin = 0;
    qint64 end = 0;
    qint64 left = 0; ///< the first moment in view
    int width = 1;
    int zoomLevel = 0;
};
