/*
 * Turns the flat station list into a tree for views, with optional check boxes. rebuild() copies
 * the list into items, where number 0 is the hidden top, and each model index carries the number
 * of its item as internal id. Children are kept as numbers, so sorting changes their order and
 * rows but never moves an item. Check marks are set on items and then summed up for the places
 * above them; codes without an item wait in awaited until a later rebuild() brings them.
 */
#include "program/views/station_model.h"

#include <set>

#include "program/controls/pinyin.h"
#include "program/controls/skin.h"
#include "program/controls/theme.h"

using namespace Qt::StringLiterals;

namespace {
/// Cells of ImageList.bmp.
namespace Image {
enum : int
{
    Domain = 0,
    Area = 1,
    ClosedStation = 31,
    Station = 44
};
}

QString nameOf(const StationNode& node)
{
    return node.kind == StationNodeKind::Domain ? node.DomainName
           : node.kind == StationNodeKind::Area ? node.AreaName
                                                : node.station.SpecialityName;
}

QString idOf(StationNodeKind kind, const QString& id)
{
    // The kind goes in front so that a domain, an area and a station with the same id stay apart
    // in byId: kind 1 and id 57 give 157.
    return QString::number(int(kind)) + id;
}

QString idOf(const StationNode& node)
{
    return idOf(node.kind, node.kind == StationNodeKind::Domain ? node.DomainID
                           : node.kind == StationNodeKind::Area ? node.AreaID
                                                                : node.station.Identifier);
}
} // namespace

StationModel::StationModel(const CManageStationList& stations, const StationTree& tree, bool hasChecks)
    : stations(stations), hasChecks(hasChecks), images(LoadSkinIcons(u"ImageList.bmp"_s, 18))
{
    connect(&tree, &StationTree::changed, this, &StationModel::rebuild);
    // Also makes the hidden top item, which at() needs for an invalid index.
    rebuild();
}

// --- The items ---

void StationModel::rebuild()
{
    // The check marks are gathered before the items are replaced. A checked station that is
    // missing from the new list goes to awaited in checkOnly(), and is checked again once it
    // returns.
    std::vector<QString> wanted = std::move(awaited);
    // On the first call there is no top item yet from which checked() could start.
    if (!items.empty())
        std::ranges::copy(checked(), std::back_inserter(wanted));
    beginResetModel();
    items.assign(1, Item());
    byId.clear();
    for (const StationItem& station : stations.items()) {
        const int number = int(items.size());
        // The hidden top shifts all numbers by one: a parent of -1 becomes 0, the top, and the
        // station at 4 in the list becomes item 5. A parent has to stand before its children in
        // the list, as its item is used just below.
        const int parent = station.parent + 1;
        Item& item = items.emplace_back();
        item.node = station.node;
        item.name = nameOf(station.node);
        item.parent = parent;
        items[size_t(parent)].children.push_back(number);
        byId.emplace(idOf(station.node), number);
    }
    sortAll();
    checkOnly(wanted);
    endResetModel();
}

void StationModel::sortAll()
{
    // One key for each item, the top included, so that item numbers serve as positions here. False
    // sorts before true, which puts domains and areas ahead of stations; equal keys keep the order
    // of the list.
    std::vector<std::pair<bool, QString>> keys;
    for (const Item& item : items)
        keys.emplace_back(item.node.kind == StationNodeKind::Station, GetPinyinInitials(item.name));
    for (Item& item : items) {
        std::ranges::stable_sort(
            item.children, {}, [&keys](int child) -> const auto& { return keys[size_t(child)]; });
        // indexOf() takes the row from here, so it has to be renewed after each sort.
        for (size_t row = 0; row < item.children.size(); ++row)
            items[size_t(item.children[row])].row = int(row);
    }
}

/// Calls visit for an item and everything below it, in the order of the tree, until it returns false.
template <typename Visit>
void StationModel::visitBelow(int item, Visit visit) const
{
    std::vector<int> next{item};
    while (!next.empty()) {
        const int number = next.back();
        next.pop_back();
        if (!visit(number))
            return;
        const std::vector<int>& children = items[size_t(number)].children;
        // The last entry is taken first, so the children go in backwards: with children A and B, A
        // and everything below it is visited before B.
        next.insert(next.end(), children.rbegin(), children.rend());
    }
}

const StationNode* StationModel::node(const QModelIndex& index) const
{
    return index.isValid() ? &at(index).node : nullptr;
}

QString StationModel::id(const QModelIndex& index) const
{
    return index.isValid() ? idOf(at(index).node) : QString();
}

QModelIndex StationModel::find(const QString& id) const
{
    const auto found = byId.find(id);
    return found == byId.end() ? QModelIndex() : indexOf(found->second);
}

QModelIndexList StationModel::search(const QString& text, int most) const
{
    QModelIndexList matches;
    visitBelow(0, [&](int item) {
        // Number 0 is the hidden top and never a match. An empty text matches every other item.
        if (item && items[size_t(item)].name.contains(text, Qt::CaseInsensitive))
            matches.append(indexOf(item));
        return matches.size() < most;
    });
    return matches;
}

std::vector<StationModel::Row> StationModel::stationsBelow(const QModelIndex& index) const
{
    std::vector<Row> rows;
    // An invalid index has the internal id 0, so it gives the stations of the whole tree. A
    // station has no children and gives none.
    visitBelow(int(index.internalId()), [&](int number) {
        const Item& place = items[size_t(number)];
        // A position rather than an iterator, which push_back() could make invalid. Only the rows
        // added for this place are sorted, so the places stay in the order of the tree.
        const auto first = std::ssize(rows);
        for (const int child : place.children) {
            const StationNode& node = items[size_t(child)].node;
            if (node.kind == StationNodeKind::Station && node.station.FixedType == 0)
                rows.push_back({place.name, node.station});
        }
        std::ranges::sort(rows.begin() + first, rows.end(), {},
                          [](const Row& row) { return row.station.Identifier; });
        return true;
    });
    return rows;
}

// --- Check boxes ---

std::vector<QString> StationModel::checked() const
{
    std::vector<QString> codes;
    visitBelow(0, [&](int number) {
        const Item& item = items[size_t(number)];
        if (item.node.kind == StationNodeKind::Station && item.check == Qt::Checked)
            codes.push_back(item.node.station.Identifier);
        return true;
    });
    return codes;
}

void StationModel::setChecked(const std::vector<QString>& codes)
{
    // One mark can change many rows, so views are told to look at all of them again. No item
    // moves, so the indexes they hold stay valid.
    emit layoutAboutToBeChanged();
    checkOnly(codes);
    emit layoutChanged();
}

// Sends no signal; the caller has to wrap it in a model reset or a layout change. The codes must
// not be awaited itself, which is emptied before they are read a second time.
void StationModel::checkOnly(const std::vector<QString>& codes)
{
    const std::set<QString> wanted(codes.begin(), codes.end());
    for (Item& item : items) {
        const bool isChecked =
            item.node.kind == StationNodeKind::Station && wanted.contains(item.node.station.Identifier);
        item.check = isChecked ? Qt::Checked : Qt::Unchecked;
    }
    awaited.clear();
    std::ranges::copy_if(codes, std::back_inserter(awaited), [this](const QString& code) {
        return !byId.contains(idOf(StationNodeKind::Station, code));
    });
    updateChecks();
}

/// Domains and areas show whether all, some or nothing below them is checked.
void StationModel::updateChecks()
{
    // Runs backwards because children have higher numbers than their parent, so their states are
    // final when the parent is worked out. An area with one checked and one unchecked station
    // becomes partial, and so does the domain above it. The hidden top is left out.
    for (size_t number = items.size(); number-- > 1;) {
        Item& item = items[number];
        // Stations keep their own state, and an empty area has nothing to go by.
        if (item.children.empty())
            continue;
        item.check = items[size_t(item.children.front())].check;
        for (const int child : item.children) {
            if (items[size_t(child)].check != item.check)
                item.check = Qt::PartiallyChecked;
        }
    }
}

// --- What views ask ---

QModelIndex StationModel::indexOf(int item) const
{
    // The top turns into an invalid index, which is how parent() tells a view that an item stands
    // at the highest level.
    return item ? createIndex(items[size_t(item)].row, 0, quintptr(item)) : QModelIndex();
}

QModelIndex StationModel::index(int row, int column, const QModelIndex& parent) const
{
    const std::vector<int>& children = at(parent).children;
    if (column != 0 || row < 0 || row >= int(children.size()))
        return {};
    return createIndex(row, 0, quintptr(children[size_t(row)]));
}

QModelIndex StationModel::parent(const QModelIndex& child) const
{
    return indexOf(at(child).parent);
}

int StationModel::rowCount(const QModelIndex& parent) const
{
    return int(at(parent).children.size());
}

QVariant StationModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid())
        return {};
    const Item& item = at(index);
    const bool isClosed = item.node.kind == StationNodeKind::Station && item.node.station.FixedType != 0;
    switch (role) {
    case Qt::DisplayRole:
    case Qt::ToolTipRole: // names may be cut
        return item.name;
    case Qt::DecorationRole:
        return images.value(item.node.kind == StationNodeKind::Domain ? Image::Domain
                            : item.node.kind == StationNodeKind::Area ? Image::Area
                            : isClosed                                ? Image::ClosedStation
                                                                      : Image::Station);
    case Qt::ForegroundRole:
        return isClosed ? QVariant(QColor(Theme::offLine)) : QVariant();
    case Qt::CheckStateRole:
        return hasChecks ? QVariant(item.check) : QVariant();
    default:
        return {};
    }
}

bool StationModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (role != Qt::CheckStateRole || !index.isValid())
        return false;
    const auto state = value.value<Qt::CheckState>();
    emit layoutAboutToBeChanged(); // any row may look different now
    // The new state goes to the item and everything below it; updateChecks() then corrects the
    // places above.
    visitBelow(int(index.internalId()), [&](int item) {
        items[size_t(item)].check = state;
        return true;
    });
    updateChecks();
    emit layoutChanged();
    return true;
}

Qt::ItemFlags StationModel::flags(const QModelIndex& index) const
{
    if (!index.isValid())
        return {};
    // Without the flag for three states, a view's delegate only switches between checked and
    // unchecked. The partial state comes from updateChecks().
    return Qt::ItemIsEnabled | Qt::ItemIsSelectable | (hasChecks ? Qt::ItemIsUserCheckable : Qt::NoItemFlags);
}
