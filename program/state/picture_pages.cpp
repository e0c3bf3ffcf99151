#include "program/state/picture_pages.h"

using namespace Qt::StringLiterals;

QString DayPicture::name() const
{
    return time.toString(u"HH-mm-ss"_s) + u".%1.jpeg"_s.arg(number);
}

void PicturePages::set(std::vector<DayPicture> next)
{
    pictures = std::move(next);
    pagesByName.clear();
    for (int number = 0; number < count(); ++number)
        pagesByName.emplace(page(number).front().name(), number);
    firstShown = 0;
    selectedPage = -1;
}

std::span<const DayPicture> PicturePages::page(int number) const
{
    const size_t begin = size_t(number) * PageSize;
    return std::span(pictures).subspan(begin, std::min<size_t>(PageSize, pictures.size() - begin));
}

QTime PicturePages::end(int number) const
{
    return number + 1 < count() ? page(number + 1).front().time : pictures.back().time;
}

int PicturePages::pageOf(const QString& name) const
{
    const auto found = pagesByName.find(name);
    return found == pagesByName.end() ? -1 : found->second;
}

void PicturePages::setRoom(int pages)
{
    room = std::max(pages, 1);
    showFrom(firstShown);
}

void PicturePages::showFrom(int number)
{
    firstShown = std::clamp(number, 0, std::max(count() - room, 0));
}

bool PicturePages::scroll(int pages)
{
    const int before = firstShown;
    showFrom(firstShown + pages);
    return firstShown != before;
}

void PicturePages::select(int number)
{
    selectedPage = number;
    if (number >= 0 && !isShown(number))
        showFrom(number - room / 2);
}
