/*
 * Draws and edits table cells according to the kind of their column. CListCtrlEx keeps the kinds
 * in columns, and its CellDelegate asks kind() for them when it paints, opens an editor or gets a
 * mouse event. What belongs to a single cell lies in its item. A click takes one of two ways:
 * editorEvent handles check boxes and radio buttons, while use opens the editor of a choice or
 * text, whose result comes back through finish and setModelData. Columns must be made with
 * InsertColumnEx before rows are inserted, since InsertItem fills just the columns there are.
 */
#include "program/controls/list_ctrl_ex.h"

#include <QApplication>
#include <QComboBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPainter>
#include <QRegularExpressionValidator>
#include <QStyledItemDelegate>

#include "program/controls/sort_list.h"
#include "program/controls/theme.h"

using namespace Qt::StringLiterals;

namespace {
// Kept in the item and not in a table by row number, so that they move along when the rows are
// sorted.
enum Role
{
    Choices = Qt::UserRole,
    Characters,
    Group,
    Position,
    Maximum,
    SortsAsNumber
};

/// The whole part of a number; nothing of any other text.
std::optional<qlonglong> wholePart(const QString& text)
{
    // The empty text matches too and counts as 0, as does ".5"; "-12.7" gives -12, and "12 km"
    // gives nothing.
    static const QRegularExpression number(u"^-?\\d*(\\.\\d*)?$"_s);
    if (!number.match(text).hasMatch())
        return {};
    return text.section(u'.', 0, 0).toLongLong();
}

// The table sorts its items with this operator, so InsertItem has to make cells of this class and
// not plain items.
class Cell : public QTableWidgetItem
{
public:
    using QTableWidgetItem::QTableWidgetItem;

    bool operator<(const QTableWidgetItem& other) const override
    {
        // As numbers, 9 comes before 10; as texts, behind it. When either text is no number, both
        // are compared as texts.
        if (data(SortsAsNumber).toBool()) {
            const auto own = wholePart(text()), others = wholePart(other.text());
            if (own && others)
                return *own < *others;
        }
        return text() < other.text();
    }
};

class CellDelegate : public QStyledItemDelegate
{
public:
    explicit CellDelegate(CListCtrlEx* list) : QStyledItemDelegate(list), list(list) {}

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        QStyleOptionViewItem cell = option;
        // Fills in the text, check state and alignment that the paint methods below read. The base
        // class does this itself and so gets the option as it came.
        initStyleOption(&cell, index);
        switch (list->kind(index.column())) {
        case CListCtrlEx::CellKind::Radio:
            paintRadio(painter, cell);
            break;
        case CListCtrlEx::CellKind::Choice:
            paintChoice(painter, cell);
            break;
        case CListCtrlEx::CellKind::Progress:
            paintProgress(painter, cell, index);
            break;
        default:
            QStyledItemDelegate::paint(painter, option, index);
        }
    }

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&,
                          const QModelIndex& index) const override
    {
        if (list->kind(index.column()) == CListCtrlEx::CellKind::Choice) {
            auto box = new QComboBox(parent);
            box->addItems(index.data(Choices).toStringList());
            connect(box, &QComboBox::activated, this, [this, box] { finish(box, true); });
            // Queued, because the box gets its place and its current entry only after this method
            // has returned.
            QMetaObject::invokeMethod(box, &QComboBox::showPopup, Qt::QueuedConnection);
            return box;
        }
        auto field = new QLineEdit(parent);
        if (const QString characters = index.data(Characters).toString(); !characters.isEmpty()) {
            // Escaped, each character stands for itself: "0-9" allows 0, the hyphen and 9, not the
            // digits between.
            const QString allowed = u'[' + QRegularExpression::escape(characters) + "]*"_L1;
            field->setValidator(new QRegularExpressionValidator(QRegularExpression(allowed), field));
        }
        return field;
    }

    // A text that is not among the choices gives the index -1, so the box starts with nothing
    // chosen, and setModelData leaves the cell as it is unless an entry is picked.
    void setEditorData(QWidget* editor, const QModelIndex& index) const override
    {
        if (auto box = qobject_cast<QComboBox*>(editor))
            box->setCurrentIndex(
                box->findText(index.data().toString(), Qt::MatchFixedString | Qt::MatchCaseSensitive));
        else
            static_cast<QLineEdit*>(editor)->setText(index.data().toString());
    }

    void setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& index) const override
    {
        const auto box = qobject_cast<QComboBox*>(editor);
        if (box && box->currentIndex() < 0)
            return; // nothing was chosen
        const QString text = box ? box->currentText() : static_cast<QLineEdit*>(editor)->text();
        // An unchanged text is not reported, so cellEdited stands for a real change even if an
        // editor commits twice.
        if (text == index.data().toString())
            return;
        model->setData(index, text);
        emit list->cellEdited(index.row(), index.column(), text);
    }

    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                              const QModelIndex&) const override
    {
        editor->setGeometry(option.rect);
    }

    bool editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                     const QModelIndex& index) override
    {
        // With these a click only selects.
        const auto input = dynamic_cast<QInputEvent*>(event);
        if (input && input->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier))
            return false;
        const int row = index.row(), column = index.column();
        if (list->kind(column) == CListCtrlEx::CellKind::Radio) {
            // Only a release within the drawn circle checks the button. The base class is not
            // asked, as it knows nothing of groups.
            const bool isClick =
                event->type() == QEvent::MouseButtonRelease && list->IsCellEnabled(row, column);
            if (isClick && markOf(option).contains(static_cast<QMouseEvent*>(event)->position().toPoint()))
                list->SetCellCheck(row, column, true);
            return isClick;
        }
        // The base class toggles a check box itself, but also returns true for events that change
        // nothing. Comparing the state before and after tells whether to report it.
        const QVariant before = index.data(Qt::CheckStateRole);
        const bool handled = QStyledItemDelegate::editorEvent(event, model, option, index);
        if (index.data(Qt::CheckStateRole) != before)
            emit list->checkChanged(row, column, list->GetCellCheck(row, column));
        return handled;
    }

    /// The dialog around the list keeps Esc and Enter from its controls, but lets this event through.
    bool eventFilter(QObject* editor, QEvent* event) override
    {
        if (event->type() == QEvent::ShortcutOverride) {
            const int key = static_cast<QKeyEvent*>(event)->key();
            if (key == Qt::Key_Escape || key == Qt::Key_Return || key == Qt::Key_Enter) {
                // Esc drops the text, both Enter keys keep it. The event is accepted so that the
                // key is not taken as a shortcut as well.
                finish(static_cast<QWidget*>(editor), key != Qt::Key_Escape);
                event->accept();
                return true;
            }
        }
        return QStyledItemDelegate::eventFilter(editor, event);
    }

    bool percentShown = false;

private:
    // Has the view store the text and then close the editor, in this order because the text is
    // read from the editor. The cast is needed since createEditor is const and the signals are
    // not.
    void finish(QWidget* editor, bool keep) const
    {
        auto self = const_cast<CellDelegate*>(this);
        if (keep)
            emit self->commitData(editor);
        emit self->closeEditor(editor, keep ? NoHint : RevertModelCache);
    }

    /// The ground and the text, the latter in a part of the cell.
    static void paintText(QPainter* painter, QStyleOptionViewItem cell, const QRect& place)
    {
        // Without text and check indicator the style is left with the ground and the selection; a
        // radio cell would otherwise show a check box under its circle. The option is a copy, so
        // the caller's keeps both.
        const QString text = std::exchange(cell.text, QString());
        cell.features &= ~QStyleOptionViewItem::HasCheckIndicator;
        const QStyle* style = cell.widget->style();
        style->drawControl(QStyle::CE_ItemViewItem, &cell, painter, cell.widget);
        const bool selected = cell.state & QStyle::State_Selected;
        const bool enabled = cell.state & QStyle::State_Enabled;
        painter->setPen(QColor(!enabled ? Theme::disabled : selected ? Theme::strongText : Theme::text));
        painter->drawText(place, int(cell.displayAlignment),
                          cell.fontMetrics.elidedText(text, Qt::ElideRight, place.width()));
    }

    static void paintRadio(QPainter* painter, const QStyleOptionViewItem& cell)
    {
        const QRect mark = markOf(cell);
        // The mark takes up the pixels 6 to 17 from the left edge, so the text begins at 23.
        paintText(painter, cell, cell.rect.adjusted(mark.right() - cell.rect.left() + 6, 0, -4, 0));
        const bool enabled = cell.state & QStyle::State_Enabled;
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(QColor(enabled ? Theme::fieldLine : Theme::buttonDisabledLine));
        painter->setBrush(QColor(enabled ? Theme::well : Theme::buttonDisabled));
        painter->drawEllipse(QRectF(mark).adjusted(0.5, 0.5, -0.5, -0.5));
        if (cell.checkState == Qt::Checked) {
            painter->setPen(Qt::NoPen);
            painter->setBrush(QColor(enabled ? Theme::accent : Theme::disabled));
            painter->drawEllipse(QRectF(mark).adjusted(3, 3, -3, -3));
        }
        painter->restore();
    }

    static void paintChoice(QPainter* painter, const QStyleOptionViewItem& cell)
    {
        constexpr int arrowWidth = 16;
        // The text ends 20 pixels before the right edge and is elided there, clear of the arrow.
        paintText(painter, cell, cell.rect.adjusted(4, 0, -arrowWidth - 4, 0));
        const QPointF middle(cell.rect.right() - arrowWidth / 2.0, cell.rect.center().y() + 0.5);
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(
            QPen(QColor(cell.state & QStyle::State_Enabled ? Theme::icon : Theme::disabled), 1.5));
        painter->drawPolyline(
            QPolygonF({middle + QPointF(-4, -2), middle + QPointF(0, 2), middle + QPointF(4, -2)}));
        painter->restore();
    }

    void paintProgress(QPainter* painter, const QStyleOptionViewItem& cell, const QModelIndex& index) const
    {
        const int position = index.data(Position).toInt(), maximum = index.data(Maximum).toInt();
        // The first case also covers 0 of 0, which has no quotient; a position below 0 counts as
        // 0. With 30 of 120 the part is 0.25: a quarter of the bar is filled and the percentage
        // reads 25.00%.
        const double part = position >= maximum ? 1 : std::max(0.0, double(position) / maximum);
        QStyleOptionViewItem empty = cell;
        empty.text.clear();
        paintText(painter, empty, cell.rect);
        QRect bar = cell.rect.adjusted(4, 3, -4, -3);
        painter->fillRect(bar, QColor(Theme::button));
        painter->fillRect(QRect(bar.topLeft(), QSize(int(part * bar.width()), bar.height())),
                          QColor(Theme::accentFill));
        painter->setPen(QColor(Theme::strongText));
        painter->drawText(bar, Qt::AlignCenter,
                          percentShown ? QString::number(part * 100, 'f', 2) + u'%' : cell.text);
    }

    /// Where the radio button of a cell is.
    static QRect markOf(const QStyleOptionViewItem& cell)
    {
        // editorEvent tests clicks against the same square, so a change here moves both the
        // drawing and the place that can be hit.
        constexpr int size = 12;
        return {cell.rect.left() + 6, cell.rect.center().y() - size / 2, size, size};
    }

    CListCtrlEx* list;
};
} // namespace

CListCtrlEx::CListCtrlEx(QWidget* parent) : QTableWidget(parent)
{
    constexpr int rowHeight = 24;
    // The view does not take ownership; the delegate is deleted as a child of the list.
    setItemDelegate(new CellDelegate(this));
    setEditTriggers(NoEditTriggers); // a click does it
    setSelectionBehavior(SelectRows);
    setAlternatingRowColors(true);
    setWordWrap(false);
    verticalHeader()->hide();
    verticalHeader()->setDefaultSectionSize(rowHeight);
    horizontalHeader()->setStretchLastSection(true);
    connect(this, &QTableWidget::cellClicked, this, &CListCtrlEx::use);
    connect(horizontalHeader(), &QHeaderView::sectionClicked, this, [this](int column) {
        if (sortedByHeader)
            sortBy(column);
    });
}

CListCtrlEx::CellKind CListCtrlEx::kind(int column) const
{
    // Columns without an entry count as texts; -1 becomes a huge size_t and falls under this too.
    return size_t(column) < columns.size() ? columns[size_t(column)].kind : CellKind::Text;
}

void CListCtrlEx::InsertColumnEx(int column, const QString& heading, int width, CellKind kind,
                                 SortKind sortKind)
{
    // The entry goes in first, so that kind() already knows the column when insertColumn makes the
    // table announce it.
    columns.insert(columns.begin() + column, {kind, sortKind});
    insertColumn(column);
    auto title = new QTableWidgetItem(heading);
    title->setData(Qt::TextAlignmentRole, columnAlignment(sortKind == SortKind::Number));
    setHorizontalHeaderItem(column, title);
    setColumnWidth(column, width);
}

// Gives each cell of the row its item, which the methods for single cells take for granted. Cells
// without a text in the list stay empty.
void CListCtrlEx::InsertItem(int row, const QStringList& texts)
{
    // Otherwise itemChanged would go out while the row is being filled. The model's own signals
    // still pass, so the view keeps up.
    const QSignalBlocker quiet(this);
    insertRow(row);
    for (int column = 0; column < columnCount(); ++column) {
        auto cell = new Cell(texts.value(column));
        Qt::ItemFlags flags = Qt::ItemIsEnabled | Qt::ItemIsSelectable;
        const CellKind kind = this->kind(column);
        if (kind == CellKind::Choice || kind == CellKind::Edit)
            flags |= Qt::ItemIsEditable;
        if (kind == CellKind::Check)
            flags |= Qt::ItemIsUserCheckable;
        if (kind == CellKind::Check || kind == CellKind::Radio)
            cell->setCheckState(Qt::Unchecked);
        cell->setFlags(flags);
        cell->setData(Group, column);
        // With no position set yet, a progress bar reads 0 of 100 and is drawn empty.
        cell->setData(Maximum, 100);
        const bool isNumber = columns[size_t(column)].sortKind == SortKind::Number;
        cell->setData(SortsAsNumber, isNumber);
        cell->setData(Qt::TextAlignmentRole, columnAlignment(isNumber));
        setItem(row, column, cell);
    }
}

void CListCtrlEx::SetCellEnabled(int row, int column, bool enabled)
{
    QTableWidgetItem* cell = item(row, column);
    cell->setFlags(cell->flags().setFlag(Qt::ItemIsEnabled, enabled));
    cell->setData(Qt::ForegroundRole, enabled ? QVariant() : QColor(Theme::disabled));
}

bool CListCtrlEx::IsCellEnabled(int row, int column) const
{
    return item(row, column)->flags() & Qt::ItemIsEnabled;
}

// A check box takes either state; a radio button is set whatever checked says. Its group is first
// cleared in all radio columns and rows, the cell itself included. If two radio cells of row 0
// have group 10 and no others do, checking one clears the other and leaves the remaining rows
// alone. checkChanged goes out for calls by the program too, but tells only of the cell that was
// set, not of those cleared.
void CListCtrlEx::SetCellCheck(int row, int column, bool checked)
{
    if (kind(column) == CellKind::Check) {
        item(row, column)->setCheckState(checked ? Qt::Checked : Qt::Unchecked);
        emit checkChanged(row, column, checked);
        return;
    }
    if (kind(column) != CellKind::Radio)
        return;
    const QVariant group = item(row, column)->data(Group);
    for (int other = 0; other < columnCount(); ++other) {
        for (int line = 0; kind(other) == CellKind::Radio && line < rowCount(); ++line) {
            if (item(line, other)->data(Group) == group)
                item(line, other)->setCheckState(Qt::Unchecked);
        }
    }
    item(row, column)->setCheckState(Qt::Checked);
    emit checkChanged(row, column, true);
}

bool CListCtrlEx::GetCellCheck(int row, int column) const
{
    return item(row, column)->checkState() == Qt::Checked;
}

void CListCtrlEx::SetCellGroup(int row, int column, int group)
{
    // Groups are compared over the whole table: a number equal to a column's index joins the radio
    // buttons there that still have their first group.
    item(row, column)->setData(Group, group);
}

void CListCtrlEx::SetCellList(int row, int column, const QStringList& choices)
{
    item(row, column)->setData(Choices, choices);
}

void CListCtrlEx::SetCellCharacters(int row, int column, const QString& characters)
{
    item(row, column)->setData(Characters, characters);
}

void CListCtrlEx::SetCellProgress(int row, int column, int position, int maximum)
{
    item(row, column)->setData(Position, position);
    item(row, column)->setData(Maximum, maximum);
}

void CListCtrlEx::setPercentShown(bool shown)
{
    // The cast holds as long as the constructor's delegate stays in place. No item changes, so the
    // repaint has to be asked for.
    static_cast<CellDelegate*>(itemDelegate())->percentShown = shown;
    viewport()->update();
}

void CListCtrlEx::use(int row, int column)
{
    if (!IsCellEnabled(row, column) ||
        QApplication::keyboardModifiers() & (Qt::ShiftModifier | Qt::ControlModifier))
        return;
    // editItem works in spite of NoEditTriggers, but needs ItemIsEditable, which InsertItem gives
    // to these two kinds.
    if (kind(column) == CellKind::Choice || kind(column) == CellKind::Edit)
        editItem(item(row, column));
}

void CListCtrlEx::sortBy(int column)
{
    bool& ascending = columns[size_t(column)].ascending;
    // Flipped before sorting: the flag starts as true, so the first click on a column sorts
    // downwards. Row numbers noted before the sort no longer hold after it.
    ascending = !ascending;
    sortItems(column, ascending ? Qt::AscendingOrder : Qt::DescendingOrder);
}
