#pragma once

#include <QAbstractButton>

/// A picture of the map's controls, at double size on screens that need it.
QPixmap LoadMapImage(const QString& name);

/// A button that floats over a map. Its picture has four parts side by side: normal, under the mouse,
/// pressed, disabled. Its text stands on it when the picture leaves room, and else is its tool tip.
class CMapButton : public QAbstractButton
{
    Q_OBJECT

public:
    CMapButton(const QString& image, QWidget* parent);

    void SetImage(const QString& image);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    bool hasRoom() const { return width() > 2 * height(); }

    QPixmap strip;
};
