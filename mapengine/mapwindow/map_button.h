#pragma once

#include <array>

#include <QAbstractButton>

#include "mapengine/mapwindow/export.h"

/// A picture of the map's controls, at double size on screens that need it.
MAPWINDOW_EXPORT QPixmap LoadMapImage(const QString& name);

/// A button that floats over a map. Its text stands on it when the picture leaves room, and else is its tool
/// tip.
class MAPWINDOW_EXPORT CMapButton : public QAbstractButton
{
    Q_OBJECT

public:
    /// With a picture of the map's controls, which has four parts.
    explicit CMapButton(const QString& image = {}, QWidget* parent = nullptr);

    /// The parts stand side by side: normal, under the mouse, pressed, and perhaps disabled. When there are
    /// fewer than three, the first one always shows.
    void SetImage(const QPixmap& strip, int partWidth);
    void SetImage(const QString& image);

    enum ColorSlot
    {
        ActiveGround, ///< under the mouse or pressed
        ActiveText,
        NormalGround,
        NormalText,
        FocusGround,
        FocusText
    };
    /// A ground that is no valid colour, as all are at first, lets the map show through.
    void SetColor(ColorSlot slot, const QColor& color);
    QColor GetColor(ColorSlot slot) const { return colors[slot]; }

    /// A page or file that opens with a click.
    void SetURL(const QString& address) { url = address; }
    /// Files that are played when the mouse comes, and with a click.
    void SetSound(const QString& hover, const QString& click);

    QSize sizeHint() const override;

protected:
    void enterEvent(QEnterEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    bool showsText() const;

    QPixmap strip;
    int partWidth = 0; ///< in the window's pixels
    std::array<QColor, 6> colors;
    QString url;
    QString hoverSound;
    QString clickSound;
};
