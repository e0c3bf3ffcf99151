#include "program/live/talk_back.h"

#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

void TalkBack::start(const VideoRequest& partner)
{
    end();
    device = partner;
    player = VxPlayCreatePlayInstance();
    if (!player)
        return end();
    StartVoiceTalk(
        app.library, device,
        [player = player](const QByteArray& frame) { VxPlayInputNetFrame(player, frame); },
        [this, talk = ++number](TalkState state) {
            QMetaObject::invokeMethod(
                this, [this, talk, state] { onState(talk, state); }, Qt::QueuedConnection);
        });
}

void TalkBack::onState(int talk, TalkState state)
{
    if (talk != number || device.PUID.isEmpty())
        return; // that talk was ended here
    if (state == TalkState::Ended)
        return end();
    const auto send = [&library = app.library](const QByteArray& frame) { SendVoiceData(library, frame); };
    if (state == TalkState::Talking && !VxPlayStartDualTalk(player, send))
        return tell(LoadText(1421));
    tell(state);
}

void TalkBack::end()
{
    if (device.PUID.isEmpty())
        return;
    if (player) {
        VxPlayStopDualTalk(player);
        StopVoiceTalk(app.library);
        VxPlayDestroyPlayInstance(std::exchange(player, nullptr));
    }
    tell(TalkState::Ended);
    device = {};
}

void TalkBack::tell(TalkState state) const
{
    constexpr quint32 calling = 254; // and the other states behind it
    tell(LoadText(calling + quint32(state)));
}

void TalkBack::tell(const QString& text) const
{
    app.ShowNote(NoteKind::Talk, device.PUName + ": "_L1 + text);
}
