#include "mappage/map_cutline.h"

#include <QEvent>
#include <QPainter>

#include "mapengine/mapwindow/map_text.h"
#include "mappage/legend.h"

CMapCutline::CMapCutline(QWidget* page) : QWidget(page)
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    resize(legendSize);
    hide();
}

void CMapCutline::paintEvent(QPaintEvent*)
{
    const double ratio = devicePixelRatioF();
    if (picture.isNull() || picture.devicePixelRatio() != ratio) {
        picture = QPixmap(legendSize * ratio);
        picture.setDevicePixelRatio(ratio);
        QPainter painter(&picture);
        painter.setFont(font());
        drawLegend(painter, MapText);
    }
    QPainter(this).drawPixmap(0, 0, picture);
}

void CMapCutline::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::LanguageChange) {
        picture = {};
        update();
    }
    QWidget::changeEvent(event);
}
