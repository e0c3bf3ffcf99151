#include "demo/past/file_list.h"

namespace demo {

XmlText fileList(const std::vector<Recording>& recordings, bool onlyDays, int most)
{
    XmlText files;
    QString lastDay;
    for (const Recording& piece : recordings) {
        const QString start = toRequestTime(piece.start), day = start.first(10);
        if (onlyDays && day == lastDay)
            continue;
        lastDay = day;
        if (most-- <= 0)
            break;
        files.open("File")
            .element("StartTime", start)
            .element("EndTime", toRequestTime(piece.end))
            .element("Type", piece.type)
            .element("Flag", 0)
            .close("File");
    }
    return files;
}

} // namespace demo
