#pragma once

#include <QString>

#include "support/base/bytes.h"

/// A workspace with a layer of every kind, each of its settings away from the default, and the document that
/// says the same. Both are put together here, value by value, without the engine's own readers and writers.
class StoredLayers
{
public:
    static constexpr int rounds = 5;

    /// Flags can only be on or off: in one of the rounds each is what it usually isn't, and in one of them
    /// any two of a layer differ.
    explicit StoredLayers(int round = 0, int heights = 1100) : heights(heights), round(round)
    {
        QByteArray layers;
        int count = 0;
        const auto add = [&](int type, const char* typeName, void (StoredLayers::*settings)(), int theme = 0,
                             const char* themeName = nullptr) {
            bytes = {};
            elements.clear();
            flags = 0;
            ++count;
            text("DbFile", QStringLiteral("data\\%1.dbx").arg(count));
            text("DsName", QStringLiteral("set%1").arg(count));
            bytes.write(int32_t(type));
            bytes.write(int32_t(count + 1)); // its id
            text("LayerName", QStringLiteral("层 %1").arg(count));
            if (theme) {
                bytes.write(uint8_t(theme));
                element("ThemeType", themeName);
            }
            common();
            if (theme)
                text("ThemeField", QStringLiteral("value"));
            if (settings)
                (this->*settings)();
            layers += bytes.bytes();
            document += QByteArray("<Layer type=\"") + typeName + "\">" + elements + "</Layer>";
        };
        add(0, "VectorLayer", &StoredLayers::vector);
        add(1, "RasterLayer", nullptr);
        add(3, "TopoLayer", &StoredLayers::network);
        add(4, "DemLayer", &StoredLayers::hills);
        add(5, "ThemLayer", &StoredLayers::byValue, 1, "SingleVal");
        add(5, "ThemLayer", &StoredLayers::byNumber, 2, "ColorRelif");
        add(5, "ThemLayer", &StoredLayers::heat, 4, "HeatMap");
        add(5, "ThemLayer", &StoredLayers::circles, 5, "AggMap");
        add(5, "ThemLayer", &StoredLayers::arrows, 6, "FlowMap");

        const QByteArray projection = "+proj=utm +zone=50 +datum=WGS84 +units=m +no_defs";
        document = "<Map><SymbolLib>signs</SymbolLib><Projection>" + projection +
                   "</Projection><Background>ff123456</Background><Layers>" + document + "</Layers></Map>";
        bytes = {};
        bytes.write(int32_t(2106));
        text("SymbolLib", QStringLiteral("signs"));
        bytes.write(int32_t(projection.size() + 1));
        bytes.write(projection + '\0');
        bytes.write(uint32_t(0xff123456));
        bytes.write(int32_t(count));
        workspace = bytes.bytes() + layers;
    }

    QByteArray workspace;
    QByteArray document;

private:
    void element(const char* name, const QByteArray& content)
    {
        elements += QByteArray("<") + name + ">" + content + "</" + name + ">";
    }
    template <typename Value>
    void number(const char* name, Value value)
    {
        bytes.write(value);
        element(name, QByteArray::number(value));
    }
    // Each value occurs once.
    void integer(const char* name) { number(name, int32_t(++last)); }
    void real(const char* name) { number(name, ++last + 0.25); }
    void single(const char* name) { number(name, float(++last) + 0.25f); }
    template <typename Stored = uint8_t>
    void flag(const char* name, const char* yes = "YES", const char* no = "NO")
    {
        const bool value = nextFlag();
        bytes.write(Stored(value));
        element(name, value ? yes : no);
    }
    bool nextFlag() { return ++flags >> round & 1; }
    void color(const char* name)
    {
        const uint32_t value = 0x80000000u + uint32_t(++last);
        bytes.write(value);
        element(name, "0x" + QByteArray::number(value, 16).toUpper());
    }
    void text(const char* name, const QString& value)
    {
        bytes.write(uint16_t(2 * value.size() + 2));
        characters(value);
        element(name, value.toUtf8());
    }
    void characters(const QString& value)
    {
        for (const QChar character : value)
            bytes.write(character.unicode());
        bytes.write(char16_t(0));
    }
    /// What is written meanwhile becomes one element.
    template <typename Inside>
    void group(const char* name, const Inside& inside)
    {
        const QByteArray before = std::exchange(elements, {});
        inside();
        const QByteArray content = std::exchange(elements, before);
        element(name, content);
    }
    /// What is written meanwhile follows its length.
    template <typename Inside>
    void record(const Inside& inside)
    {
        ByteWriter before = std::exchange(bytes, {});
        inside();
        const QByteArray content = std::exchange(bytes, before).bytes();
        bytes.write(int32_t(content.size()));
        bytes.write(content);
    }

    void common()
    {
        group("Property", [this] {
            for (const char* name : {"MaxLevel", "MinLevel", "MaxLabelLevel", "MinLabelLevel"})
                integer(name);
            const QByteArray before = std::exchange(elements, {});
            for (const char* name : {"minx", "miny", "maxx", "maxy"})
                real(name);
            bytes.write(int64_t(1));
            bound = std::exchange(elements, before);
            for (const char* name : {"Visible", "Editable", "Selectable", "LabelOpenAlways", "LabelByLayer",
                                     "SymbolByLayer", "MemMode"})
                flag(name);
        });
        element("LayerBound", bound);
        flag("SymbolOverlap");
        integer("PointDensityX");
        integer("PointDensityY");
        group("Symbol", [this] { symbol(); });
        group("Label", [this] { label(); });
    }

    void symbol()
    {
        record([this] {
            bytes.write(uint32_t(0x7ff));
            for (const char* name : {"LineStyle", "FillStyle", "PointStyle"})
                integer(name);
            bytes.write(int32_t(-1));
            element("LabelStyle", "None");
            integer("PointSize"); // both ways
            bytes.write(int32_t(last));
            single("PointDir");
            single("LineWidth");
            for (const char* name : {"FrontColor", "BackColor", "BoundColor"})
                color(name);
            single("BoundWidth");
        });
    }

    void label()
    {
        record([this] {
            ByteWriter fields = std::exchange(bytes, {});
            uint32_t present = 0, bit = 1;
            const auto field = [&](auto write) {
                const qsizetype size = bytes.bytes().size();
                write();
                present |= bytes.bytes().size() > size ? bit : 0;
                bit <<= 1;
            };
            /// Only what differs from the default is stored.
            const auto option = [&](const char* name, bool usual) {
                field([&] {
                    const bool value = nextFlag();
                    if (value != usual)
                        bytes.write(uint8_t(value));
                    element(name, value ? "YES" : "NO");
                });
            };
            const auto small = [&](const char* name) {
                field([&] { number(name, uint8_t(10 + ++last % 200)); });
            };
            const auto word = [&](const char* name) { field([&] { number(name, int16_t(-++last)); }); };
            field([&] {
                characters(QStringLiteral("Font %1").arg(++last));
                element("FontName", "Font " + QByteArray::number(last));
            });
            small("FontSize");
            field([&] { color("FontFrontColor"); });
            field([&] { color("FontBackColor"); });
            option("FontNorth", false);
            field([&] { integer("FontOffset"); });
            field([&] { single("FontInterval"); });
            option("FontAline", false);
            option("LabelDup", true);
            option("LabelAutoAdjust", false);
            small("LabelLineWords");
            small("LabelPos");
            word("FontWeight");
            word("FontAngle");
            option("LabelVertical", false);
            option("LabelScatter", false);
            option("LabelOverlap", false);
            field([&] { single("LabelRepeat"); });
            option("LabelSeparator", false);
            const QByteArray written = std::exchange(bytes, fields).bytes();
            bytes.write(present);
            bytes.write(written);
        });
    }

    void vector()
    {
        text("LabelFeild", QStringLiteral("name"));
        text("LabelFeild2", QStringLiteral("name2"));
        for (const char* name : {"SelfCross", "EatchCross", "CrossGroup"})
            flag(name);
    }

    void network()
    {
        for (const char* half : {"Arc", "Node"})
            group(half, [this] {
                flags = 0;
                common();
                vector();
            });
    }

    void hills()
    {
        group("ColorRelief", [this] {
            bytes.write(int32_t(heights));
            for (int i = 0; i < heights; ++i)
                group("Item", [this] {
                    real("Val");
                    color("Color");
                });
        });
        for (const char* name : {"EnableColorRelief", "EnableHillShade", "EnableAlpha", "HillSmooth",
                                 "EnableWaterTran", "EnableLandTran"})
            flag<int32_t>(name);
        for (const char* name :
             {"alt", "az", "zf", "scale", "DstNodataValue", "SrcNodataValue", "WaterElevation"})
            real(name);
    }

    void byValue()
    {
        flag("SeftCross");
        group("AllOtherValue", [this] {
            text("Label", QStringLiteral("others"));
            group("Symbol", [this] { symbol(); });
            flag("Visible", "1", "0");
        });
        group("ValueList", [this] {
            bytes.write(int32_t(2));
            for (const QString& value : {QStringLiteral("学校"), QStringLiteral("工厂")})
                group("Item", [&] {
                    text("Value", value);
                    text("Label", value + QStringLiteral("!"));
                    symbol(); // beside the rest
                    flag("Visible", "1", "0");
                });
        });
    }

    void byNumber()
    {
        flag("SeftCross", "1", "0");
        number("SortType", int32_t(2));
        number("Gradual", int32_t(1));
        group("ValueList", [this] {
            bytes.write(int32_t(2));
            for (int i = 0; i < 2; ++i)
                group("Item", [this] {
                    real("Value");
                    group("Symbol", [this] { symbol(); });
                });
        });
    }

    void heat()
    {
        for (const char* name : {"Radio", "MaxRadio", "PlotRadio", "MaxWeight", "HeatStyle"})
            integer(name);
    }

    void circles()
    {
        for (const char* name : {"Radio", "MinRadio", "MaxRadio"})
            integer(name);
        real("RadioFactor");
        integer("LabelPrec");
    }

    void arrows()
    {
        number("AllOtherDir", int32_t(2));
        for (const char* name : {"ArrowWid", "ArrowHeight", "Interval"})
            single(name);
        group("FlowList", [this] {
            bytes.write(int32_t(2));
            for (int i = 0; i < 2; ++i)
                group("Item", [&] {
                    text("Value", QString::number(i));
                    number("ALine", int32_t(2 * i));
                });
        });
    }

    ByteWriter bytes;    ///< of a layer
    QByteArray elements; ///< of the same
    QByteArray bound;
    int heights; ///< that have a colour
    int round;
    int flags = 0; ///< of the layer
    int last = 100;
};
