#include "demo/firmware/firmware_file.h"

#include <algorithm>

#include <QCryptographicHash>
#include <QList>

namespace demo {

using namespace Qt::StringLiterals;

namespace {
QByteArray checksum(const QByteArray& program)
{
    return QCryptographicHash::hash(program, QCryptographicHash::Sha256).toHex();
}
} // namespace

const std::vector<FirmwareFile>& FirmwareFile::all()
{
    static const std::vector<FirmwareFile> files{{u"VR4"_s, u"4.2.1"_s},
                                                 {u"VR4"_s, u"4.2.8"_s, true},
                                                 {u"VR4"_s, u"4.3.0"_s},
                                                 {u"VR8"_s, u"2.0.5"_s},
                                                 {u"VR8"_s, u"2.1.0"_s}};
    return files;
}

const FirmwareFile& FirmwareFile::newest(const QString& type)
{
    return *std::find_if(all().rbegin(), all().rend(),
                         [&](const FirmwareFile& file) { return file.type == type; });
}

/// A line with type, version and checksum; then the program.
QByteArray FirmwareFile::content() const
{
    constexpr int size = 2'000'000;
    QByteArray program((type + version).toLatin1().repeated(size / (type + version).size()));
    const QByteArray head = "VXFW " + type.toLatin1() + ' ' + version.toLatin1() + ' ' + checksum(program);
    if (isDamaged)
        program[size / 2] = '?';
    return head + '\n' + program;
}

std::optional<FirmwareFile> FirmwareFile::read(const QByteArray& content)
{
    const qsizetype end = content.indexOf('\n');
    const QList<QByteArray> head = content.first(std::max<qsizetype>(end, 0)).split(' ');
    if (head.size() != 4 || head[0] != "VXFW" || head[3] != checksum(content.mid(end + 1)))
        return {};
    return FirmwareFile{QString::fromLatin1(head[1]), QString::fromLatin1(head[2])};
}

} // namespace demo
