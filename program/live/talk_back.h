#pragma once

#include <QObject>

#include "netclient/session/talk.h"
#include "support/player/vxplay.h"

/// Talking with a driver: microphone, loudspeaker and the call. One at a time. GUI thread.
class TalkBack : public QObject
{
    Q_OBJECT

public:
    explicit TalkBack(LibInstance& library) : library(library) {}
    ~TalkBack() override { end(); }

    /// Calls a device; an earlier talk ends.
    void start(const VideoRequest& device);
    void end();
    /// Who is called or talked with; an empty PUID when nobody is.
    const VideoRequest& partner() const { return device; }

signals:
    /// Told for each talk in the order of the states; always ends with Ended.
    void stateChanged(const VideoRequest& partner, TalkState state);

private:
    void onState(int talk, TalkState state);

    LibInstance& library;
    VideoRequest device;
    VxPlayHandle player;
    int number = 0; ///< tells the states of one talk from those of the one before
};
