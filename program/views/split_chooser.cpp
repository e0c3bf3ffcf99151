/*
 * Lays out one picture button for each arrangement and reports the pressed one by its count and
 * variant. The constructor fills a map keyed by that pair; showAt() uses it to mark the present
 * arrangement, and ReloadTexts() takes the number for each tool tip from the key.
 */
#include "program/views/split_chooser.h"

#include <QGridLayout>
#include <QScreen>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

CSplitDlg::CSplitDlg(QWidget* parent) : CCuDialog(parent)
{
    setWindowFlags(Qt::Popup);
    struct Arrangement
    {
        const char* image;
        int count;
        int variant = 0;
    };
    constexpr Arrangement arrangements[] = {
        {"01", 1},       {"04", 4},    {"06", 6},       {"08", 8},  {"09", 9},  {"10_0", 10},
        {"10_1", 10, 1}, {"13_0", 13}, {"13_1", 13, 1}, {"14", 14}, {"16", 16}, {"25", 25},
    };
    constexpr int columns = 4;
    auto layout = new QGridLayout(this);
    layout->setContentsMargins(4, 4, 4, 4);
    layout->setSpacing(2);
    for (const auto& [image, count, variant] : arrangements) {
        auto button = new CPngButton;
        button->SetPngImage(u"WndNum_%1.png"_s.arg(QLatin1StringView(image)));
        buttons[{count, variant}] = button;
        // Counted before the button is added, so it is the button's own number from 0: the
        // seventh, 10_1, has place 6 and goes to row 1, column 2.
        const int place = layout->count();
        layout->addWidget(button, place / columns, place % columns);
        connect(button, &CPngButton::clicked, this, [this, count = count, variant = variant] {
            hide();
            emit chosen(count, variant);
        });
    }
    ReloadTexts();
}

void CSplitDlg::ReloadTexts()
{
    for (const auto& [arrangement, button] : buttons)
        button->setToolTip(fillText(LoadText(1427), {arrangement.first}));
}

void CSplitDlg::showAt(const QWidget* button, std::pair<int, int> present)
{
    for (const auto& [arrangement, choice] : buttons)
        choice->SetSelected(arrangement == present);
    constexpr int gap = 5;
    // The size has to be settled first, as height() decides below whether there is room.
    adjustSize();
    QPoint place = button->mapToGlobal(QPoint(gap, button->height() + gap));
    // With a height of 120 and a button from 1000 to 1024, the place below would be 1029 and end
    // at 1149. On a screen that ends at 1079 it goes to 1000 - 5 - 120 = 875 instead.
    if (place.y() + height() > button->screen()->availableGeometry().bottom())
        place.setY(button->mapToGlobal(QPoint()).y() - gap - height());
    move(place);
    show();
}
