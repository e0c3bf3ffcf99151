#include "program/devconfig/marked_picture.h"

#include <QHideEvent>

MarkedPicture::MarkedPicture(CDunmarrowApp& app) : VideoView(app)
{
    setMinimumSize(352, 288);
}

void MarkedPicture::showCamera(const VideoRequest& next)
{
    camera = next;
    if (isVisible() && channel().GUID != camera.GUID)
        play();
    reloadTexts();
}

void MarkedPicture::play()
{
    drawn = {};
    if (!open(camera))
        return;
    VxPlayRegisterDrawFun(video()->player(), &pictures(), [this](QPainter& painter, const QRect& place) {
        drawn = place;
        drawMarks(painter, place);
    });
}

QRect MarkedPicture::picture() const
{
    return hasPicture() && !drawn.isEmpty() ? drawn : rect();
}

void MarkedPicture::showEvent(QShowEvent* event)
{
    VideoView::showEvent(event);
    if (!event->spontaneous() && !camera.GUID.isEmpty())
        play();
}

void MarkedPicture::hideEvent(QHideEvent* event)
{
    VideoView::hideEvent(event);
    if (!event->spontaneous())
        close();
}
