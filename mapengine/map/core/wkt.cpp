/*
 * Writes geometries as well-known text and reads them with a recursive descent parser. ToWkt
 * chooses the keyword by type and has small functions build the nested lists, with EMPTY for a
 * list without parts. CWktReader keeps one position in the text; next() cuts a token there, and
 * opens(), continues() and the read functions consume tokens strictly in order. A fault stores its
 * reason in error and throws ParseException. Points, lines and polygons turn some of these into
 * null, and FromWkt catches the rest.
 */
#include "mapengine/map/core/wkt.h"

#include <cmath>

#include <QStringList>

#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"

using namespace Qt::StringLiterals;

namespace {
const int deepestNesting = 32;

// Writing. Each function gives what follows the keyword.

QString joined(const QStringList& parts)
{
    return parts.isEmpty() ? u"EMPTY"_s : u'(' + parts.join(u", "_s) + u')';
}

QString coordinate(const PointD& point)
{
    return QString::number(point.x, 'f', 6) + u' ' + QString::number(point.y, 'f', 6);
}

QString pointText(const PointD& point)
{
    // A Point geometry goes this way. The members of a multipoint are written by coordinate()
    // directly, so the origin appears there as 0.000000 0.000000.
    return point.IsNull() || point == PointD() ? u"EMPTY"_s : joined({coordinate(point)});
}

QString lineText(const CCoordSequence& points)
{
    QStringList parts;
    for (const PointD& point : points)
        parts << coordinate(point);
    return joined(parts);
}

QString polygonText(const CGeoPolygon& polygon)
{
    // Without an exterior ring the holes are left out too, and the result is EMPTY rather than
    // (EMPTY).
    if (polygon.GetExteriorRing().isEmpty())
        return joined({});
    QStringList rings{lineText(polygon.GetExteriorRing())};
    for (const CCoordSequence& hole : polygon.GetInteriorRings())
        rings << lineText(hole);
    return joined(rings);
}

/// The text of every member that is of the expected kind.
template <typename Member, typename Text>
QString membersText(const CFeature& feature, Text text)
{
    // The cast is unchecked: ToWkt comes here only for the multi types and collections. Members of
    // another class fail the dynamic_cast below and are left out.
    const auto& collection = static_cast<const CGeoCollection&>(feature);
    QStringList parts;
    for (int i = 0; i < collection.GetFeatureCount(); ++i) {
        if (const auto* member = dynamic_cast<const Member*>(collection.GetSubFeature(i)))
            parts << text(*member);
    }
    return joined(parts);
}

// Reading.

struct Token
{
    enum Kind
    {
        End,
        Number,
        Word,
        // The values are the characters themselves, so next() can cast a delimiter straight to its
        // kind. End, Number and Word are 0 to 2 and collide with none of them.
        Open = '(',
        Close = ')',
        Comma = ','
    };
    Kind kind = End;
    QStringView text;
    double number = 0;
};

/// Leaves a geometry that cannot be read; the reader keeps the reason.
struct ParseException
{
};

class CWktReader
{
public:
    explicit CWktReader(QStringView text) : text(text) {}

    /// Null for an unknown keyword.
    std::unique_ptr<CFeature> readTagged(int depth = 0)
    {
        const Token keyword = next();
        if (keyword.kind == Token::End)
            fail("Expected word but encountered end of stream");
        if (keyword.kind == Token::Number)
            fail("Expected word but encountered number");
        // Only GEOMETRYCOLLECTION raises the depth, since the other kinds cannot hold each other.
        // The limit keeps a long run of nested collections from using up the stack.
        if (depth > deepestNesting)
            fail("Too many collections in each other");
        if (keyword.text == "POINT"_L1)
            return readPoint();
        if (keyword.text == "LINESTRING"_L1 || keyword.text == "LINEARRING"_L1)
            return readLine();
        if (keyword.text == "POLYGON"_L1)
            return readPolygon();
        if (keyword.text == "MULTIPOINT"_L1)
            return readMultiPoint();
        if (keyword.text == "MULTILINESTRING"_L1)
            return readMembers(std::make_unique<CGeoMultiPolyline>(), [this] { return readLine(); });
        if (keyword.text == "MULTIPOLYGON"_L1)
            return readMembers(std::make_unique<CGeoMultiPolygon>(), [this] { return readPolygon(); });
        if (keyword.text == "GEOMETRYCOLLECTION"_L1)
            return readMembers(std::make_unique<CGeoCollection>(),
                               [this, depth] { return readTagged(depth + 1); });
        // Set without throwing, so that a collection can pass over the member: GEOMETRYCOLLECTION
        // (FOO, POINT (1 2)) gives the point alone. With FOO (1 2) the parenthesis makes
        // continues() throw, and the whole text fails.
        error = "Unknown geometry type";
        return nullptr;
    }

    /// Why a geometry is missing.
    const char* error = "";

private:
    std::unique_ptr<CFeature> readPoint()
    {
        if (!opens())
            return std::make_unique<CGeoPoint>();
        PointD point;
        try {
            point = readCoordinate();
        } catch (const ParseException&) {
            return nullptr;
        }
        // This stands outside the try block: a missing parenthesis is not turned into null here
        // but ends the reading of the whole text.
        if (next().kind != Token::Close)
            fail("Expected ')' but encountered");
        return std::make_unique<CGeoPoint>(point);
    }

    std::unique_ptr<CFeature> readLine()
    {
        try {
            return std::make_unique<CGeoPolyLine>(readCoordinates());
        } catch (const ParseException&) {
            return nullptr;
        }
    }

    std::unique_ptr<CFeature> readPolygon()
    {
        try {
            auto polygon = std::make_unique<CGeoPolygon>();
            if (!opens())
                return polygon;
            polygon->SetExteriorRing(readCoordinates());
            // A ring read in full has taken its own closing parenthesis, so the next token either
            // separates rings or closes the polygon.
            while (continues())
                polygon->AddInteriorRing(readCoordinates());
            return polygon;
        } catch (const ParseException&) {
            return nullptr;
        }
    }

    /// The points may stand in parentheses of their own.
    std::unique_ptr<CFeature> readMultiPoint()
    {
        // Looks two tokens ahead and goes back. (1 2, 3 4) begins with a number and is bare; ((1
        // 2), (3 4)) is not. The form of the first point decides for all of them.
        const qsizetype start = position;
        const bool bare = next().kind == Token::Open && next().kind == Token::Number;
        position = start;
        return readMembers(std::make_unique<CGeoMultiPoint>(), [this, bare]() -> std::unique_ptr<CFeature> {
            return bare ? std::make_unique<CGeoPoint>(readCoordinate()) : readPoint();
        });
    }

    template <typename Read>
    std::unique_ptr<CFeature> readMembers(std::unique_ptr<CGeoCollection> collection, Read read)
    {
        if (!opens())
            return collection;
        do {
            if (auto member = read())
                collection->AddFeature(std::move(member));
        } while (continues());
        return collection;
    }

    CCoordSequence readCoordinates()
    {
        CCoordSequence points;
        if (!opens())
            return points;
        // Outside the try block, because a fault in the first coordinate leaves nothing to keep
        // and goes to the caller. A later one only ends the line: LINESTRING (1 2, 3 x, 5 6) gives
        // the single point 1 2.
        points.insert(readCoordinate());
        try {
            while (continues())
                points.insert(readCoordinate());
        } catch (const ParseException&) {
            // What came before is kept.
        }
        return points;
    }

    /// x and y; what follows them up to the next delimiter is passed over.
    PointD readCoordinate()
    {
        const double x = readNumber(), y = readNumber();
        // In 1 2 3 4 the last two are skipped without being parsed. The delimiter itself is left
        // for the next token.
        while (position < text.size() && !isDelimiter(text[position]))
            ++position;
        return {x, y};
    }

    double readNumber()
    {
        const Token token = next();
        // fail() does not return, so the cases do not run into each other.
        switch (token.kind) {
        case Token::Number:
            return token.number;
        case Token::End:
            fail("Expected number but encountered end of stream");
        case Token::Word:
            fail("Expected number but encountered word");
        case Token::Open:
            fail("Expected number but encountered '('");
        case Token::Close:
            fail("Expected number but encountered ')'");
        case Token::Comma:
            fail("Expected number but encountered ','");
        }
        return 0;
    }

    /// Whether a list begins here; false for an empty one.
    bool opens()
    {
        const Token token = next();
        if (token.kind != Token::Open && token.text != "EMPTY"_L1)
            fail("Expected 'EMPTY' or '(' but encountered ");
        return token.kind == Token::Open;
    }

    /// Whether the list goes on; false at its end.
    bool continues()
    {
        const Token token = next();
        if (token.kind != Token::Comma && token.kind != Token::Close)
            fail("Expected ')' or ',' but encountered");
        return token.kind == Token::Comma;
    }

    static bool isDelimiter(QChar c) { return c == u'(' || c == u')' || c == u','; }
    static bool isBlank(QChar c) { return c == u' ' || c == u'\t' || c == u'\r' || c == u'\n'; }

    Token next()
    {
        while (position < text.size() && isBlank(text[position]))
            ++position;
        // The position stays at the end, so further calls give End again.
        if (position == text.size())
            return {};
        const qsizetype start = position++;
        if (isDelimiter(text[start]))
            return {Token::Kind(text[start].unicode()), text.sliced(start, 1)};
        while (position < text.size() && !isBlank(text[position]) && !isDelimiter(text[position]))
            ++position;
        const QStringView run = text.sliced(start, position - start);
        bool isNumber = false;
        const double number = run.toDouble(&isNumber);
        return {isNumber && std::isfinite(number) ? Token::Number : Token::Word, run, number};
    }

    [[noreturn]] void fail(const char* message)
    {
        // Only the pointer is kept, so a message has to outlive the reader, as string literals do.
        error = message;
        throw ParseException();
    }

    QStringView text;
    qsizetype position = 0;
};
} // namespace

QString ToWkt(const CFeature& feature)
{
    const auto pointOf = [](const CGeoPoint& point) { return coordinate(point.GetPosition()); };
    const auto lineOf = [](const CGeoPolyLine& line) { return lineText(line.GetCoordPairs()); };
    // The casts below are unchecked and rely on GetType() agreeing with the object's class.
    switch (feature.GetType()) {
    case FeatureType::None:
        break;
    case FeatureType::Point:
        return u"POINT "_s + pointText(static_cast<const CGeoPoint&>(feature).GetPosition());
    case FeatureType::PolyLine:
        return u"LINESTRING "_s + lineOf(static_cast<const CGeoPolyLine&>(feature));
    case FeatureType::Polygon:
        return u"POLYGON "_s + polygonText(static_cast<const CGeoPolygon&>(feature));
    case FeatureType::MultiPoint:
        return u"MULTIPOINT "_s + membersText<CGeoPoint>(feature, pointOf);
    case FeatureType::MultiPolyline:
        return u"MULTILINESTRING "_s + membersText<CGeoPolyLine>(feature, lineOf);
    case FeatureType::MultiPolygon:
        return u"MULTIPOLYGON "_s + membersText<CGeoPolygon>(feature, polygonText);
    case FeatureType::Collection:
        return u"GEOMETRYCOLLECTION "_s + membersText<CFeature>(feature, ToWkt);
    }
    return {};
}

std::unique_ptr<CFeature> FromWkt(QStringView text, QString* error)
{
    CWktReader reader(text);
    std::unique_ptr<CFeature> feature;
    try {
        feature = reader.readTagged();
    } catch (const ParseException&) {
        // The reader has the reason.
    }
    // When a geometry came out, the caller's text is left as it was, even if the reader noted a
    // fault on the way, as with a line that was cut short.
    if (!feature && error)
        *error = QString::fromLatin1(reader.error);
    return feature;
}
