#pragma once

#include "mapengine/map/documents/layer_settings.h"
#include "support/base/xml.h"

// How documents say things: values are texts of elements. Each name counts once, in any case.

/// The first one of that name; null when there is none, or no element.
const XmlElement* ChildOf(const XmlElement* element, QLatin1StringView name);
/// Empty when there is none.
QString TextOf(const XmlElement* element, QLatin1StringView name);
/// In any case.
bool IsSame(const QString& text, QLatin1StringView name);

/// A coordinate or a scale, of which ten decimals are enough.
QString PlaceText(double value);

/// Reads settings from the children of an element.
class ElementReader : public SettingsVisitor
{
public:
    explicit ElementReader(const XmlElement& element) : inside{&element} {}

    bool IsReading() const override { return true; }
    bool IsWorkspace() const override { return false; }

    using SettingsVisitor::Visit;
    void Visit(QLatin1StringView name, int& value) override;
    void Visit(QLatin1StringView name, float& value) override;
    void Visit(QLatin1StringView name, double& value) override;
    void Visit(QLatin1StringView name, QRgb& color) override;
    void Visit(QLatin1StringView name, QString& text) override;
    void Visit(QLatin1StringView name, RectB& box) override;
    void Visit(QLatin1StringView name, SYMBOL_STYLE& style) override;
    void Visit(QLatin1StringView name, LABEL_INFO& style) override;
    void Visit(QLatin1StringView name, bool& flag, FlagForm form = FlagForm::Byte) override;

private:
    void enterGroup(QLatin1StringView name) override { inside.push_back(ChildOf(inside.back(), name)); }
    void leaveGroup() override { inside.pop_back(); }
    bool enterList(QLatin1StringView name, size_t count) override;
    bool enterItem() override;

    const XmlElement* child(QLatin1StringView name) const { return ChildOf(inside.back(), name); }

    std::vector<const XmlElement*> inside; ///< the last one is read; null: the document doesn't have it
    size_t next = 0;                       ///< of the list's items
};

/// Adds settings to an element, as children.
class ElementWriter : public SettingsVisitor
{
public:
    explicit ElementWriter(XmlElement& element) : inside{&element} {}

    bool IsReading() const override { return false; }
    bool IsWorkspace() const override { return false; }

    using SettingsVisitor::Visit;
    void Visit(QLatin1StringView name, int& value) override;
    void Visit(QLatin1StringView name, float& value) override;
    void Visit(QLatin1StringView name, double& value) override;
    void Visit(QLatin1StringView name, QRgb& color) override;
    void Visit(QLatin1StringView name, QString& text) override;
    void Visit(QLatin1StringView name, RectB& box) override;
    void Visit(QLatin1StringView name, SYMBOL_STYLE& style) override;
    void Visit(QLatin1StringView name, LABEL_INFO& style) override;
    void Visit(QLatin1StringView name, bool& flag, FlagForm form = FlagForm::Byte) override;

private:
    void enterGroup(QLatin1StringView name) override;
    void leaveGroup() override;
    bool enterList(QLatin1StringView name, size_t count) override;
    bool enterItem() override;

    void add(QLatin1StringView name, const QString& text) { inside.back()->add(name, text); }

    std::vector<XmlElement*> inside; ///< the last one is written
    size_t left = 0;                 ///< of the list's items
};
