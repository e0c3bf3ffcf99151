// Written recordings: a row of media frames, as they would come from a stream, saved as a file.

#include <QFileInfo>
#include <QTemporaryDir>

#include "support/player/media_file.h"
#include "support/records/media_frame.h"

extern "C" {
#include <libavutil/log.h>
}

using namespace Qt::StringLiterals;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const QTemporaryDir folder;
    av_log_set_level(AV_LOG_QUIET);
    for (const VxPlayFileType type : {VxPlayFileType::Avi, VxPlayFileType::H264}) {
        const QString path = folder.filePath(u"recording"_s);
        MediaFile file(path, type);
        for (QByteArrayView bytes(data, qsizetype(size)); !bytes.isEmpty();) {
            const Frame frame = Frame::read(bytes);
            if (!frame.payload)
                break;
            file.write(frame);
            bytes = bytes.sliced(VxFrameHeader::Size + frame.payload->size);
        }
        file.finish();
        // Times far apart must not fill the disk.
        if (QFileInfo(path).size() > 100'000'000)
            __builtin_trap();
        QFile::remove(path);
        QFile::remove(path + ".part"_L1);
    }
    return 0;
}
