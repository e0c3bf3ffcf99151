#pragma once

#include <functional>
#include <vector>

#include <QRgb>

#include "mapengine/map/core/geo_layer.h"
#include "mapengine/map/themes/theme_layer.h"

/// How a flag is stored: in a workspace in one byte or four, in a document as a word or a number.
enum class FlagForm
{
    Byte,      ///< "YES", "NO"
    ByteDigit, ///< "1", "0"
    Long,
    LongDigit
};

/// Reads the settings of layers from a file, or writes them. It is called for each one, in the order of
/// workspaces, with the name that documents have for it. What a file doesn't say stays as it is.
class SettingsVisitor
{
public:
    virtual ~SettingsVisitor() = default;

    /// Settings are changed by the calls.
    virtual bool IsReading() const = 0;
    /// It has no place for what was invented after it.
    virtual bool IsWorkspace() const = 0;

    virtual void Visit(QLatin1StringView name, int& value) = 0;
    virtual void Visit(QLatin1StringView name, float& value) = 0;
    virtual void Visit(QLatin1StringView name, double& value) = 0;
    virtual void Visit(QLatin1StringView name, QRgb& color) = 0;
    virtual void Visit(QLatin1StringView name, QString& text) = 0;
    virtual void Visit(QLatin1StringView name, RectB& box) = 0;
    virtual void Visit(QLatin1StringView name, SYMBOL_STYLE& style) = 0;
    virtual void Visit(QLatin1StringView name, LABEL_INFO& style) = 0;
    virtual void Visit(QLatin1StringView name, bool& flag, FlagForm form = FlagForm::Byte) = 0;

    template <typename Enum>
    requires std::is_enum_v<Enum>
    void Visit(QLatin1StringView name, Enum& value)
    {
        int number = int(value);
        Visit(name, number);
        value = Enum(number);
    }

    /// Settings that documents keep together. A group may come in parts.
    void Group(QLatin1StringView name, const std::function<void()>& settings)
    {
        enterGroup(name);
        settings();
        leaveGroup();
    }

    /// A list of any length. One that is read takes the place of the items there.
    template <typename Item, typename ListItem>
    void List(QLatin1StringView name, std::vector<Item>& items, const ListItem& listItem)
    {
        if (!enterList(name, items.size()))
            return;
        if (IsReading())
            items.clear();
        for (size_t i = 0; enterItem(); ++i) {
            listItem(IsReading() ? items.emplace_back() : items[i]);
            leaveGroup();
        }
        leaveGroup();
    }

protected:
    virtual void enterGroup(QLatin1StringView /*name*/) {}
    virtual void leaveGroup() {}
    /// False when there is none to be read.
    virtual bool enterList(QLatin1StringView name, size_t count) = 0;
    /// False after the last one.
    virtual bool enterItem() = 0;
};

/// Shows a visitor all settings of a layer that are stored, but not where its data or its tiles come from.
void ListSettings(CGeoLayer& layer, SettingsVisitor& visitor);
/// What styles consist of, for those who don't store them as records.
void ListStyle(SYMBOL_STYLE& style, SettingsVisitor& visitor);
void ListStyle(LABEL_INFO& style, SettingsVisitor& visitor);

/// A layer of a kind that has settings; null for any other. The theme counts for themes only.
std::unique_ptr<CGeoLayer> MakeLayer(CGeoMap& map, LayerType type, ThemeType theme, const QString& name);
