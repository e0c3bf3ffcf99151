/*
 * Reads and writes settings as trees of XML elements. ElementReader and ElementWriter go through
 * the same lists of settings, name by name, and keep a stack whose last element is the one in use.
 * Groups, lists and items are pushed onto it and popped again. In the reader, null stands for an
 * absent group, so that all settings in it keep their values.
 */
#include "mapengine/map/documents/document_elements.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include <QLocale>

using namespace Qt::StringLiterals;

bool IsSame(const QString& text, QLatin1StringView name)
{
    return text.compare(name, Qt::CaseInsensitive) == 0;
}

const XmlElement* ChildOf(const XmlElement* element, QLatin1StringView name)
{
    if (!element)
        return nullptr;
    const auto found = std::ranges::find_if(
        element->children, [&](const XmlElement& child) { return IsSame(child.name, name); });
    // The pointer leads into the vector of children and lasts only until that changes.
    return found == element->children.end() ? nullptr : &*found;
}

QString TextOf(const XmlElement* element, QLatin1StringView name)
{
    const XmlElement* child = ChildOf(element, name);
    return child ? child->text : QString();
}

// Reading. What a document doesn't say stays as it is.

/// The number with which a text begins; 0 without one.
template <typename Number, typename... Format>
static Number numberIn(const QString& text, Format... format)
{
    // from_chars takes no leading blanks, hence the trimming, and knows no locale. It stops at the
    // first character that does not fit: 12.7 read as an int gives 12. A number out of range
    // leaves 0.
    const QByteArray digits = text.trimmed().toLatin1();
    Number number{};
    std::from_chars(digits.begin(), digits.end(), number, format...);
    return number;
}

void ElementReader::Visit(QLatin1StringView name, int& value)
{
    if (const XmlElement* element = child(name))
        value = numberIn<int>(element->text);
}

void ElementReader::Visit(QLatin1StringView name, double& value)
{
    if (const XmlElement* element = child(name)) {
        if (const auto number = numberIn<double>(element->text); std::isfinite(number))
            value = number;
    }
}

void ElementReader::Visit(QLatin1StringView name, float& value)
{
    double number = value;
    Visit(name, number);
    // 1e300 is finite as a double but not as a float; the old value then stays.
    if (std::isfinite(float(number)))
        value = float(number);
}

void ElementReader::Visit(QLatin1StringView name, QRgb& color)
{
    if (const XmlElement* element = child(name)) {
        const QString digits = element->text.trimmed();
        // from_chars does not know the prefix 0x and would stop after its 0.
        color =
            numberIn<QRgb>(digits.startsWith("0x"_L1, Qt::CaseInsensitive) ? digits.sliced(2) : digits, 16);
    }
}

void ElementReader::Visit(QLatin1StringView name, QString& text)
{
    if (const XmlElement* element = child(name))
        text = element->text;
}

void ElementReader::Visit(QLatin1StringView name, bool& flag, FlagForm)
{
    if (const XmlElement* element = child(name)) {
        const QString text = element->text.trimmed();
        flag = IsSame(text, "YES"_L1) || text == "1"_L1;
    }
}

void ElementReader::Visit(QLatin1StringView name, RectB& box)
{
    if (!child(name))
        return;
    // Once the box is there, a side that it does not name becomes 0 and does not keep its former
    // value.
    double minX = 0, minY = 0, maxX = 0, maxY = 0;
    Group(name, [&] {
        Visit("minx"_L1, minX);
        Visit("maxx"_L1, maxX);
        Visit("miny"_L1, minY);
        Visit("maxy"_L1, maxY);
    });
    box = {minX, minY, maxX, maxY};
}

/// That of a class may stand in an element of its own or beside its other settings.
void ElementReader::Visit(QLatin1StringView name, SYMBOL_STYLE& style)
{
    // The order decides: the element of its own is read last and wins over settings beside it.
    ListStyle(style, *this);
    Group(name, [&] { ListStyle(style, *this); });
}

void ElementReader::Visit(QLatin1StringView name, LABEL_INFO& style)
{
    Group(name, [&] { ListStyle(style, *this); });
}

bool ElementReader::enterList(QLatin1StringView name, size_t)
{
    const XmlElement* list = child(name);
    if (!list)
        return false;
    inside.push_back(list);
    // One counter serves all lists, so an item cannot hold a list of its own.
    next = 0;
    return true;
}

bool ElementReader::enterItem()
{
    if (next == inside.back()->children.size())
        return false;
    inside.push_back(&inside.back()->children[next++]);
    return true;
}

// Writing

void ElementWriter::Visit(QLatin1StringView name, int& value)
{
    add(name, QString::number(value));
}

// Numbers have as many decimals as in other programs, or as many digits as it takes.

static QString exactText(double value)
{
    return QString::number(value, 'g', QLocale::FloatingPointShortest);
}

void ElementWriter::Visit(QLatin1StringView name, float& value)
{
    // Five decimals do if they read back as the same float. 1e-7 would become 0.00000, so it gets
    // nine significant digits, which are enough for any float.
    const QString usual = QString::number(value, 'f', 5);
    add(name, usual.toFloat() == value ? usual : QString::number(value, 'g', 9));
}

/// Exact: features lie on the very borders of classes, and the height that stands for "no data" has to be
/// met.
void ElementWriter::Visit(QLatin1StringView name, double& value)
{
    const QString usual = QString::number(value, std::abs(value) > 1e40 ? 'e' : 'f', 10);
    add(name, usual.toDouble() == value ? usual : exactText(value));
}

QString PlaceText(double value)
{
    const double size = std::abs(value);
    // Below 1e-6, ten decimals would keep four digits at most; above 1e40 the text would grow
    // long. NaN fails every comparison and goes to exactText.
    const bool isUsual = size == 0 || (size >= 1e-6 && size <= 1e40);
    return isUsual ? QString::number(value, 'f', 10) : exactText(value);
}

void ElementWriter::Visit(QLatin1StringView name, QRgb& color)
{
    add(name, QString::asprintf("%08X", color));
}

void ElementWriter::Visit(QLatin1StringView name, QString& text)
{
    add(name, text);
}

void ElementWriter::Visit(QLatin1StringView name, bool& flag, FlagForm form)
{
    const bool isDigit = form == FlagForm::ByteDigit || form == FlagForm::LongDigit;
    add(name, isDigit ? QString::number(flag) : flag ? u"YES"_s : u"NO"_s);
}

void ElementWriter::Visit(QLatin1StringView name, RectB& box)
{
    // Without the element, the reader leaves its box alone.
    if (!box.valid)
        return;
    Group(name, [&] {
        add("minx"_L1, PlaceText(box.minX));
        add("maxx"_L1, PlaceText(box.maxX));
        add("miny"_L1, PlaceText(box.minY));
        add("maxy"_L1, PlaceText(box.maxY));
    });
}

void ElementWriter::Visit(QLatin1StringView name, SYMBOL_STYLE& style)
{
    Group(name, [&] { ListStyle(style, *this); });
}

void ElementWriter::Visit(QLatin1StringView name, LABEL_INFO& style)
{
    Group(name, [&] { ListStyle(style, *this); });
}

void ElementWriter::enterGroup(QLatin1StringView name)
{
    // An existing group is filled further, not added twice. Elements lie in vectors, so only the
    // last one on the stack may get children: adding to an outer one could move those that the
    // stack points to.
    XmlElement* group = inside.back()->child(QString(name));
    inside.push_back(group ? group : &inside.back()->add(name));
}

/// Single values stand before groups.
void ElementWriter::leaveGroup()
{
    const auto isSingle = [](const XmlElement& child) { return child.children.empty(); };
    std::vector<XmlElement>& children = inside.back()->children;
    // Has to come before the pop, while no pointer on the stack leads into these children, because
    // the partition moves them. The order within both kinds stays.
    if (!std::ranges::is_partitioned(children, isSingle))
        std::stable_partition(children.begin(), children.end(), isSingle);
    inside.pop_back();
}

bool ElementWriter::enterList(QLatin1StringView name, size_t count)
{
    // An empty list is written too; the reader enters it and finds no items.
    inside.push_back(&inside.back()->add(name));
    left = count;
    return true;
}

bool ElementWriter::enterItem()
{
    if (left == 0)
        return false;
    --left;
    inside.push_back(&inside.back()->add(u"Item"_s));
    return true;
}
