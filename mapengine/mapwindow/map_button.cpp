/*
 * Loads the pictures of the map's controls and paints buttons with them. A button holds a strip of
 * equally wide parts side by side, and each repaint works out from the present state which part
 * and which colours to use, so the setters of both just store and ask for a repaint. Widths are
 * kept in the window's pixels and turned into the strip's own only while painting.
 */
#include "mapengine/mapwindow/map_button.h"

#include <QGuiApplication>
#include <QPainter>

#include "support/base/files.h"
#include "support/base/seam.h"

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
    colors[ActiveText] = colors[NormalText] = colors[FocusText] = 0xE8E8E8;
    // Has Qt repaint when the mouse comes or goes; paintEvent relies on it for underMouse().
    setAttribute(Qt::WA_Hover);
    setCursor(Qt::ArrowCursor);
    // A click leaves the keyboard focus where it was.
    setFocusPolicy(Qt::TabFocus);
    if (!image.isEmpty())
        SetImage(image);
    connect(this, &QAbstractButton::clicked, this, [this] {
        if (!clickSound.isEmpty())
            playSound(clickSound);
        if (!url.isEmpty() && !openOnDesktop(url))
            qWarning("%s can't be opened", qPrintable(url));
    });
}

void CMapButton::SetImage(const QPixmap& newStrip, int newPartWidth)
{
    strip = newStrip;
    partWidth = newPartWidth;
    // Without a part width the button keeps its size, and paintEvent draws no picture.
    if (partWidth > 0)
        resize(sizeHint());
    update();
}

void CMapButton::SetImage(const QString& image)
{
    const QPixmap controls = LoadMapImage(image);
    // 320 device pixels at a ratio of 2 are 160 in the window, so a part is 40 wide.
    SetImage(controls, controls.deviceIndependentSize().toSize().width() / 4);
}

void CMapButton::SetColor(ColorSlot slot, const QColor& color)
{
    colors[slot] = color;
    update();
}

void CMapButton::SetSound(const QString& hover, const QString& click)
{
    hoverSound = hover;
    clickSound = click;
}

bool CMapButton::showsText() const
{
    // 100 by 40 leaves room for the text, 80 by 40 does not.
    return strip.isNull() || width() > 2 * height();
}

QSize CMapButton::sizeHint() const
{
    if (strip.isNull())
        return fontMetrics().size(Qt::TextSingleLine, text()) + QSize(16, 8);
    return {partWidth, strip.deviceIndependentSize().toSize().height()};
}

void CMapButton::enterEvent(QEnterEvent* event)
{
    if (!hoverSound.isEmpty() && isEnabled())
        playSound(hoverSound);
    QAbstractButton::enterEvent(event);
}

void CMapButton::paintEvent(QPaintEvent*)
{
    const bool pressed = isDown() || isChecked();
    const bool active = isEnabled() && (pressed || underMouse());
    QPainter painter(this);
    // In ColorSlot each text comes right after its ground; ground + 1 below depends on that order.
    const ColorSlot ground = active ? ActiveGround : hasFocus() ? FocusGround : NormalGround;
    if (colors[ground].isValid())
        painter.fillRect(rect(), colors[ground]);

    // In the strip's own pixels, as drawPixmap wants its source: 40 at a ratio of 2 makes 80, and
    // a strip of 320 has 4 parts.
    const int part = int(partWidth * strip.devicePixelRatio());
    const int parts = part > 0 ? strip.width() / part : 0;
    // Disabled needs a fourth part. Else pressed goes before hovering, and keyboard focus looks
    // like hovering.
    const int wanted = !isEnabled() && parts > 3 ? 3 : pressed ? 2 : underMouse() || hasFocus() ? 1 : 0;
    if (parts > 0)
        painter.drawPixmap(rect(), strip, QRect(parts < 3 ? 0 : wanted * part, 0, part, strip.height()));
    if (showsText()) {
        QFont small = font();
        small.setPixelSize(12);
        painter.setFont(small);
        painter.setPen(colors[ground + 1]);
        painter.setOpacity(isEnabled() ? 1 : 0.5);
        painter.drawText(rect(), Qt::AlignCenter, text());
    }
}
