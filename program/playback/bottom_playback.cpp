#include "program/playback/bottom_playback.h"

#include <QStackedWidget>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "support/vod/vod.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int paneHeight = 160, windows = 4;
}

CBottomPlayBack::CBottomPlayBack(CDunmarrowApp& app) : CBottomPlayBack(app, new QStackedWidget) {}

CBottomPlayBack::CBottomPlayBack(CDunmarrowApp& app, QStackedWidget* contents)
    : BottomPane(app, contents, paneHeight), line(new CRecordTimeCtrl), lineTab(addTab())
{
    contents->addWidget(line);
    line->SetRowCount(windows);
    line->SetSyncMode(true);
    line->SetRecordTypeColor(VodType::Alarm, Theme::alarmIcon);
    ReloadTexts();
}

void CBottomPlayBack::ReloadTexts()
{
    lineTab->setText(LoadText(1512));
    for (int row = 0; row < windows; ++row)
        line->SetRowName(row, LoadText(286) + u"%1"_s.arg(row + 1, 2, 10, QLatin1Char('0')));
    line->ReloadTexts();
}
