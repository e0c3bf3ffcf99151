#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include <agg2/agg_font_freetype.h>

#include <QHash>

#include "mapengine/render/text_info.h"

/// A character at one size. Pixels are counted from the start of its baseline, y downwards.
struct Glyph
{
    using Outline = agg::serialized_integer_path_adaptor<agg::int32, 6>;
    using Coverage = agg::serialized_scanlines_adaptor_aa<agg::int8u>;

    agg::rect_i bounds{0, 0, 0, 0}; ///< of the upright character
    double advance = 0;
    std::vector<agg::int8u> outline;
    std::vector<agg::int8u> coverage; ///< of the upright character; empty for a space

    Outline outlineAtOrigin() const
    {
        Outline source; // whose constructor with values forgets the scale
        source.init(outline.data(), unsigned(outline.size()), 0, 0);
        return source;
    }
    Coverage coverageAt(double x, double y) const
    {
        return {coverage.data(), unsigned(coverage.size()), x, y};
    }
};

/// The characters of one font file.
class Typeface
{
public:
    /// A font without bold characters of its own can have them thickened.
    Typeface(const QByteArray& path, int index, bool thickened);

    /// Null when the font lacks the character. Valid until the next call.
    const Glyph* find(char32_t character, int height);
    /// Above and below the baseline.
    double ascent(int height);
    double descent(int height);

private:
    std::unique_ptr<Glyph> load(char32_t character, int height);

    agg::font_engine_freetype_int32 engine;
    bool thickened;
    std::unordered_map<uint64_t, std::unique_ptr<Glyph>> glyphs; ///< by size and character
};

/// The font that text is written in, with a Chinese one for the characters it lacks.
class Fonts
{
public:
    void select(const LogFont& font);
    /// Null when neither font has the character. Valid until the next call.
    const Glyph* find(char32_t character);
    double ascent() { return named->ascent(height); }
    double descent() { return named->descent(height); }

private:
    std::shared_ptr<Typeface> typeface(const QString& name, int weight);

    QHash<std::pair<QString, int>, std::shared_ptr<Typeface>> typefaces; ///< by name and weight
    std::shared_ptr<Typeface> named;
    std::shared_ptr<Typeface> chinese;
    int height = 0;
};
