#include "program/live/picture_window.h"

#include <QDragEnterEvent>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/views/dragged_node.h"
#include "program/views/picture_surface.h"

using namespace Qt::StringLiterals;

/// The picture of a window.
class StillView : public PictureSurface
{
public:
    explicit StillView(const CDunmarrowApp& app) : app(app)
    {
        connect(&app, &CDunmarrowApp::settingsChanged, this, qOverload<>(&QWidget::update));
    }

    void show(const QImage& next)
    {
        picture = next;
        update();
    }

protected:
    bool hasPicture() const override { return !picture.isNull(); }
    void drawPicture(QPainter& painter) const override
    {
        painter.fillRect(rect(), QColor(Theme::video));
        if (picture.isNull())
            return;
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        const QSize size =
            app.settings.RealSize ? picture.size().scaled(rect().size(), Qt::KeepAspectRatio) : rect().size();
        QRect place(QPoint(), size);
        place.moveCenter(rect().center());
        painter.drawImage(place, picture);
    }

private:
    const CDunmarrowApp& app;
    QImage picture;
};

CDlgPicture::CDlgPicture(CDunmarrowApp& app) : CDlgPicture(app, new StillView(app)) {}

CDlgPicture::CDlgPicture(CDunmarrowApp& app, StillView* view)
    : GridWindow(view),
      app(app),
      view(view),
      closeButton(addButton(u"Preview_Close.png"_s)),
      source(app.library)
{
    setAcceptDrops(true);
    closeButton->setEnabled(false);
    connect(closeButton, &CPngButton::clicked, this, &CDlgPicture::CloseChannel);
    connect(&source, &NewestPicture::arrived, this, [this](const QImage& image, const QDateTime& time) {
        picture = image;
        taken = time;
        trouble = 0;
        emit answered();
    });
    connect(&source, &NewestPicture::nothingNew, this, [this] {
        trouble = 0;
        emit answered();
    });
    connect(&source, &NewestPicture::failed, this, [this](quint32 text) {
        trouble = text;
        emit answered();
    });
    connect(&app, &CDunmarrowApp::settingsChanged, this,
            [this] { ShowStrip(this->app.settings.ShowCaption); });
    ShowStrip(app.settings.ShowCaption);
    ReloadTexts();
}

void CDlgPicture::OpenChannel(const VideoRequest& next)
{
    if (next.GUID == channel.GUID)
        return RequestPicture();
    CloseChannel();
    channel = next;
    closeButton->setEnabled(true);
    view->say(PictureSurface::Note::Waiting, LoadText(1507));
    source.open(channel);
    updateStrip();
    emit channelChanged();
}

void CDlgPicture::CloseChannel()
{
    if (!isPlaying())
        return;
    source.close();
    channel = {};
    picture = {};
    taken = {};
    trouble = 0;
    seenSince.clear();
    SetAlarm(false);
    closeButton->setEnabled(false);
    view->show({});
    view->say(PictureSurface::Note::Idle);
    updateStrip();
    emit channelChanged();
}

void CDlgPicture::nameVehicle(bool named)
{
    namesVehicle = named;
    updateStrip();
}

void CDlgPicture::RequestPicture()
{
    source.askNext();
}

void CDlgPicture::ShowPicture()
{
    if (!isPlaying())
        return;
    if (taken.isValid()) {
        view->show(picture);
        seenSince = PlatformTime::format(taken);
    }
    if (trouble)
        view->say(PictureSurface::Note::Trouble, LoadText(trouble));
    else if (seenSince.isEmpty())
        view->say(PictureSurface::Note::Waiting, LoadText(1508));
    else
        view->say(PictureSurface::Note::None);
    updateStrip();
}

void CDlgPicture::ReloadTexts()
{
    closeButton->setToolTip(LoadText(151));
    ShowPicture();
    updateStrip();
}

void CDlgPicture::writeStrip(StripWriter& strip) const
{
    if (!isPlaying())
        return strip.write(LoadText(146) + QString::number(index() + 1), nameColour());
    strip.write(channel.GUName, nameColour());
    if (namesVehicle && !channel.GUName.contains(channel.PUName))
        strip.write(channel.PUName, nameColour());
    // A time that is cut tells nothing: where there is little room the year goes, then all of it.
    for (const QString& time : {seenSince, seenSince.section(u'-', 1)}) {
        if (strip.widthOf(time) <= strip.room())
            return strip.write(time, Theme::secondText);
    }
}

void CDlgPicture::dragEnterEvent(QDragEnterEvent* event)
{
    const auto dragged = draggedNode(event->mimeData(), app.devices);
    event->setAccepted(dragged && dragged->isVideo());
}

void CDlgPicture::dropEvent(QDropEvent* event)
{
    if (const auto dragged = draggedNode(event->mimeData(), app.devices))
        OpenChannel(*dragged);
}
