// SpatiaLite believes how many points, rings and parts the bytes of a shape announce, and a single damaged
// one ends the program. All its functions read shapes with those below. They find these first, as this
// library comes before theirs, and what isn't whole is no shape.

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>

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
    bool IsWhole(uchar beforeParts, std::optional<quint32> kindOfAll = {})
    {
        if (kindOfAll && (at == end || *at++ != beforeParts))
            return false;
        constexpr quint32 compressed = 1'000'000, collection = 7;
        const quint32 said = readNumber();
        const bool isCompressed = said >= compressed;
        const quint32 kind = isCompressed ? said - compressed : said, thousands = kind / 1000;
        const bool hasZ = thousands == 1 || thousands == 3, hasM = thousands >= 2;
        if (thousands > 3 || (isCompressed && kind % 1000 != 2 && kind % 1000 != 3))
            return false;
        // Parts have the heights and measures of all, and but for collections its kind.
        if (kindOfAll && kind + 3 != *kindOfAll &&
            (*kindOfAll % 1000 != collection || thousands != *kindOfAll / 1000))
            return false;
        const qint64 point = 8 * (2 + hasZ + hasM);
        // The first and the last one of a compressed line are whole.
        const qint64 between = isCompressed ? 4 * (2 + hasZ) + 8 * hasM : point;
        const auto skipLine = [&] {
            const qint64 count = readNumber();
            const uchar* place = at;
            if (count == 0 ||
                !skip(std::min<qint64>(count, 2) * point + std::max<qint64>(count - 2, 0) * between))
                return false;
            // What lies nowhere would be looked for without end.
            for (qint64 i = 0; i < count; ++i) {
                const bool isShort = isCompressed && i > 0 && i < count - 1;
                if (!(isShort ? areFinite<float>(place) : areFinite<double>(place)))
                    return false;
                place += isShort ? between : point;
            }
            return true;
        };
        switch (kind % 1000) {
        case 1:
            return skip(point) && areFinite<double>(at - point);
        case 2:
            return skipLine();
        case 3:
            return repeat(skipLine);
        case 4:
        case 5:
        case 6:
        case 7:
            return !kindOfAll && repeat([&] { return IsWhole(beforeParts, kind); });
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
    /// Both numbers of a place.
    template <typename Number>
    bool areFinite(const uchar* place) const
    {
        const auto read = [&](const uchar* number) {
            return isLittle ? qFromLittleEndian<Number>(number) : qFromBigEndian<Number>(number);
        };
        return std::isfinite(read(place)) && std::isfinite(read(place + sizeof(Number)));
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
        if (count == 0 || count > quint32(end - at) / 4)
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
    // A point may be stored shorter: after its kind come two to four numbers, and a byte.
    const bool isShortPoint = blob && size > 7 && blob[0] == 0 && blob[1] >= 0x80;
    if (isShortPoint && size != 8 * (blob[6] == 1 ? 3U : blob[6] == 4 ? 5U : 4U))
        return nullptr;
    if (isUsual && !ShapeBytes(blob + head, blob + size - 1, blob[1] == 1).IsWhole(beforeParts))
        return nullptr;
    return read(blob, size, isGeoPackage, isEither);
}

extern "C" __attribute__((visibility("default"))) gaiaGeomCollPtr
gaiaFromSpatiaLiteBlobWkb(const unsigned char* blob, unsigned int size)
{
    return gaiaFromSpatiaLiteBlobWkbEx(blob, size, 0, 0);
}

extern "C" __attribute__((visibility("default"))) gaiaGeomCollPtr gaiaFromWkb(const unsigned char* blob,
                                                                              unsigned int size)
{
    static const auto read = theirs(&gaiaFromWkb, "gaiaFromWkb");
    if (!blob || size < 5 || !ShapeBytes(blob + 1, blob + size, blob[0] == 1).IsWhole(blob[0]))
        return nullptr;
    return read(blob, size);
}

extern "C" __attribute__((visibility("default"))) gaiaGeomCollPtr gaiaParseWkt(const unsigned char* text,
                                                                               short kind)
{
    static const auto read = theirs(&gaiaParseWkt, "gaiaParseWkt");
    constexpr size_t longest = 500'000; // with ten times as many rings it takes a hundred times as long
    return std::strlen(reinterpret_cast<const char*>(text)) > longest ? nullptr : read(text, kind);
}
