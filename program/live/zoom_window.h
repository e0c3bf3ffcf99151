#pragma once

#include "program/controls/cu_dialog.h"
#include "program/live/zoom_area.h"
#include "program/views/picture_surface.h"
#include "support/player/vxplay.h"

class CPngButton;
class QSlider;

/// The digital zoom of a live window: the whole picture with a red frame, which the operator drags and sizes.
/// The live window shows what the frame holds, until this window ends.
class CPreviewCDlg : public CCuDialog
{
    Q_OBJECT

public:
    explicit CPreviewCDlg(QWidget* liveWindow);
    ~CPreviewCDlg() override { Detach(); }

    /// Of another channel, whose picture is cut in the same way.
    void Attach(const VxPlayHandle& player);
    /// The live window shows its whole picture again.
    void Detach();

    void ReloadTexts() override;

signals:
    /// The operator chose another part of the picture.
    void adjusted();

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void setPercent(int percent);
    void apply();
    void draw(QPainter& painter, const QRect& picture);

    VxPlayHandle player;
    PlayerSurface* display;
    CPngButton* closer; ///< shows less of the picture
    CPngButton* wider;
    QSlider* slider;
    ZoomArea area;
    QMargins applied; ///< by the player
    std::optional<QPoint> dragStart;
};
