/*
 * Shows or hides a panel on a click, lets the picture and the signal follow, and loads the text
 * anew when the language changes.
 */
#include "mappage/panel_button.h"

#include <QEvent>

#include "mapengine/mapwindow/map_text.h"

using namespace Qt::StringLiterals;

PanelButton::PanelButton(const QString& image, quint32 text, QWidget& panel, QWidget* page)
    : CMapButton(image + "Hidden.png"_L1, page), image(image), textNumber(text), panel(panel)
{
    // isHidden tells the panel's own state, not whether its parents are shown.
    connect(this, &QAbstractButton::clicked, this, [this] { Open(this->panel.isHidden()); });
    loadText();
}

void PanelButton::Open(bool open)
{
    panel.setVisible(open);
    SetImage(image + (open ? "Shown.png"_L1 : "Hidden.png"_L1));
    emit opened(open);
}

void PanelButton::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::LanguageChange)
        loadText();
    CMapButton::changeEvent(event);
}

void PanelButton::loadText()
{
    setText(MapText(textNumber));
    setToolTip(text());
}
