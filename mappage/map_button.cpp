#include "mappage/map_button.h"

#include <QGuiApplication>
#include <QPainter>

#include "support/base/files.h"

using namespace Qt::StringLiterals;

QPixmap LoadMapImage(const QString& name)
{
    const QString path = Folders::data() + "/Skin/map/"_L1 + name;
    QString large = path;
    large.insert(large.lastIndexOf(u'.'), "@2x"_L1);
    const QPixmap image(qApp->devicePixelRatio() > 1 ? large : path); // its name sets the pixel ratio
    if (image.isNull())
        qWarning("No map image %s", qPrintable(path));
    return image;
}

CMapButton::CMapButton(const QString& image, QWidget* parent) : QAbstractButton(parent)
{
    setAttribute(Qt::WA_Hover);
    setCursor(Qt::ArrowCursor);
    setFocusPolicy(Qt::TabFocus);
    SetImage(image);
}

void CMapButton::SetImage(const QString& image)
{
    strip = LoadMapImage(image);
    resize(sizeHint());
    update();
}

QSize CMapButton::sizeHint() const
{
    const QSize size = strip.deviceIndependentSize().toSize();
    return {size.width() / 4, size.height()};
}

void CMapButton::paintEvent(QPaintEvent*)
{
    const int state = !isEnabled() ? 3 : isDown() || isChecked() ? 2 : underMouse() || hasFocus() ? 1 : 0;
    const int cell = strip.width() / 4;
    QPainter painter(this);
    painter.drawPixmap(rect(), strip, QRect(state * cell, 0, cell, strip.height()));
    if (hasRoom()) {
        QFont small = font();
        small.setPixelSize(12);
        painter.setFont(small);
        painter.setPen(QColor(0xE8E8E8));
        painter.drawText(rect(), Qt::AlignCenter, text());
    }
}
