/*
 * Keeps two libraries of styles, one built in code and one read from files, and picks styles out
 * of them by id and map scale. InitRoot has to run first: it makes the built-in styles and sets
 * the folder that Load reads from. Load then replaces the file library, and the style getters
 * share one search. A version number rises with each change, so that callers can tell when kept
 * styles are out of date.
 */
#include "mapengine/render/render_manager.h"

#include <QDir>

#include "mapengine/render/symbol_reader.h"
#include "support/base/files.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {

std::unique_ptr<CRenderManager> manager;
// Stands outside the manager, so that one made after DeleteObject goes on counting instead of
// repeating old numbers.
int version = 0;

struct ScaleStep
{
    int denominator;
    QStringView name;
};
// Must stay sorted from large to small, as GetIndexByScale stops at the first smaller denominator
// and find walks back towards the start. The denominators are also the scale part of the keys in
// the symbol tables.
constexpr ScaleStep scaleSteps[] = {{100000000, u"1:10000万"},
                                    {50000000, u"1:5000万"},
                                    {25000000, u"1:2500万"},
                                    {20000000, u"1:2000万"},
                                    {10000000, u"1:1000万"},
                                    {5000000, u"1:500万"},
                                    {2500000, u"1:250万"},
                                    {2000000, u"1:200万"},
                                    {1000000, u"1:100万"},
                                    {500000, u"1:50万"},
                                    {250000, u"1:25万"},
                                    {200000, u"1:20万"},
                                    {100000, u"1:10万"},
                                    {50000, u"1:5万"},
                                    {25000, u"1:2.5万"},
                                    {20000, u"1:2万"},
                                    {10000, u"1:1万"},
                                    {5000, u"1:5000"},
                                    {2500, u"1:2500"},
                                    {2000, u"1:2000"},
                                    {1000, u"1:1000"},
                                    {500, u"1:500"},
                                    {250, u"1:250"},
                                    {100, u"1:100"},
                                    {50, u"1:50"},
                                    {25, u"1:25"},
                                    {10, u"1:10"},
                                    {1, u"1:1"}};

/// A new style for any scale.
template <typename Type>
Type& add(SymbolTable<Type>& table, uint32_t id, const QString& name)
{
    auto type = std::make_shared<Type>();
    type->id = id;
    type->name = name;
    // Scale 0 is the key under which find looks for a style of any scale.
    return *(table[{id, 0}] = std::move(type));
}

CSymbolLib builtInStyles()
{
    CSymbolLib library;
    add(library.pointTypes, 1, u"实心圆"_s);
    add(library.pointTypes, 2, u"空心圆"_s);
    add(library.pointTypes, 3, u"实心矩形"_s);
    add(library.pointTypes, 4, u"空心矩形"_s);
    add(library.pointTypes, 5, u"轮廓圆"_s);
    add(library.pointTypes, 6, u"轮廓矩形"_s);

    add(library.lineTypes, 1, u"实线"_s);
    add(library.lineTypes, 2, u"虚线"_s);
    CGeoLineType::Part& bars = add(library.lineTypes, 7, u"竖线"_s).parts.emplace_back();
    bars.kind = CGeoLineType::Part::Stroke;
    bars.width = 15;
    // One pixel at 96 DPI in millimetres, about 0.26. Dashes of one pixel with gaps of five cut
    // the wide stroke into thin bars across the line.
    constexpr float pixel = 25.4F / 96;
    bars.dashes = {pixel, 5 * pixel};
    bars.penColor = 0xffff0000;

    add(library.fillTypes, 1, u"实色"_s);
    CGeoFillType& dots = add(library.fillTypes, 2, u"dot"_s);
    dots.kind = CGeoFillType::Bits;
    dots.frontColor = 0xffff0000;
    dots.backColor = 0x80ffffff;
    dots.patternWidth = 8;
    dots.patternHeight = 16;
    // One byte for each of the 16 rows of 8 pixels. Only rows 0 and 8 get a bit, four columns
    // apart, which staggers the dots.
    dots.pattern = QByteArray(16, 0);
    dots.pattern[0] = 0x01;
    dots.pattern[8] = 0x10;

    add(library.labelStyles, 1, u"defaut"_s);

    const CColorBand::Range anyHue{0, 360}, light{99, 100};
    library.colorBands[{1, 0}] = std::make_shared<CColorBand>(anyHue, CColorBand::Range{15, 30}, light);
    library.colorBands[{2, 0}] = std::make_shared<CColorBand>(anyHue, CColorBand::Range{60, 75}, light);
    return library;
}

/// Reads the files with that ending, in the order of their names.
void readFolder(const QString& folder, QStringView ending, void (*read)(QByteArrayView, CSymbolLib&),
                CSymbolLib& library, bool subFolders)
{
    const auto entries =
        QDir(folder).entryInfoList(QDir::Files | QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name);
    for (const QFileInfo& entry : entries) {
        if (entry.isDir()) {
            // Links to folders are passed over, since one that points back up would make the
            // recursion endless.
            if (subFolders && !entry.isSymLink())
                readFolder(entry.filePath(), ending, read, library, true);
        } else if (entry.fileName().endsWith(ending, Qt::CaseInsensitive)) {
            if (const auto content = readFile(entry.filePath()))
                read(*content, library);
        }
    }
}

/// Shapes come first, since symbols refer to them.
void readRoot(const QString& root, CSymbolLib& library)
{
    // Sub-folders are left out here, as they are the libraries that Load reads by name.
    readFolder(root, u".sp", readShapes, library, false);
    readFolder(root, u".sl", readSymbols, library, false);
}

/// Names of folders come from map documents.
bool isFolderName(const QString& name)
{
    return safeFileName(name, name.size()) == name;
}

} // namespace

RenderContex CRenderManager::m_RenderContex;

CRenderManager& CRenderManager::GetRenderManager()
{
    if (!manager)
        manager.reset(new CRenderManager);
    return *manager;
}

void CRenderManager::DeleteObject()
{
    // References from GetRenderManager end here, while styles already handed out live on through
    // their shared pointers.
    manager.reset();
    ++version;
}

int CRenderManager::GetVersion()
{
    return version;
}

void CRenderManager::InitRoot(const QString& folder)
{
    if (folder.isEmpty())
        return;
    root = QString(folder).replace(u'\\', u'/');
    system = builtInStyles();
    readRoot(root, loaded);
    ++version;
}

bool CRenderManager::Load(const QString& name, const QString& sub)
{
    if (!name.isEmpty() && name == loaded.name)
        return true;
    // Checked before anything changes: a refused name leaves the loaded styles and the version as
    // they were.
    if ((!name.isEmpty() && !isFolderName(name)) || (!sub.isEmpty() && !isFolderName(sub)))
        return false;
    // Drops what came from the root's files too, so they are read again, ahead of the library's
    // own.
    loaded = CSymbolLib(name.isEmpty() ? loaded.name : name);
    readRoot(root, loaded);
    ++version;
    if (name.isEmpty())
        return true;
    const QString folder = root + u'/' + name;
    readFolder(folder + u"/shape"_s, u".sp", readShapes, loaded, true);
    readFolder(sub.isEmpty() ? folder : folder + u'/' + sub, u".sl", readSymbols, loaded, true);
    // A missing folder is noticed only here, when the former library has already been replaced.
    return QDir(folder).exists();
}

// Looking up styles

template <typename Type>
std::shared_ptr<Type> CRenderManager::find(SymbolTable<Type> CSymbolLib::*table, uint32_t id, int scale) const
{
    // Without this check the id would count as one from a file and end up with the built-in style
    // 1.
    if (id == uint32_t(-1))
        return nullptr;
    const auto lookUp = [table](const CSymbolLib& library, SymbolKey key) {
        const auto found = (library.*table).find(key);
        return found == (library.*table).end() ? nullptr : found->second;
    };
    std::shared_ptr<Type> style;
    if (id < firstFileId) {
        style = lookUp(system, {id, 0});
    } else {
        // For 30000 the nearest step is 50000; then come 100000, 200000 and so on up to 100000000.
        // An index of -1 skips the loop and leaves only the style for any scale.
        for (int step = GetIndexByScale(scale); step >= 0 && !style; --step)
            style = lookUp(loaded, {id, scaleSteps[step].denominator});
        if (!style)
            style = lookUp(loaded, {id, 0});
    }
    // builtInStyles puts a style 1 in each of the five tables, so this finds one once they have
    // been made.
    return style ? style : lookUp(system, {1, 0});
}

std::shared_ptr<CGeoPointType> CRenderManager::GetPointType(uint32_t id, int scale) const
{
    return find(&CSymbolLib::pointTypes, id, scale);
}

std::shared_ptr<CGeoLineType> CRenderManager::GetLineType(uint32_t id, int scale) const
{
    return find(&CSymbolLib::lineTypes, id, scale);
}

std::shared_ptr<CGeoFillType> CRenderManager::GetFillType(uint32_t id, int scale) const
{
    return find(&CSymbolLib::fillTypes, id, scale);
}

std::shared_ptr<CLabelStyle> CRenderManager::GetLabelStyle(uint32_t id, int scale) const
{
    return find(&CSymbolLib::labelStyles, id, scale);
}

std::shared_ptr<const CColorBand> CRenderManager::GetColorBand(uint32_t id, int scale) const
{
    return find(&CSymbolLib::colorBands, id, scale);
}

// Scales

int CRenderManager::GetScaleCount()
{
    return int(std::size(scaleSteps));
}

int CRenderManager::GetScaleByIndex(int index)
{
    return index >= 0 && index < GetScaleCount() ? scaleSteps[index].denominator : 0;
}

QString CRenderManager::GetScaleNameByIndex(int index)
{
    return index >= 0 && index < GetScaleCount() ? scaleSteps[index].name.toString() : u"不限制"_s;
}

int CRenderManager::GetIndexByScale(int scale)
{
    if (scale <= 0)
        return -1;
    for (int i = 0; i < GetScaleCount(); ++i) {
        // The step before the first smaller one is the nearest not below: 60000 stops at 50000 and
        // gives the index of 100000, while 50000 itself stops at 25000 and gives its own. A scale
        // above the first step gives -1.
        if (scaleSteps[i].denominator < scale)
            return i - 1;
    }
    return -1;
}
