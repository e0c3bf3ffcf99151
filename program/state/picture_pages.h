#pragma once

#include <span>
#include <unordered_map>
#include <vector>

#include <QTime>

/// A snapshot of some day.
struct DayPicture
{
    QTime time;
    int number = 1; ///< among those of its second

    /// "07-30-00.1.jpeg"
    QString name() const;
};

/// A day's pictures in pages, and the pages that the strip shows side by side.
class PicturePages
{
public:
    static constexpr int PageSize = 16;

    /// In the order of their times. Nothing is selected.
    void set(std::vector<DayPicture> pictures);
    int count() const { return int((pictures.size() + PageSize - 1) / PageSize); }
    std::span<const DayPicture> page(int number) const;
    /// When the next page begins; of the last page, its last picture.
    QTime end(int number) const;
    /// The page that begins with the picture of this name; -1 when none does.
    int pageOf(const QString& name) const;

    /// How many pages fit into the strip.
    void setRoom(int pages);
    int first() const { return firstShown; }
    /// Behind the last one shown.
    int last() const { return std::min(firstShown + room, count()); }
    bool isShown(int number) const { return number >= first() && number < last(); }
    /// To later pages, or to earlier ones. False when there are none.
    bool scroll(int pages);

    /// A page that the strip does not show comes into its middle. -1 for none.
    void select(int number);
    int selected() const { return selectedPage; }

private:
    void showFrom(int number);

    std::vector<DayPicture> pictures;
    std::unordered_map<QString, int> pagesByName; ///< of their first pictures
    int room = 1;
    int firstShown = 0;
    int selectedPage = -1;
};
