#include "mapengine/topology/plane/piece.h"

#include <cmath>

#include "mapengine/topology/plane/orientation.h"

namespace {
double largestOf(const PointD& a, const PointD& b)
{
    return std::max({std::abs(a.x), std::abs(a.y), std::abs(b.x), std::abs(b.y)});
}

double dot(const PointD& a, const PointD& b)
{
    return a.x * b.x + a.y * b.y;
}

/// Whether an end (on that side of the piece) lies on the piece, between its own ends.
bool liesOn(const Piece& piece, const PointD& end, double side)
{
    const PointD way = piece.b - piece.a;
    return std::abs(side) <= double(piece.margin) * piece.length && dot(end - piece.a, way) > 0 &&
           dot(piece.b - end, way) > 0;
}

/// Where a piece crosses another that has its ends on these sides.
PointD crossing(const Piece& piece, double sideA, double sideB, const Piece& other)
{
    const Box box = piece.box(), otherBox = other.box();
    const double part = sideA / (sideA - sideB);
    const double x = piece.a.x + (piece.b.x - piece.a.x) * part,
                 y = piece.a.y + (piece.b.y - piece.a.y) * part;
    // Rounding must not carry it out of either piece's box. Adding 0 makes -0 the same number as 0.
    return {std::clamp(x, std::max(box.minX, otherBox.minX), std::min(box.maxX, otherBox.maxX)) + 0.0,
            std::clamp(y, std::max(box.minY, otherBox.minY), std::min(box.maxY, otherBox.maxY)) + 0.0};
}
} // namespace

Piece::Piece(const PointD& from, const PointD& to, uint32_t owner, double margin)
    : a(from), b(to), owner(owner), forward(from.compareTo(to) <= 0)
{
    if (!forward)
        std::swap(a, b);
    const PointD way = b - a;
    length = float(std::sqrt(dot(way, way)));
    this->margin = float(std::max(margin, largestOf(a, b) * 0x1p-50));
}

Box Piece::box() const
{
    return Box(a, b);
}

Box Piece::reach() const
{
    Box reach(a, b);
    reach.widen(2 * double(margin));
    return reach;
}

bool Contact::isSame(const PointD& a, const PointD& b, double margin)
{
    // So much farther than the margin that of two places apart each cannot seem to lie before the other on a
    // piece.
    return a != b && a.Distance2(b) <= 2.25 * margin * margin;
}

Contact Contact::of(const Piece& first, const Piece& second)
{
    Contact contact;
    if (first.a == second.a && first.b == second.b)
        return contact;
    const auto isBeside = [](double sideA, double sideB, const Piece& piece) {
        const double reach = 3 * double(piece.margin) * piece.length;
        return (sideA > reach && sideB > reach) || (sideA < -reach && sideB < -reach);
    };
    const double secondA = orientation(first.a, first.b, second.a),
                 secondB = orientation(first.a, first.b, second.b);
    if (isBeside(secondA, secondB, first))
        return contact;
    const double firstA = orientation(second.a, second.b, first.a),
                 firstB = orientation(second.a, second.b, first.b);
    if (isBeside(firstA, firstB, second))
        return contact;

    // Ends come first: the same place must not be an end here and a cut there.
    const double margin = std::max(first.margin, second.margin);
    for (const PointD* end : {&first.a, &first.b}) {
        if (isSame(*end, second.a, margin) || isSame(*end, second.b, margin))
            contact.kinds = Ends;
    }
    if (contact.kinds == Ends)
        return contact;
    contact.kinds = uint8_t((liesOn(first, second.a, secondA) ? FirstAtA : 0) |
                            (liesOn(first, second.b, secondB) ? FirstAtB : 0) |
                            (liesOn(second, first.a, firstA) ? SecondAtA : 0) |
                            (liesOn(second, first.b, firstB) ? SecondAtB : 0));
    const auto areAcross = [](double sideA, double sideB) {
        return (sideA > 0 && sideB < 0) || (sideA < 0 && sideB > 0);
    };
    if (contact.kinds == 0 && areAcross(secondA, secondB) && areAcross(firstA, firstB)) {
        contact.kinds = Crossing;
        // Along the shorter one, where a wrong part of the way is the smallest error. And the same place,
        // whichever of the two comes first.
        const int order = first.a.compareTo(second.a);
        const bool alongFirst = first.length != second.length
                                    ? first.length < second.length
                                    : order < 0 || (order == 0 && first.b.compareTo(second.b) < 0);
        contact.place =
            alongFirst ? crossing(first, firstA, firstB, second) : crossing(second, secondA, secondB, first);
    }

    // Two strips as wide as the margins overlap as far as their angle is sharp.
    const bool endToEnd = first.a == second.b || first.b == second.a,
               atSameEnd = first.a == second.a || first.b == second.b;
    const double along = dot(first.b - first.a, second.b - second.a);
    const double width = 8 * margin;
    if (contact.kinds == 0 && ((endToEnd && along >= 0) || (atSameEnd && along <= 0)))
        contact.entangled = float(width);
    else if (contact.kinds != 0 || endToEnd || atSameEnd)
        contact.entangled = float(width * first.length * second.length / std::abs(secondA - secondB));
    else
        contact.entangled = std::numeric_limits<float>::infinity();
    return contact;
}
