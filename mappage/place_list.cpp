/*
 * Lists found places as rows of rich text with a marker, or a single note instead of them. The
 * list builds HTML and marker pictures into its items, and the delegate measures and paints them
 * from there. A row that is chosen is reported by its number, which is the index of its place.
 */
#include "mappage/place_list.h"

#include <QPainter>
#include <QStyledItemDelegate>
#include <QTextDocument>

#include "mapengine/mapwindow/map_text.h"
#include "mapengine/render/point_picture.h"
#include "mappage/name_plate.h"
#include "mappage/object_drawing.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int margin = 8;
constexpr int markerWidth = 24;

/// Draws rows of rich text, with their markers at the left.
class RowDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        constexpr int smallest = 50;
        // The height depends on how the text wraps, so the width comes from the viewport. This
        // needs an item view as the option's widget.
        const auto list = static_cast<const QAbstractItemView*>(option.widget);
        const int width = list->viewport()->width();
        QTextDocument text;
        lay(text, option, index, width);
        // Text 20 pixels high would need 36 with its margins and gets 50; text 60 high gets 76.
        return {width, std::max(smallest, int(std::ceil(text.size().height())) + 2 * margin)};
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QRect row = option.rect;
        painter->save();
        if (option.state & QStyle::State_Selected)
            painter->fillRect(row, QColor(0xD3E4EF));
        else if (option.state & QStyle::State_MouseOver && index.flags() & Qt::ItemIsSelectable)
            painter->fillRect(row, QColor(0xE6EAED));
        const auto marker = index.data(Qt::DecorationRole).value<QPixmap>();
        const QSizeF size = marker.deviceIndependentSize();
        // Centred in a column of fixed width, so that texts line up beside markers of different
        // sizes: one 16 wide starts at 8 + 4 = 12.
        painter->drawPixmap(QPointF(row.left() + margin + (markerWidth - size.width()) / 2,
                                    row.top() + (row.height() - size.height()) / 2),
                            marker);
        // Only rows with a marker get a dividing line, so a note has none.
        if (!marker.isNull())
            painter->fillRect(row.left() + margin, row.bottom(), row.width() - 2 * margin, 1,
                              QColor(0xC3CCD3));
        QTextDocument text;
        lay(text, option, index, row.width());
        painter->translate(textLeft(index), row.top() + (row.height() - text.size().height()) / 2);
        text.drawContents(painter);
        painter->restore();
    }

private:
    static int textLeft(const QModelIndex& index)
    {
        return index.data(Qt::DecorationRole).isNull() ? margin : 2 * margin + markerWidth;
    }
    // Measuring and painting share this layout; if they differed, text could wrap into more lines
    // than its row has room for. In a row 300 wide with a marker, the text starts at 40 and gets
    // 252.
    static void lay(QTextDocument& text, const QStyleOptionViewItem& option, const QModelIndex& index,
                    int width)
    {
        QFont font = option.font;
        font.setPixelSize(13);
        text.setDefaultFont(font);
        text.setDocumentMargin(0);
        text.setHtml(index.data().toString());
        text.setTextWidth(width - textLeft(index) - margin);
    }
};

} // namespace

PlaceList::PlaceList(QWidget* parent) : QListWidget(parent)
{
    setItemDelegate(new RowDelegate(this));
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollMode(ScrollPerPixel);
    // Rows are laid out again when the list is resized, since their heights follow from its width.
    setResizeMode(Adjust);
    viewport()->setAttribute(Qt::WA_Hover);
    const auto choose = [this] {
        if (const auto rows = selectionModel()->selectedRows(); !rows.isEmpty())
            emit chosen(rows.first().row());
    };
    // The selection signal covers the keyboard, and the click signal covers a row that is selected
    // already. A click that changes the selection emits chosen twice, so receivers must bear
    // repeats.
    connect(this, &QListWidget::itemSelectionChanged, this, choose);
    connect(this, &QListWidget::itemClicked, this, choose);
}

static QString rowText(const PlaceResult& place)
{
    // Names and addresses are escaped because the delegate reads the row as HTML: a "<" in them
    // would otherwise start a tag.
    const QString name = u"<b style='color: #0000FF'><u>%1</u></b>"_s.arg(place.name.toHtmlEscaped());
    if (place.address.isEmpty())
        return name;
    return name + u"<br><span style='color: #5B6670'>%1%2</span>"_s.arg(MapText(96).toHtmlEscaped(),
                                                                        place.address.toHtmlEscaped());
}

void PlaceList::SetPlace(int index, const PlaceResult& place)
{
    // An index outside the list gives null and is ignored.
    if (QListWidgetItem* row = item(index))
        row->setText(rowText(place));
}

void PlaceList::Show(const std::vector<PlaceResult>& places)
{
    clear();
    for (size_t i = 0; i < places.size(); ++i) {
        // The constructor appends the row to the list, which then owns it.
        auto row = new QListWidgetItem(rowText(places[i]), this);
        QPixmap marker = QPixmap::fromImage(PointPicture(FoundPlaceType(i)).image);
        // The picture is in screen pixels: at a zoom of 1.5, one 36 wide counts as 24 in the row's
        // layout.
        marker.setDevicePixelRatio(ScreenZoom());
        row->setData(Qt::DecorationRole, marker);
    }
}

void PlaceList::ShowNote(const QString& text)
{
    clear();
    auto row =
        new QListWidgetItem(u"<span style='color: #5B6670'>%1</span>"_s.arg(text.toHtmlEscaped()), this);
    // Without flags the note can't be selected, so it is never reported as chosen and gets no
    // hover colour.
    row->setFlags(Qt::NoItemFlags);
}
