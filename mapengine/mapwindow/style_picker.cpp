/*
 * Shows one library style in a combo box that opens a list of its own instead of the usual one.
 * The picker keeps only a code. Each opening builds a new popup, filled from the system library
 * and then the symbol library, whose delegate draws each row from the code and name stored in its
 * item. The popup reports either a chosen code or its dismissal, and the picker passes that on
 * after closed. Field and rows alike render their picture anew through drawSample whenever they
 * are painted.
 */
#include "mapengine/mapwindow/style_picker.h"

#include <QListWidget>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>
#include <QStyledItemDelegate>
#include <QStylePainter>
#include <QVBoxLayout>

#include "mapengine/mapwindow/map_text.h"
#include "mapengine/mapwindow/style_sample.h"
#include "mapengine/render/render_manager.h"

using namespace Qt::StringLiterals;

namespace {

enum : quint32
{
    NoneText = 126
};

constexpr int codeRole = Qt::UserRole, nameRole = Qt::UserRole + 1;

QString codeText(int code)
{
    // Pads with zeros to eight decimal digits: 42 becomes 00000042.
    return u"%1"_s.arg(code, 8, 10, QChar(u'0'));
}

/// A style as it is drawn for any scale.
void drawSample(QPainter& painter, const QRect& place, StyleKind kind, int code, const QWidget& screen)
{
    const double ratio = screen.devicePixelRatioF();
    // The resolution belongs to CRenderManager as a whole and not to one sample, so it is set
    // before each drawing. It is that of the device pixels: 96 dpi at a ratio of 1.5 gives 144.
    CRenderManager::SetDpi(qRound(screen.logicalDpiX() * ratio), qRound(screen.logicalDpiY() * ratio));
    const auto sample = [&] {
        switch (kind) {
        case StyleKind::Line:
            return StyleSample(FeatureType::PolyLine, {.LineStyle = code}, place.size(), ratio);
        case StyleKind::Fill:
            return StyleSample(FeatureType::Polygon, {.FillStyle = code}, place.size(), ratio);
        case StyleKind::Point:
            return StyleSample(FeatureType::Point, {.PointStyle = code}, place.size(), ratio);
        case StyleKind::Label:
            break;
        }
        return LabelStyleSample(code, place.size(), ratio);
    };
    painter.drawPixmap(place.topLeft(), sample());
}

/// Code and name of a style, and beside them what it looks like. Label styles write their name themselves.
class StyleDelegate : public QStyledItemDelegate
{
public:
    /// For a list that has its entries, whose names are to be whole.
    StyleDelegate(StyleKind kind, QListWidget* list) : QStyledItemDelegate(list), kind(kind), list(*list)
    {
        // Zero can stand for the other codes here, since codeText pads them all to eight digits.
        textWidth = list->fontMetrics().horizontalAdvance(codeText(0));
        for (int row = 0; row < list->count() && kind != StyleKind::Label; ++row) {
            const QString name = list->item(row)->data(nameRole).toString();
            textWidth = std::max(textWidth, list->fontMetrics().horizontalAdvance(name));
        }
    }

    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override
    {
        // A text 90 wide gives rows of 190, or 360 for labels. The size doesn't depend on the row,
        // which the uniform item sizes of the popup rely on.
        return {textWidth + (kind == StyleKind::Label ? 270 : 100), kind == StyleKind::Fill ? 34 : 40};
    }

    // Leaves out the base class, so the frame at the end is all that shows a selection, and no
    // highlight covers the sample.
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QRect inside = option.rect.adjusted(4, 3, -4, -3);
        const int code = index.data(codeRole).toInt();
        painter->save();
        painter->setPen(option.palette.color(QPalette::Text));
        if (code == CStylePicker::none) {
            painter->drawText(inside, Qt::AlignCenter, MapText(NoneText));
        } else {
            const QRect texts(inside.left() + 2, inside.top(), textWidth, inside.height());
            // Begins 6 pixels after the end of the text column.
            const QRect sample = inside.adjusted(textWidth + 8, 0, 0, 0);
            if (kind == StyleKind::Label) {
                painter->drawText(texts, Qt::AlignVCenter, codeText(code));
            } else {
                painter->drawText(texts, Qt::AlignTop, codeText(code));
                painter->drawText(texts, Qt::AlignBottom, index.data(nameRole).toString());
            }
            drawSample(*painter, sample, kind, code, list);
        }
        if (option.state & QStyle::State_Selected) {
            // The pen is two pixels wide and centred on the rectangle's edge; moved in by one, the
            // frame stays within its row and leaves no traces in the neighbours.
            painter->setPen(QPen(option.palette.color(QPalette::Highlight), 2));
            painter->drawRect(option.rect.adjusted(1, 1, -1, -1));
        }
        painter->restore();
    }

private:
    const StyleKind kind;
    const QListWidget& list;
    int textWidth;
};

void addStyle(QListWidget& list, int code, const QString& name)
{
    // The constructor appends the item to the list, which owns it from then on.
    auto item = new QListWidgetItem(&list);
    item->setData(codeRole, code);
    item->setData(nameRole, name);
    item->setToolTip(name);
}

/// Those that are drawn at any scale.
template <typename Type>
void addStyles(QListWidget& list, SymbolTable<Type> CSymbolLib::*table)
{
    const CRenderManager& styles = CRenderManager::GetRenderManager();
    // Nothing merges the two libraries: a code that both have gets two rows.
    for (const CSymbolLib* library : {&styles.GetSystemLib(), &styles.GetSymbolLib()}) {
        for (const auto& [key, style] : library->*table) {
            if (key.scale == 0)
                addStyle(list, int(key.id), style->name);
        }
    }
}

} // namespace

// The picker

CStylePicker::CStylePicker(StyleKind kind, int code, QWidget* parent)
    : QComboBox(parent), kind(kind), code(code)
{
    setMinimumWidth(150);
}

// Emits no signal, so whoever sets a code isn't told of it as a change; choose emits codeChanged
// itself.
void CStylePicker::SetCode(int newCode)
{
    code = newCode;
    update();
}

void CStylePicker::paintEvent(QPaintEvent*)
{
    QStylePainter painter(this);
    QStyleOptionComboBox option;
    initStyleOption(&option);
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    // A disabled picker shows only its frame and arrow, without code or sample.
    if (!isEnabled())
        return;
    const QRect field =
        style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this);
    painter.setPen(palette().color(QPalette::Text));
    if (code == none) {
        painter.drawText(field, Qt::AlignCenter, MapText(NoneText));
        return;
    }
    const QString text = codeText(code);
    painter.drawText(field, Qt::AlignVCenter, text);
    const int left = fontMetrics().horizontalAdvance(text) + 8;
    drawSample(painter, field.adjusted(left, 0, 0, 0), kind, code, *this);
}

void CStylePicker::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        showPopup();
}

void CStylePicker::showPopup()
{
    // Made anew each time with the code of the moment; it deletes itself on closing.
    auto popup = new CStylePopup(kind, code, this);
    connect(popup, &CStylePopup::codeChosen, this, &CStylePicker::choose);
    connect(popup, &CStylePopup::dismissed, this, [this] {
        emit closed();
        emit dismissed();
    });
    const QRect room = screen()->availableGeometry();
    const QPoint below = mapToGlobal(rect().bottomLeft());
    // Keeps the list on the screen. With a room from 0 to 1919 and a list 400 wide, a picker at
    // 1700 opens it at 1519. Where the room is too small, the left and top edges win.
    popup->move(std::max(room.left(), std::min(below.x(), room.right() - popup->width())),
                std::max(room.top(), std::min(below.y(), room.bottom() - popup->height())));
    popup->show();
    emit opened(code);
}

void CStylePicker::choose(int chosen)
{
    // Receivers of codeChosen still get the old code from GetCode, those of codeChanged the new
    // one. With 5 shown, choosing 5 emits closed and codeChosen only; choosing 7 emits codeChanged
    // as well.
    emit closed();
    emit codeChosen(chosen);
    if (chosen == code)
        return;
    SetCode(chosen);
    emit codeChanged(chosen);
}

// The list

CStylePopup::CStylePopup(StyleKind kind, int code, QWidget* parent)
    : QFrame(parent, Qt::Popup), list(new QListWidget(this))
{
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_NoMouseReplay); // a click on the picker closes the list and doesn't open it again
    auto column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(list);

    list->setFlow(QListView::TopToBottom);
    list->setWrapping(kind != StyleKind::Label); // those are wide
    list->setUniformItemSizes(true);
    addStyle(*list, CStylePicker::none, {});
    switch (kind) {
    case StyleKind::Line:
        addStyles(*list, &CSymbolLib::lineTypes);
        break;
    case StyleKind::Fill:
        addStyles(*list, &CSymbolLib::fillTypes);
        break;
    case StyleKind::Point:
        addStyles(*list, &CSymbolLib::pointTypes);
        break;
    case StyleKind::Label:
        addStyles(*list, &CSymbolLib::labelStyles);
        break;
    }
    // Must follow the filling, as the delegate measures the names in its constructor, and precede
    // the width below, which comes from its sizeHint.
    list->setItemDelegate(new StyleDelegate(kind, list));
    const int width = list->sizeHintForColumn(0);
    // Labels get one column and 24 pixels more, the others two columns: rows of 190 and a frame of
    // 1 make 382.
    resize((kind == StyleKind::Label ? width + 24 : 2 * width) + 2 * list->frameWidth(), 240);
    // Doesn't stop at the first match, so of two rows with the same code the later one becomes
    // current.
    for (int row = 0; row < list->count(); ++row) {
        if (list->item(row)->data(codeRole).toInt() == code)
            list->setCurrentRow(row);
    }
    setFocusProxy(list);
    list->setFocus();

    const auto chooseItem = [this](const QListWidgetItem* item) { choose(item->data(codeRole).toInt()); };
    connect(list, &QListWidget::itemClicked, this, chooseItem);
    connect(list, &QListWidget::itemActivated, this, chooseItem); // by a key
}

void CStylePopup::choose(int code)
{
    // One click may raise both itemClicked and itemActivated; only the first counts. The flag is
    // set before close, so that closeEvent doesn't take the choice for a dismissal.
    if (std::exchange(isChosen, true))
        return;
    // Deletion on close is deferred to the event loop, so the signal can still be emitted
    // afterwards.
    close();
    emit codeChosen(code);
}

void CStylePopup::closeEvent(QCloseEvent* event)
{
    QFrame::closeEvent(event);
    if (!isChosen)
        emit dismissed();
}
