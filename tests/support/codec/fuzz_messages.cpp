#include "support/codec/platform_message.h"
#include "support/codec/sip_message.h"

/// Bytes as they come from a server, in pieces of uneven size.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    QByteArrayView rest(data, qsizetype(size));
    TextMessageReader reader;
    for (qsizetype piece = 1; !rest.isEmpty(); piece = piece * 3 + 1) {
        const qsizetype taken = std::min(piece, rest.size());
        reader.add(rest.first(taken));
        rest = rest.sliced(taken);
        while (const auto message = reader.next()) {
            if (const auto sip = SipMessage::read(*message))
                sip->answer(200).bytes();
            PlatformMessage::read(*message);
        }
    }
    return 0;
}
