/*
 * Builds the title bar and, for two of the pages, a row of tabs. The position of a tab in tabs,
 * plus one, is its mode number, and all methods rely on that. A press only emits modeChosen(); the
 * marked tab and mode change when SetMode() is called.
 */
#include "program/views/top_title.h"

#include <QHBoxLayout>
#include <QLabel>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

CTopTitleDlg::CTopTitleDlg(CPage::Number page) : CCuDialog(nullptr, Place::Page), title(new QLabel)
{
    SetBkColor(Theme::bar);
    setFixedHeight(24);
    auto layout = new QHBoxLayout(this);
    layout->setContentsMargins(8, 0, 0, 0);
    layout->setSpacing(0);
    title->setStyleSheet(u"font-size: 17px; color: %1"_s.arg(QColor(Theme::strongText).name()));
    layout->addWidget(title);
    layout->addSpacing(24);

    // Map, video, pictures, video and map, pictures and map, follow; track, recordings, both.
    std::vector<quint32> texts;
    // The order decides the mode numbers: text 1030 is third and so stands for mode 3. Other pages
    // leave the list empty and get a title only.
    if (page == CPage::Live)
        texts = {1029, 1028, 1030, 1031, 1032, 1033};
    else if (page == CPage::RecordPlayback)
        texts = {1025, 1026, 1027};
    for (const quint32 text : texts) {
        auto button = new CPngButton;
        button->SetPngImage(u"PageTabBtn.png"_s);
        button->SetCaptionStyle({12, Theme::strongText});
        // Taken before the tab is appended, so the first one gets 1.
        const int number = int(tabs.size()) + 1;
        connect(button, &CPngButton::clicked, this, [this, number] {
            // mode is read at the time of the press, so the tab already shown stays silent.
            if (number != mode)
                emit modeChosen(number);
        });
        layout->addWidget(button);
        tabs.push_back({button, text});
    }
    layout->addStretch();
    ReloadTexts();
}

void CTopTitleDlg::SetTitle(const QString& text)
{
    title->setText(text);
}

void CTopTitleDlg::SetMode(int chosen)
{
    mode = chosen;
    // Mode 0 matches no tab and so clears all marks.
    for (size_t i = 0; i < tabs.size(); ++i)
        tabs[i].button->SetSelected(int(i) + 1 == mode);
}

void CTopTitleDlg::ReloadTexts()
{
    for (const Tab& tab : tabs)
        tab.button->setText(LoadText(tab.text));
}
