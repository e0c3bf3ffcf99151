/*
 * Turns the bytes of shape and symbol files into styles and adds them to a CSymbolLib. Both entry
 * points skip a fixed header and then read records one after another until the data ends or the
 * reader fails; helpers read the text fields, numbers, pictures and drawing commands within them.
 * Records carry no length, so a helper must consume exactly the bytes of its record, or what
 * follows is read from the wrong place. Point types look up their shapes while they are read, so
 * the shape file has to be read first.
 */
#include "mapengine/render/symbol_reader.h"

#include "mapengine/render/arc.h"
#include "support/base/bytes.h"

namespace {

constexpr int textFieldSize = 64; ///< bytes of UTF-16

/// A text field, up to its first zero.
QString readText(ByteReader& reader)
{
    QString text;
    bool ended = false;
    // The whole field is read even after the text has ended, so that the reader stands behind its
    // 64 bytes. Without a zero all 32 characters count as text; once one was seen, ended stays set
    // and leftovers behind it are ignored.
    for (int i = 0; i < textFieldSize / 2; ++i) {
        const QChar character(reader.read<char16_t>());
        ended = ended || character.isNull();
        if (!ended)
            text += character;
    }
    return text;
}

/// A length or a factor, kept within what can be drawn.
float readNumber(ByteReader& reader)
{
    const auto value = reader.read<float>();
    // NaN and infinities become 0 before the clamp, which could not bring a NaN into range. 250000
    // becomes 100000.
    return std::isfinite(value) ? std::clamp(value, -1e5f, 1e5f) : 0;
}

/// A packed bitmap, then whether its alpha counts.
RImage readImage(ByteReader& reader, uint32_t size)
{
    RImage image = RImage::FromBitmap(reader.take(size));
    image.hasAlpha = reader.read<uint32_t>() != 0;
    image.Premultiply();
    return image;
}

/// Marker lines hold arrows without their sizes, and draw none.
enum class Owner
{
    Shape,
    MarkerLine
};

/// Reads as many commands as there are; those that draw nothing are left out. (Braces read their values in
/// order.)
std::vector<CShape::Command> readCommands(ByteReader& reader, int64_t count, Owner owner)
{
    std::vector<CShape::Command> commands;
    // The values are taken from the reader before this is called, so a command cut off by the end
    // of the data is dropped here, while those before it stay.
    const auto add = [&](auto command) {
        if (reader.ok())
            commands.emplace_back(std::move(command));
    };
    for (; count > 0 && reader.ok(); --count) {
        // Kinds without a case take only their kind byte and still count as one command.
        switch (reader.read<uint8_t>()) {
        case 0:
            add(CShape::Move{readNumber(reader), readNumber(reader)});
            break;
        case 1:
            add(CShape::Line{readNumber(reader), readNumber(reader)});
            break;
        case 2:
            add(CShape::Circle{readNumber(reader), reader.read<uint8_t>()});
            break;
        case 3:
            // Nine bytes of values belong to this kind; they have to be passed over to reach the
            // next kind byte.
            reader.skip(9);
            break;
        case 4:
            add(CShape::Rectangle{readNumber(reader), readNumber(reader), reader.read<uint8_t>()});
            break;
        case 5:
            reader.skip(13);
            break;
        case 6:
            // The file holds the bulge times 127: 127 becomes 1, the tangent of 45 degrees and so
            // half a circle. The byte behind it is not used.
            add(CShape::Arc{readNumber(reader), readNumber(reader), readNumber(reader) / 127});
            reader.skip(1);
            break;
        case 7:
            add(CShape::Picture{readImage(reader, reader.read<uint32_t>())});
            break;
        case 8:
            add(CShape::Placement{reader.read<uint32_t>(), reader.read<uint8_t>(), readNumber(reader) != 0,
                                  readNumber(reader)});
            break;
        case 10: {
            CShape::Character command{readText(reader), reader.read<char16_t>(), 0};
            reader.skip(1);
            command.fontSize = reader.read<uint8_t>();
            add(std::move(command));
            break;
        }
        case 11:
            if (owner == Owner::Shape)
                add(CShape::Arrow{readNumber(reader), readNumber(reader), readNumber(reader)});
            break;
        case 12:
            add(CShape::Segment{readNumber(reader), readNumber(reader), readNumber(reader) / 127});
            reader.skip(1);
            break;
        }
    }
    return commands;
}

/// What a shape covers, in millimetres around its origin.
QRectF boundsOf(const std::vector<CShape::Command>& commands)
{
    QPolygonF covered;
    QPointF pen;
    const auto cover = [&](double halfWidth, double halfHeight) {
        // Two opposite corners are enough for the bounding rectangle. A circle of radius 2 with
        // the pen at 1,0 adds -1,-2 and 3,2. The pen itself stays where it is.
        covered << pen - QPointF(halfWidth, halfHeight) << pen + QPointF(halfWidth, halfHeight);
    };
    const auto lineTo = [&](const auto& command) { covered << (pen += QPointF(command.dx, command.dy)); };
    const auto arcTo = [&](const auto& command) {
        const QPointF start = pen;
        pen += QPointF(command.dx, command.dy);
        appendArc(covered, start, pen, command.bulge);
    };
    const ForEachKind add{
        [&](const CShape::Move& c) { lineTo(c); },
        [&](const CShape::Line& c) { lineTo(c); },
        [&](const CShape::Arc& c) { arcTo(c); },
        [&](const CShape::Segment& c) { arcTo(c); },
        [&](const CShape::Circle& c) { cover(c.radius, c.radius); },
        [&](const CShape::Picture& c) {
            // Half the size in millimetres, at 96 pixels to an inch of 25.4: a picture 96 pixels
            // wide reaches 12.7 to either side of the pen.
            cover(c.image.GetWidth() * 12.7 / 96, c.image.GetHeight() * 12.7 / 96);
        },
        [&](const CShape::Arrow& c) {
            // The tip is at the pen and the body lies to its left, so the two rear corners and the
            // tip are what counts.
            covered << pen - QPointF(c.length, c.halfWidth) << pen - QPointF(c.length, -c.halfWidth) << pen;
        },
        [](const auto&) {},
    };
    for (const CShape::Command& command : commands)
        std::visit(add, command);
    return covered.boundingRect();
}

// Each reads one record. What was read of a record that ends early is kept, except of a fill.

void readPointType(ByteReader& reader, CGeoPointType& type, const CSymbolLib& library)
{
    type.size = reader.read<uint8_t>();
    type.name = readText(reader);
    for (int count = reader.read<uint16_t>(); count > 0 && reader.ok(); --count) {
        CGeoPointType::Part part;
        switch (reader.read<uint8_t>()) {
        case 0:
            part = CGeoPointType::Square{reader.read<uint32_t>()};
            reader.skip(1);
            break;
        case 1: {
            CGeoPointType::Shape shape{.penColor = reader.read<uint32_t>(),
                                       .brushColor = reader.read<uint32_t>(),
                                       .scale = readNumber(reader),
                                       .dx = readNumber(reader),
                                       .dy = readNumber(reader),
                                       .rotation = readNumber(reader),
                                       .shape = library.GetShape(reader.read<uint32_t>())};
            // The size grows to the shape's width but never shrinks, and stops at what a byte
            // holds. With a size of 20, a shape 3.5 mm wide gives 35, one of 1 mm leaves 20 and
            // one of 30 mm gives 255.
            if (shape.shape)
                type.size = uint8_t(std::clamp(shape.shape->bounds.width() * 10, double(type.size), 255.0));
            part = std::move(shape);
            break;
        }
        default: // of unknown length
            reader.fail();
        }
        if (reader.ok())
            type.parts.push_back(std::move(part));
    }
}

void readLineType(ByteReader& reader, CGeoLineType& type)
{
    using Part = CGeoLineType::Part;
    type.name = readText(reader);
    for (int count = reader.read<uint16_t>(); count > 0 && reader.ok(); --count) {
        Part part;
        part.kind = Part::Kind(reader.read<uint8_t>());
        if (part.kind > Part::Double)
            return reader.fail(); // of unknown length
        part.width = reader.read<uint8_t>();
        const auto ends = reader.read<uint8_t>(); // one value for both
        // The one value is tested for each enumeration by itself, as it may fit one and not the
        // other. What does not fit becomes a flat cap or a mitred join.
        part.cap = ends <= uint8_t(LineCap::Round) ? LineCap(ends) : LineCap::Butt;
        part.join = ends <= uint8_t(LineJoin::MiterRound) ? LineJoin(ends) : LineJoin::Miter;
        part.offset = reader.read<int16_t>();
        if (part.kind == Part::Marker) {
            reader.skip(1);
            part.penColor = reader.read<uint32_t>();
            part.brushColor = reader.read<uint32_t>();
            part.direction = reader.read<uint8_t>();
            // The count is signed; zero or less gives a marker without commands.
            part.commands = readCommands(reader, reader.read<int32_t>(), Owner::MarkerLine);
        } else {
            for (int dashes = reader.read<uint8_t>(); dashes > 0 && reader.ok(); --dashes)
                part.dashes.push_back(readNumber(reader));
            part.penColor = reader.read<uint32_t>();
            part.brushColor = reader.read<uint32_t>();
            if (part.kind == Part::Double)
                part.distance = readNumber(reader);
        }
        if (reader.ok())
            type.parts.push_back(std::move(part));
    }
}

void readFillType(ByteReader& reader, CGeoFillType& type)
{
    type.kind = CGeoFillType::Kind(reader.read<uint8_t>());
    type.backColor = reader.read<uint32_t>();
    type.frontColor = reader.read<uint32_t>();
    switch (type.kind) {
    case CGeoFillType::Solid:
    case CGeoFillType::Empty:
        break;
    case CGeoFillType::Bits: {
        const auto size = reader.read<uint32_t>();
        type.patternWidth = reader.read<uint32_t>();
        type.patternHeight = reader.read<uint32_t>();
        type.pattern = reader.take(size).toByteArray();
        break;
    }
    case CGeoFillType::Symbols:
        type.shape = reader.read<uint32_t>();
        type.cellWidth = readNumber(reader);
        type.cellHeight = readNumber(reader);
        break;
    case CGeoFillType::Picture:
        // A size of 0 stands for no picture, and then neither the alpha flag nor the four bytes
        // behind it are there; the name follows at once.
        if (const auto size = reader.read<uint32_t>()) {
            type.picture = readImage(reader, size);
            reader.skip(4);
        }
        break;
    case CGeoFillType::Shadowed:
        type.shadowX = reader.read<int16_t>();
        type.shadowY = reader.read<int16_t>();
        break;
    default:
        return reader.fail(); // of unknown length
    }
    // Unlike in the other records the name comes last, so it is found only after the values of the
    // kind were read in full.
    type.name = readText(reader);
}

void readLabelStyle(ByteReader& reader, CLabelStyle& style)
{
    // This record has no optional values: behind its type and id it is 158 bytes long, the two
    // text fields taking 128 of them.
    style.name = readText(reader);
    style.faceName = readText(reader);
    style.fontSize = reader.read<uint8_t>();
    style.weight = reader.read<uint32_t>();
    style.slant = reader.read<int16_t>();
    style.penColor = reader.read<uint32_t>();
    style.brushColor = reader.read<uint32_t>();
    style.decoration = reader.read<uint8_t>();
    style.decorationSize = reader.read<uint8_t>();
    style.shape = reader.read<uint32_t>();
    style.shapeX = reader.read<int32_t>();
    style.shapeY = reader.read<int32_t>();
    style.widthLimit = reader.read<uint8_t>();
}

} // namespace

void readShapes(QByteArrayView file, CSymbolLib& library)
{
    ByteReader reader(file);
    reader.skip(4 + textFieldSize); // a header without meaning
    while (reader.ok() && !reader.atEnd()) {
        auto shape = std::make_shared<CShape>();
        shape->id = reader.read<uint32_t>();
        if (!reader.ok())
            return;
        shape->name = readText(reader);
        shape->commands = readCommands(reader, reader.read<uint16_t>(), Owner::Shape);
        // readPointType needs the bounds later to find the size of a point type, so they are set
        // before the shape becomes const in the table.
        shape->bounds = boundsOf(shape->commands);
        if (shape->id >= firstFileId) // lower ones would be built in
            library.shapes.emplace(SymbolKey{shape->id, 0}, std::move(shape));
    }
}

void readSymbols(QByteArrayView file, CSymbolLib& library)
{
    ByteReader reader(file);
    reader.skip(4 + textFieldSize);
    // One scale for the whole file; it becomes part of the key of the styles in it, so the same id
    // can come from several files for different scales.
    const auto scale = reader.read<int32_t>();
    // Makes the object from the table's element type, reads the id that these records begin with
    // and leaves the rest to readRecord. Nothing is added when the data ends within the id.
    const auto read = [&]<typename Type>(SymbolTable<Type>& table, auto readRecord) {
        auto type = std::make_shared<Type>();
        type->id = reader.read<uint32_t>();
        if (!reader.ok())
            return;
        readRecord(reader, *type);
        if (reader.ok() || !std::is_same_v<Type, CGeoFillType>)
            table.emplace(SymbolKey{type->id, scale}, std::move(type));
    };
    while (reader.ok() && !reader.atEnd()) {
        switch (reader.read<uint8_t>()) {
        case 1:
            read(library.pointTypes,
                 [&](ByteReader& record, CGeoPointType& type) { readPointType(record, type, library); });
            break;
        case 2:
            read(library.lineTypes, readLineType);
            break;
        case 3:
            read(library.fillTypes, readFillType);
            break;
        case 4:
            read(library.labelStyles, readLabelStyle);
            break;
        default: // a byte without meaning
            break;
        }
    }
}
