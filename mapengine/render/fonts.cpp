/*
 * Turns a font name and weight into a font file, and its characters into outlines and coverage
 * ready for drawing. Fonts::select picks two typefaces; Fonts::find asks the named one first and
 * the Chinese one for what it lacks. Typeface::find answers from its own store or has load read
 * the character through FreeType, thicken it if need be and rasterize it. The engine holds one
 * height at a time, so load, ascent and descent set it before they read anything. select must come
 * before the other calls of Fonts, which use the typefaces without a check.
 */
#include "mapengine/render/fonts.h"

#include <mutex>

#include <agg2/agg_conv_contour.h>
#include <agg2/agg_renderer_scanline.h>
#include <fontconfig/fontconfig.h>

using namespace Qt::StringLiterals;

namespace {

constexpr size_t maxGlyphs = 20000; ///< kept of one typeface

struct FontFile
{
    QByteArray path;
    int index = 0;
    bool thickened = false;
};

/// The installed font nearest to the name. The system's search takes a millisecond: each answer is kept.
FontFile findFont(const QString& name, int weight)
{
    static std::mutex mutex;
    static QHash<std::pair<QString, int>, FontFile> known;
    // Held during the search too, and until the answer is copied out, so no other thread can make
    // the table grow while an entry is being read.
    const std::lock_guard lock(mutex);
    auto found = known.find({name, weight});
    if (found != known.end())
        return *found;

    FontFile file;
    FcPattern* wanted = FcPatternCreate();
    // Open Sans stands in for fonts of other systems.
    for (const QByteArray& family : {name.toUtf8(), QByteArray("Open Sans")})
        FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>(family.constData()));
    // Fontconfig has its own scale of weights: 400 becomes 80 and 700 becomes 200.
    FcPatternAddInteger(wanted, FC_WEIGHT, FcWeightFromOpenType(weight));
    FcPatternAddBool(wanted, FC_OUTLINE, FcTrue);
    // The configured rules go first and the defaults then fill what is still unset; FcFontMatch
    // expects both to have been applied.
    FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
    FcDefaultSubstitute(wanted);
    FcResult result;
    if (FcPattern* match = FcFontMatch(nullptr, wanted, &result)) {
        FcChar8* path = nullptr;
        FcBool thickened = FcFalse;
        FcPatternGetString(match, FC_FILE, 0, &path);
        FcPatternGetInteger(match, FC_INDEX, 0, &file.index);
        FcPatternGetBool(match, FC_EMBOLDEN, 0, &thickened);
        // Copies the path, which belongs to the pattern and is gone once that is destroyed.
        file.path = reinterpret_cast<const char*>(path);
        file.thickened = thickened;
        FcPatternDestroy(match);
    }
    FcPatternDestroy(wanted);
    // A search without a match is kept as well, with an empty path, and is not repeated.
    return *known.insert({name, weight}, file);
}

/// Twice the area inside an outline; its sign tells which way round its outer rings run.
template <typename Source>
double signedArea(Source& source)
{
    // Sums the cross products of neighbouring corners. The square 0,0 to 1,0 to 1,1 to 0,1 gives 0
    // + 1 + 1 + 0 = 2. Holes run the other way round and are subtracted.
    double area = 0, x = 0, y = 0, lastX = 0, lastY = 0, startX = 0, startY = 0;
    source.rewind(0);
    for (unsigned command = source.vertex(&x, &y); !agg::is_stop(command); command = source.vertex(&x, &y)) {
        // The end of a ring adds the edge back to its start, whatever coordinates come with the
        // command.
        if (agg::is_end_poly(command)) {
            x = startX;
            y = startY;
        } else if (agg::is_move_to(command)) {
            startX = lastX = x;
            startY = lastY = y;
        }
        area += lastX * y - x * lastY;
        lastX = x;
        lastY = y;
    }
    return area;
}

// Packs corners as whole 64ths of a pixel, so 1.5 becomes 96, which is the format that
// Glyph::Outline reads. Each vertex after a move is stored as a straight line, so curves must have
// gone through conv_curve before.
template <typename Source>
std::vector<agg::int8u> storeOutline(Source& source)
{
    agg::path_storage_integer<agg::int32, 6> storage;
    double x = 0, y = 0;
    source.rewind(0);
    for (unsigned command = source.vertex(&x, &y); !agg::is_stop(command); command = source.vertex(&x, &y)) {
        if (agg::is_move_to(command))
            storage.move_to(agg::iround(x * 64), agg::iround(y * 64));
        else if (agg::is_vertex(command))
            storage.line_to(agg::iround(x * 64), agg::iround(y * 64));
    }
    std::vector<agg::int8u> bytes(storage.byte_size());
    storage.serialize(bytes.data());
    return bytes;
}

/// Makes strokes wider by a part of the font's height.
std::vector<agg::int8u> thicken(const Glyph& glyph, int height)
{
    Glyph::Outline outline = glyph.outlineAtOrigin();
    agg::conv_curve curves(outline);
    agg::conv_contour contour(curves);
    // Detection would judge each ring by itself and widen the holes as well, which eats into the
    // strokes. One sign for the whole glyph lets outer rings grow and holes shrink, whichever way
    // the font draws them. At height 48 the width is 2 or -2.
    contour.auto_detect_orientation(false);
    contour.width(std::copysign(height / 24.0, signedArea(curves)));
    return storeOutline(contour);
}

/// Fills in what the outline covers.
void rasterize(Glyph& glyph)
{
    Glyph::Outline outline = glyph.outlineAtOrigin();
    agg::conv_curve curves(outline);
    agg::rasterizer_scanline_aa<> rasterizer;
    rasterizer.add_path(curves);
    agg::scanline_u8 scanline;
    agg::scanline_storage_aa8 storage;
    agg::render_scanlines(rasterizer, scanline, storage);
    if (storage.min_y() > storage.max_y())
        return; // a space
    // The storage counts its last column and row as covered, while bounds end one past them:
    // columns 2 to 5 give 2 and 6.
    glyph.bounds = {storage.min_x(), storage.min_y(), storage.max_x() + 1, storage.max_y() + 1};
    glyph.coverage.resize(storage.byte_size());
    storage.serialize(glyph.coverage.data());
}

} // namespace

Typeface::Typeface(const QByteArray& path, int index, bool thickened) : thickened(thickened)
{
    engine.load_font(path.constData(), unsigned(index), agg::glyph_ren_outline);
    engine.hinting(true);
    // Fonts count y upwards, pixel rows downwards.
    engine.flip_y(true);
}

const Glyph* Typeface::find(char32_t character, int height)
{
    // The height fills the upper half and the character the lower one: height 16 and 'A' give
    // 0x1000000041.
    const uint64_t key = uint64_t(height) << 32 | character;
    const auto found = glyphs.find(key);
    if (found != glyphs.end())
        return found->second.get();
    // A full store is emptied at once, which frees the glyphs handed out before.
    if (glyphs.size() >= maxGlyphs)
        glyphs.clear();
    // Null is stored too, so a character that the font lacks is looked up only once per height.
    return glyphs.emplace(key, load(character, height)).first->second.get();
}

double Typeface::ascent(int height)
{
    engine.height(height);
    return engine.ascender();
}

double Typeface::descent(int height)
{
    engine.height(height);
    return std::abs(engine.descender());
}

std::unique_ptr<Glyph> Typeface::load(char32_t character, int height)
{
    engine.height(height);
    // Index 0 is the glyph that stands for a missing character. Null lets Fonts::find go on to the
    // other font.
    if (!engine.prepare_glyph(character) || engine.glyph_index() == 0)
        return nullptr;
    // Some fonts have only bitmaps for small sizes; a larger one has the outline.
    const int zoom = engine.data_size() == 0 && !QChar::isSpace(character) ? 16 : 1;
    // A height of 12 is loaded at 192; the advance and the outline are then divided by 16.
    if (zoom > 1) {
        engine.height(height * zoom);
        engine.prepare_glyph(character);
    }
    auto glyph = std::make_unique<Glyph>();
    glyph->advance = engine.advance_x() / zoom;
    glyph->outline.resize(engine.data_size());
    engine.write_glyph_to(glyph->outline.data());
    if (zoom > 1) {
        Glyph::Outline large;
        large.init(glyph->outline.data(), unsigned(glyph->outline.size()), 0, 0, 1.0 / zoom);
        agg::conv_curve curves(large);
        // The new bytes are complete before the assignment frees the old ones, which large still
        // reads.
        glyph->outline = storeOutline(curves);
    }
    // Must come before rasterize, which takes bounds and coverage from the outline. The advance
    // stays that of the thin character.
    if (thickened)
        glyph->outline = thicken(*glyph, height);
    rasterize(*glyph);
    return glyph;
}

void Fonts::select(const LogFont& font)
{
    named = typeface(font.faceName, font.weight);
    chinese = typeface(u"WenQuanYi Micro Hei"_s, font.weight);
    // Heights of 0 or less become 1.
    height = std::clamp(font.height, 1, 1000);
}

const Glyph* Fonts::find(char32_t character)
{
    const Glyph* glyph = named->find(character, height);
    return glyph ? glyph : chinese->find(character, height);
}

std::shared_ptr<Typeface> Fonts::typeface(const QString& name, int weight)
{
    // A new key makes an empty entry, filled below. Typefaces stay with their glyphs, so going
    // back to an earlier font loads nothing again.
    std::shared_ptr<Typeface>& face = typefaces[{name, weight}];
    if (!face) {
        const FontFile file = findFont(name, weight);
        face = std::make_shared<Typeface>(file.path, file.index, file.thickened);
    }
    return face;
}
