#include "program/controls/statics.h"

#include <QPainter>

void CColorStatic::SetTextColor(const QColor& color)
{
    QPalette colors = palette();
    colors.setColor(QPalette::Active, QPalette::WindowText, color);
    colors.setColor(QPalette::Inactive, QPalette::WindowText, color);
    setPalette(colors);
}

void CColorStatic::SetBkColor(const QColor& color)
{
    QPalette colors = palette();
    colors.setColor(QPalette::Window, color);
    setPalette(colors);
    setAutoFillBackground(true);
}

CShowStaic::CShowStaic(QWidget* parent) : QWidget(parent)
{
    setAttribute(Qt::WA_OpaquePaintEvent);
}

bool CShowStaic::SetImage(const QString& path, bool fit, const QColor& color)
{
    const QImage image(path);
    if (image.isNull())
        return false;
    picture = image;
    fitted = fit;
    ground = color;
    update();
    return true;
}

void CShowStaic::ShowImage(bool show)
{
    shown = show;
    update();
}

void CShowStaic::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), ground);
    if (!shown || picture.isNull())
        return;
    QRect area = rect();
    if (fitted) {
        QSize size = picture.size();
        if (size.width() > width() || size.height() > height())
            size.scale(area.size(), Qt::KeepAspectRatio);
        area = QRect({(width() - size.width()) / 2, (height() - size.height()) / 2}, size);
    }
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(area, picture);
}
