/*
 * Reads and writes the binary form of a map: a magic number, symbol library, projection, colour
 * and number of layers, then each layer's header and settings. Nothing in it is named, and a layer
 * has no length, so reader and writer must agree on the order and width of every value.
 * ListSettings walks through a layer's settings both ways, with SettingsWriter or SettingsReader
 * as its visitor on the same stream as the header. When a layer can't be made, ReadWorkspace stops
 * there and returns what it has.
 */
#include "mapengine/map/documents/workspace.h"

#include <cmath>

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/log_center.h"
#include "mapengine/map/core/style_bytes.h"
#include "mapengine/map/documents/layer_settings.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {

// Opens every workspace; ReadWorkspace refuses a file that starts with another number.
constexpr int32_t magic = 2106;

// Texts are UTF-16 behind the number of their bytes, a zero at the end counted in.

void writeText(ByteWriter& writer, const QString& text)
{
    // With its zero the longest text takes 2 * 0x7fff = 65534 bytes, which still fits the 16-bit
    // count. One character more would make 65536, stored as 0. Longer texts are cut.
    constexpr qsizetype longest = 0x7ffe;
    const QString stored = text.left(std::min(text.size(), longest));
    if (stored.isEmpty())
        return writer.write(uint16_t(0));
    // "ab" is stored as the number 6, then a, b and a zero. An empty text is the number 0 alone,
    // without a zero behind it.
    writer.write(uint16_t(2 * (stored.size() + 1)));
    writer.write(QByteArrayView(reinterpret_cast<const char*>(stored.utf16()), 2 * (stored.size() + 1)));
}

QString readText(ByteReader& reader)
{
    // All counted bytes are taken at once, so the reader stands behind the text even if a zero
    // ends it earlier.
    const QByteArrayView bytes = reader.take(reader.read<uint16_t>());
    ByteReader characters(bytes);
    QString text;
    while (const auto character = characters.read<char16_t>())
        text += QChar(character);
    return text;
}

// Ignores the names of settings: a value is known by its place alone. A setting that is added or
// moved in ListSettings changes the format.
class SettingsWriter : public SettingsVisitor
{
public:
    explicit SettingsWriter(ByteWriter& writer) : writer(writer) {}

    bool IsReading() const override { return false; }
    bool IsWorkspace() const override { return true; }

    void Visit(QLatin1StringView, int& value) override { writer.write(value); }
    void Visit(QLatin1StringView, float& value) override { writer.write(value); }
    void Visit(QLatin1StringView, double& value) override { writer.write(value); }
    void Visit(QLatin1StringView, QRgb& color) override { writer.write(color); }
    void Visit(QLatin1StringView, QString& text) override { writeText(writer, text); }
    void Visit(QLatin1StringView, SYMBOL_STYLE& style) override { writeRecord(style); }
    void Visit(QLatin1StringView, LABEL_INFO& style) override { writeRecord(style); }

    void Visit(QLatin1StringView, RectB& box) override
    {
        // An invalid box still takes its 40 bytes, as four zeros and a zero flag, so that what
        // follows keeps its place.
        for (const double value : {box.minX, box.minY, box.maxX, box.maxY})
            writer.write(box.valid ? value : 0.0);
        writer.write(int64_t(box.valid));
    }

    void Visit(QLatin1StringView, bool& flag, FlagForm form) override
    {
        // SettingsReader must choose the width by the same forms: one byte for these two, four for
        // the others.
        if (form == FlagForm::Byte || form == FlagForm::ByteDigit)
            writer.write(uint8_t(flag));
        else
            writer.write(int32_t(flag));
    }

private:
    template <typename Style>
    void writeRecord(const Style& style)
    {
        // Goes to a buffer of its own first, because its size has to stand before it.
        ByteWriter record;
        WriteStyle(record, style);
        writer.write(int32_t(record.bytes().size()));
        writer.write(record.bytes());
    }

    bool enterList(QLatin1StringView, size_t count) override
    {
        // There is one counter, set anew for each list, so lists can't be nested.
        left = count;
        writer.write(int32_t(count));
        return true;
    }
    bool enterItem() override { return left-- > 0; }

    ByteWriter& writer;
    size_t left = 0; ///< of the list's items
};

/// What is cut off, or no number, keeps its value.
class SettingsReader : public SettingsVisitor
{
public:
    explicit SettingsReader(ByteReader& reader) : reader(reader) {}

    bool IsReading() const override { return true; }
    bool IsWorkspace() const override { return true; }

    void Visit(QLatin1StringView, int& value) override { read(value); }
    void Visit(QLatin1StringView, float& value) override { read(value); }
    void Visit(QLatin1StringView, double& value) override { read(value); }
    void Visit(QLatin1StringView, QRgb& color) override { read(color); }
    void Visit(QLatin1StringView, SYMBOL_STYLE& style) override { readRecord(style); }
    void Visit(QLatin1StringView, LABEL_INFO& style) override { readRecord(style); }

    void Visit(QLatin1StringView, QString& text) override
    {
        // An empty text leaves the layer's own value, so emptiness isn't carried over from a file.
        if (const QString stored = readText(reader); !stored.isEmpty())
            text = stored;
    }

    void Visit(QLatin1StringView, RectB& box) override
    {
        double edges[4]{};
        for (double& edge : edges)
            read(edge);
        // The edges are read whatever the flag says, to keep the place in the file. Only the
        // flag's lowest byte counts; when it is zero the box keeps its value.
        if (reader.read<int64_t>() & 0xff)
            box = RectB(edges[0], edges[1], edges[2], edges[3]);
    }

    void Visit(QLatin1StringView, bool& flag, FlagForm form) override
    {
        const bool isByte = form == FlagForm::Byte || form == FlagForm::ByteDigit;
        const int32_t stored = isByte ? reader.read<uint8_t>() : reader.read<int32_t>();
        if (reader.ok())
            flag = stored != 0;
    }

private:
    template <typename Value>
    void read(Value& value)
    {
        // Read even if it is then dropped, so the next value is found where it should be. The test
        // for finite numbers matters to float and double alone.
        const Value stored = reader.read<Value>();
        if (reader.ok() && std::isfinite(double(stored)))
            value = stored;
    }

    template <typename Style>
    void readRecord(Style& style)
    {
        // The style sees only its own bytes, so a record of another length doesn't shift what
        // follows. It starts from defaults, not from what the layer had.
        ByteReader record(reader.take(reader.read<int32_t>()));
        style = {};
        ReadStyle(record, style);
    }

    bool enterList(QLatin1StringView, size_t) override
    {
        left = reader.read<int32_t>();
        return true;
    }
    // A negative count gives no items, and one that is too large ends with the data.
    bool enterItem() override { return left > 0 && left-- && reader.ok() && !reader.atEnd(); }

    ByteReader& reader;
    int32_t left = 0; ///< of the list's items
};

/// Nothing when it is of a kind that can't be read past.
std::optional<StoredLayer> readLayer(ByteReader& reader, const QString& folder, CGeoMap& map)
{
    StoredLayer stored;
    stored.source = SourceOf(readText(reader), folder);
    stored.dataset = readText(reader);
    const auto type = LayerType(reader.read<int32_t>());
    reader.skip(sizeof(int32_t)); // its id
    const QString name = readText(reader);
    // The byte is there for theme layers alone; reading it for others would shift all that
    // follows.
    const auto theme = ThemeType(type == LayerType::Theme ? reader.read<uint8_t>() : 0);
    stored.layer = reader.ok() ? MakeLayer(map, type, theme, name) : nullptr;
    if (!stored.layer)
        return {};
    // If the data ends within the settings, the layer is still returned with those read so far;
    // the loop in ReadWorkspace then stops.
    SettingsReader settings(reader);
    ListSettings(*stored.layer, settings);
    return stored;
}

bool isStored(const CGeoLayer& layer)
{
    // Decorations, tile layers and statistic themes don't go into a workspace.
    const auto* theme = dynamic_cast<const CGeoThemeLayer*>(&layer);
    return layer.GetLayerID() != CGeoLayerList::decorationId && layer.GetLayerType() != LayerType::Tile &&
           !(theme && theme->GetThemType() == ThemeType::Statistic);
}

} // namespace

std::optional<StoredMap> ReadWorkspace(QByteArrayView file, const QString& path, CGeoMap& map)
{
    ByteReader reader(file);
    if (reader.read<int32_t>() != magic)
        return {};
    StoredMap stored;
    stored.symbolLibrary = readText(reader);
    // Unlike the other texts this one is GBK behind a 32-bit count of bytes, its zero included.
    // The count is 0 when the map has no projection.
    const auto length = reader.read<int32_t>();
    stored.projection = fromGbk(reader.text(length));
    if (const auto color = reader.read<QRgb>(); reader.ok())
        stored.mapColor = color;
    const auto count = reader.read<int32_t>();
    for (int32_t i = 0; i < count && reader.ok(); ++i) {
        auto layer = readLayer(reader, FolderOf(path), map);
        if (!layer) {
            // Where the next layer starts can't be known, so reading ends here; the failure also
            // makes the log entry below.
            reader.fail();
            break;
        }
        stored.layers.push_back(std::move(*layer));
    }
    // A negative count skips the loop without a failure of the reader, so it is tested by itself.
    if (!reader.ok() || count < 0)
        CLogCenter::GetInstance().WriteLog(
            u"%1 is damaged: %2 of %3 layers can be read"_s.arg(path).arg(stored.layers.size()).arg(count));
    return stored;
}

QByteArray WriteWorkspace(CGeoMap& map, const QString& path)
{
    ByteWriter writer;
    writer.write(magic);
    writeText(writer, CRenderManager::GetRenderManager().GetSymbolLibName());
    QByteArray projection;
    if (const CProjection* system = map.GetSpatialRef())
        projection = toGbk(system->GetDefinition()) + '\0';
    writer.write(int32_t(projection.size()));
    writer.write(projection);
    writer.write(map.GetMapColor());

    // Gathered first, because the number of stored layers is written before them and must leave
    // out those that are skipped.
    std::vector<CGeoLayer*> layers;
    for (int i = 0; i < map.GetGeoLayerList()->GetLayerCount(); ++i) {
        if (CGeoLayer* layer = map.GetGeoLayerList()->GetLayer(i); isStored(*layer))
            layers.push_back(layer);
    }
    writer.write(int32_t(layers.size()));
    SettingsWriter settings(writer);
    for (CGeoLayer* layer : layers) {
        writeText(writer, StoredSource(layer->GetDbFileName(), FolderOf(path)));
        writeText(writer, layer->GetDsName());
        writer.write(int32_t(layer->GetLayerType()));
        writer.write(int32_t(layer->GetLayerID()));
        writeText(writer, layer->GetLayerName());
        if (layer->GetLayerType() == LayerType::Theme)
            writer.write(uint8_t(static_cast<CGeoThemeLayer*>(layer)->GetThemType()));
        ListSettings(*layer, settings);
    }
    return writer.bytes();
}
