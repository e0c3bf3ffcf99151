#pragma once

#include <QAbstractButton>
#include <QImage>
#include <QPixmap>

#include "program/controls/theme.h"

/// How a CPngButton writes its text over its picture.
struct CaptionStyle
{
    int fontHeight = 13;
    QColor color = Theme::text;
    int left = 0; ///< first pixel that the text may take
    Qt::Alignment alignment = Qt::AlignCenter;
};

/// A button that is one picture of the skin: four states side by side, normal, hover, pressed or selected,
/// disabled. Clicks on its transparent pixels don't count. It asks for the width of its picture or of its
/// text, whichever is more; the picture's last column fills what it lacks.
class CPngButton : public QAbstractButton
{
    Q_OBJECT

public:
    explicit CPngButton(QWidget* parent = nullptr);

    /// Takes a picture of the skin, and its size.
    void SetPngImage(const QString& name);
    /// Keeps the pressed look, for the current tab or a thing switched on.
    void SetSelected(bool selected);
    bool IsSelected() const { return selected; }
    void SetCaptionStyle(const CaptionStyle& style);

    QSize sizeHint() const override;

protected:
    bool hitButton(const QPoint& position) const override;
    bool event(QEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void setHovering(bool inside);
    int state() const;
    QFont captionFont(bool bold) const;

    QPixmap strip;
    QImage shape; ///< the normal state, for its transparent pixels
    CaptionStyle caption;
    bool selected = false;
    bool hovering = false;
};
