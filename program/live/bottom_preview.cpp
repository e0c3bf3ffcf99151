#include "program/live/bottom_preview.h"

#include <QHBoxLayout>
#include <QLabel>

#include "program/controls/png_button.h"
#include "program/controls/skin.h"
#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int paneHeight = 150, stripHeight = 20;
}

CBottomPreview::CBottomPreview(CDunmarrowApp& app) : CBottomPreview(app, new CBottomChildPreview(app)) {}

CBottomPreview::CBottomPreview(CDunmarrowApp& app, CBottomChildPreview* child)
    : BottomPane(app, child, paneHeight),
      child(child),
      bell(new QLabel),
      bells(LoadSkinIcons(u"AlarmBell.png"_s, 18))
{
    for (int list = 0; list < child->count(); ++list)
        tabs.push_back(addTab());
    auto strip = new QWidget;
    auto row = new QHBoxLayout(strip);
    row->setContentsMargins(8, 0, 8, 0);
    row->addWidget(bell);
    row->addStretch();
    strip->setFixedHeight(stripHeight);
    addStrip(strip);
    SetAlarm(false);
    ReloadTexts();
}

void CBottomPreview::ReloadTexts()
{
    const quint32 texts[] = {1393, 1394, 1395, 1120};
    for (size_t i = 0; i < tabs.size(); ++i)
        tabs[i]->setText(LoadText(texts[i]));
    tabs[CBottomChildPreview::Locks]->setVisible(app.settings.clientMode == ClientMode::Locks);
    child->ReloadTexts();
}

void CBottomPreview::ResetContent()
{
    SetAlarm(false);
    child->ResetContent();
}

void CBottomPreview::SetAlarm(bool alarm)
{
    bell->setPixmap(bells.value(alarm ? 0 : 1).pixmap(18));
}
