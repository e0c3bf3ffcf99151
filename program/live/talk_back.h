#pragma once

#include <QObject>

#include "netclient/session/talk.h"
#include "program/state/dunmarrow_app.h"
#include "support/player/vxplay.h"

/// Talks with a driver: the call, microphone and loudspeaker, and notes that say how it goes. One talk at a
/// time. GUI thread.
class TalkBack : public QObject
{
    Q_OBJECT

public:
    explicit TalkBack(CDunmarrowApp& app) : app(app) {}
    ~TalkBack() override { end(); }

    /// Calls a device; an earlier talk ends.
    void start(const VideoRequest& device);
    void end();
    /// Who is called or talked with; an empty PUID when nobody is.
    const VideoRequest& partner() const { return device; }

private:
    void onState(int talk, TalkState state);
    void tell(TalkState state) const;
    void tell(const QString& text) const;

    CDunmarrowApp& app;
    VideoRequest device;
    VxPlayHandle player;
    int number = 0; ///< tells the states of one talk from those of the one before
};
