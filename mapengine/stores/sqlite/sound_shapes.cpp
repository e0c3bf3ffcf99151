// SpatiaLite believes how many points, rings and parts the bytes of a shape announce, and a single damaged
// one ends the program. All its functions read shapes with the two below. They find these first, as this
// library comes before theirs, and what isn't whole is no shape.

#include <algorithm>

#include <QtEndian>

#include <dlfcn.h>

#include <sqlite3.h>

#include <spatialite/gaiageo.h>

namespace {

class ShapeBytes
{
public:
    ShapeBytes(const uchar* begin, const uchar* end, bool isLittle) : at(begin), end(end), isLittle(isLittle)
    {
    }

    /// A kind and what belongs to it. Before each part of several stands a byte: the same for all.
    bool IsWhole(uchar beforeParts, bool isPart = false)
    {
        if (isPart && (at == end || *at++ != beforeParts))
            return false;
        const quint32 kind = readNumber(), thousands = kind / 1000 % 1000;
        const bool isOld = kind & 0x80000000; // with heights, in WKB
        const bool hasZ = isOld || thousands == 1 || thousands == 3, hasM = !isOld && thousands >= 2;
        const bool isCompressed = !isOld && kind >= 1'000'000;
        const qint64 point = 8 * (2 + hasZ + hasM);
        // The first and the last one of a compressed line are whole.
        const qint64 between = isCompressed ? 4 * (2 + hasZ) + 8 * hasM : point;
        const auto skipLine = [&] {
            const qint64 count = readNumber();
            return skip(std::min<qint64>(count, 2) * point + std::max<qint64>(count - 2, 0) * between);
        };
        switch (isOld ? kind & 0xff : kind % 1000) {
        case 1:
            return skip(point);
        case 2:
            return skipLine();
        case 3:
            return repeat(skipLine);
        case 4:
        case 5:
        case 6:
        case 7:
            return !isPart && repeat([&] { return IsWhole(beforeParts, true); });
        default:
            return false;
        }
    }

private:
    quint32 readNumber()
    {
        const uchar* number = at;
        if (!skip(4))
            return 0;
        return isLittle ? qFromLittleEndian<quint32>(number) : qFromBigEndian<quint32>(number);
    }
    bool skip(qint64 size)
    {
        isShort = isShort || size > end - at;
        at = isShort ? end : at + size;
        return !isShort;
    }
    template <typename Skip>
    bool repeat(Skip skipOne)
    {
        const quint32 count = readNumber();
        if (count > quint32(end - at) / 4)
            return false;
        for (quint32 i = 0; i < count; ++i) {
            if (!skipOne())
                return false;
        }
        return !isShort;
    }

    const uchar* at;
    const uchar* end;
    bool isLittle;
    bool isShort = false;
};

template <typename Function>
Function* theirs(Function*, const char* name)
{
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

} // namespace

extern "C" __attribute__((visibility("default"))) gaiaGeomCollPtr
gaiaFromSpatiaLiteBlobWkbEx(const unsigned char* blob, unsigned int size, int isGeoPackage, int isEither)
{
    static const auto read = theirs(&gaiaFromSpatiaLiteBlobWkbEx, "gaiaFromSpatiaLiteBlobWkbEx");
    constexpr unsigned int head = 39; // then the kind
    constexpr uchar beforeParts = 0x69;
    const bool isUsual = blob && size > head && blob[0] == 0 && blob[1] <= 1;
    if (isUsual && !ShapeBytes(blob + head, blob + size - 1, blob[1] == 1).IsWhole(beforeParts))
        return nullptr;
    return read(blob, size, isGeoPackage, isEither);
}

extern "C" __attribute__((visibility("default"))) gaiaGeomCollPtr gaiaFromWkb(const unsigned char* blob,
                                                                              unsigned int size)
{
    static const auto read = theirs(&gaiaFromWkb, "gaiaFromWkb");
    if (!blob || size < 5 || !ShapeBytes(blob + 1, blob + size, blob[0] == 1).IsWhole(blob[0]))
        return nullptr;
    return read(blob, size);
}
