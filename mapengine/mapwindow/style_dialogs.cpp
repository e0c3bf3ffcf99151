/*
 * Builds the dialogs for line, fill, point and label styles out of small field makers. A dialog
 * copies the record it is given, and each field holds a reference to one member of that copy and
 * writes to it as soon as somebody changes it. The caller reads the copy back after OK; on Cancel
 * it is dropped with the dialog. Fields are filled before their signals are connected, or listen
 * only to signals of a choice by hand, so opening a dialog alters no value through them.
 */
#include "mapengine/mapwindow/style_dialogs.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QFontComboBox>
#include <QFormLayout>
#include <QIntValidator>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QPushButton>
#include <QSlider>
#include <QSpinBox>

#include "mapengine/mapwindow/map_text.h"
#include "mapengine/mapwindow/style_picker.h"
#include "mapengine/mapwindow/style_sample.h"

using namespace Qt::StringLiterals;

namespace {

// Numbers for MapText, counting up from the last one given: FillTitle is 121, FillCodeText 128,
// FirstPositionText 149. A new entry in the middle would shift all up to the next fixed number.
enum : quint32
{
    LineTitle = 120,
    FillTitle,
    PointTitle,
    LabelTitle,
    OkText,
    CancelText,
    CodeText = 127,
    FillCodeText,
    WidthText,
    OutlineText,
    FrontColorText,
    BackColorText,
    OpacityText,
    SizeText,
    AngleText,
    FontText,
    BoldText,
    SlantText,
    SpacingText,
    PositionText,
    OffsetText,
    LineWordsText,
    AlongLineText,
    ScatterText,
    NorthText,
    VerticalText,
    RepeatText,
    AdjustText,
    FirstPositionText,
    LastPositionText = 157
};

// The alpha byte of a colour; ~opaque masks red, green and blue.
constexpr uint32_t opaque = 0xff000000;

// Fields. Each writes into its part of the record, when somebody changes it.

CStylePicker* stylePicker(StyleKind kind, int& code)
{
    auto picker = new CStylePicker(kind, code);
    // The reference outlives this call, so the record must live as long as the field. This holds
    // for all fields here.
    QObject::connect(picker, &CStylePicker::codeChanged, [&code](int chosen) { code = chosen; });
    return picker;
}

QCheckBox* checkBox(quint32 text, bool& flag)
{
    auto box = new QCheckBox(MapText(text));
    box->setChecked(flag);
    QObject::connect(box, &QCheckBox::toggled, [&flag](bool checked) { flag = checked; });
    return box;
}

/// Takes whatever the record can hold.
template <typename Number>
QSpinBox* numberBox(Number& number)
{
    auto box = new QSpinBox;
    // With the range of the record's own type, the cast below can't lose anything.
    box->setRange(std::numeric_limits<Number>::min(), std::numeric_limits<Number>::max());
    box->setValue(number);
    // A typed 120 arrives once when finished, not as 1, 12 and 120.
    box->setKeyboardTracking(false);
    QObject::connect(box, &QSpinBox::valueChanged, [&number](int value) { number = Number(value); });
    return box;
}

QDoubleSpinBox* numberBox(float& number)
{
    constexpr double most = 99999;
    auto box = new QDoubleSpinBox;
    box->setRange(-most, most);
    // The box rounds to its decimals, but as it isn't connected yet the record keeps its exact
    // value until somebody changes it: 1.234 shows as 1.23 and stays 1.234.
    box->setValue(number);
    box->setKeyboardTracking(false);
    QObject::connect(box, &QDoubleSpinBox::valueChanged, [&number](double value) { number = float(value); });
    return box;
}

/// For red, green and blue.
QPushButton* colorButton(uint32_t& color)
{
    auto button = new QPushButton;
    button->setIconSize({48, 14});
    const auto show = [button, &color] {
        QPixmap swatch(button->iconSize());
        // QColor drops the alpha here, so the swatch is solid however transparent the colour is.
        swatch.fill(QColor(color));
        button->setIcon(swatch);
    };
    show();
    QObject::connect(button, &QPushButton::clicked, [=, &color] {
        const QColor chosen = QColorDialog::getColor(QColor(color), button);
        // The colour is invalid when the dialog was cancelled.
        if (!chosen.isValid())
            return;
        // Keeps the alpha that was there: 0x80112233 with a chosen 0xff445566 becomes 0x80445566.
        color = (color & opaque) | (chosen.rgb() & ~opaque);
        show();
    });
    return button;
}

/// For all of a colour.
QWidget* colorRow(uint32_t& color)
{
    auto slider = new QSlider(Qt::Horizontal);
    slider->setRange(0, 255);
    slider->setValue(qAlpha(color));
    slider->setMinimumWidth(110);
    slider->setAccessibleName(MapText(OpacityText));
    // The counterpart of colorButton: it replaces the alpha and keeps the rest, so the two can
    // share one colour. The cast comes before the shift because 128 and more would not fit a
    // signed int.
    QObject::connect(slider, &QSlider::valueChanged,
                     [&color](int alpha) { color = uint32_t(alpha) << 24 | (color & ~opaque); });
    auto row = new QWidget;
    auto line = new QHBoxLayout(row);
    line->setContentsMargins({});
    line->addWidget(colorButton(color));
    line->addWidget(new QLabel(MapText(OpacityText)));
    line->addWidget(slider, 1);
    return row;
}

/// Line widths as pictures, in steps of half a pixel.
class CComoBoxWidth : public QComboBox
{
public:
    CComoBoxWidth(int entries, float& width)
    {
        setIconSize({140, 18});
        // Entry i holds the width (i + 1) / 2, so 10 entries reach from 0.5 to 5.
        for (int i = 1; i <= entries; ++i)
            add(float(i) / 2);
        // The inverse of the loop: 1.5 gives 3 + 0.1 - 1, cut to entry 2. The 0.1 makes up for a
        // float slightly below its step. Index entries means that the width is beyond the list,
        // such as 8 with 10 entries, and it gets an entry of its own at the end. A width of 0
        // shows the first entry.
        const int index = int(qBound(0.0, width * 2 + 0.1 - 1, double(entries)));
        if (index == entries)
            add(width);
        setCurrentIndex(index);
        // Only a choice by hand is written, so a width between two steps survives if the box isn't
        // touched.
        connect(this, &QComboBox::activated, [this, &width](int i) { width = itemData(i).toFloat(); });
    }

private:
    void add(float width)
    {
        // The picture has the screen's pixels but is painted in the window's, so thin lines stay
        // sharp on dense screens.
        const double ratio = devicePixelRatioF();
        QPixmap picture(iconSize() * ratio);
        picture.setDevicePixelRatio(ratio);
        picture.fill(paleGround);
        QPainter painter(&picture);
        const double middle = iconSize().height() / 2.0;
        // Centred: in an icon 18 high, a width of 4 reaches from 7 to 11.
        painter.fillRect(QRectF(5, middle - width / 2, iconSize().width() - 10, width), Qt::black);
        painter.end();
        QIcon icon(picture);
        icon.addPixmap(picture, QIcon::Selected); // else it is tinted
        // The item carries its width as data, which the choice reads back.
        addItem(icon, {}, width);
        setItemData(count() - 1, QSize(iconSize().width(), 30), Qt::SizeHintRole);
    }
};

QComboBox* pointSizeBox(SYMBOL_STYLE& style)
{
    auto box = new QComboBox;
    for (int size = 0; size <= 32; ++size)
        box->addItem(QString::number(size), size);
    // A size outside the list, such as 40, is appended, so that the box can show it.
    if (box->findData(style.PointWidth) < 0)
        box->addItem(QString::number(style.PointWidth), style.PointWidth);
    box->setCurrentIndex(box->findData(style.PointWidth));
    QObject::connect(box, &QComboBox::activated, [=, &style](int index) {
        // A choice makes the point square. Until then a differing height is kept.
        style.PointWidth = style.PointHeight = box->itemData(index).toInt();
    });
    return box;
}

/// Refuses what is too large while it is being typed. What is left half-typed gives way to the size before.
class FontSizeValidator : public QIntValidator
{
public:
    FontSizeValidator(const uint8_t& size, QObject* parent) : QIntValidator(1, 255, parent), size(size) {}

    State validate(QString& text, int& position) const override
    {
        // QIntValidator alone would take 300 for unfinished, as it has no more digits than 255.
        // Empty text counts as 0 here and is left to the base class, which lets typing go on.
        return text.toInt() > top() ? Invalid : QIntValidator::validate(text, position);
    }
    void fixup(QString& text) const override { text = QString::number(size); }

private:
    // A reference, so that fixup brings back the size taken last, not the one the dialog opened
    // with.
    const uint8_t& size;
};

QComboBox* fontSizeBox(uint8_t& size)
{
    auto box = new QComboBox;
    box->setEditable(true);
    box->setCompleter(nullptr); // it would make 10 of 1
    box->setInsertPolicy(QComboBox::NoInsert);
    for (const int usual : {8, 10, 12, 14, 18, 24, 36, 48, 72})
        box->addItem(QString::number(usual));
    // As text, because the size need not be among the usual ones.
    box->setEditText(QString::number(size));
    box->setValidator(new FontSizeValidator(size, box));
    // Fits a byte, since the validator lets nothing above 255 through. It serves both ways to set
    // a size: picking one from the list and finishing to type.
    const auto take = [=, &size] { size = uint8_t(box->currentText().toInt()); };
    QObject::connect(box, &QComboBox::activated, take);
    QObject::connect(box->lineEdit(), &QLineEdit::editingFinished, take);
    return box;
}

QFontComboBox* fontBox(QString& name)
{
    auto box = new QFontComboBox;
    box->setEditable(false);
    // A font that isn't installed gives -1, no choice, and the record keeps its name until another
    // one is picked.
    box->setCurrentIndex(box->findText(name));
    box->setPlaceholderText(name); // of a font that isn't installed
    box->setMinimumContentsLength(14);
    // Else the box would grow as wide as the longest font name.
    box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    QObject::connect(box, &QComboBox::textActivated, [&name](const QString& chosen) { name = chosen; });
    return box;
}

QComboBox* positionBox(uint8_t& position)
{
    auto box = new QComboBox;
    // The index is the value stored in the record, so the nine texts 149 to 157 must stand in the
    // order of the positions 0 to 8.
    for (quint32 text = FirstPositionText; text <= LastPositionText; ++text)
        box->addItem(MapText(text));
    // A position beyond the list shows as no choice and stays in the record until one is made.
    box->setCurrentIndex(position < box->count() ? position : -1);
    QObject::connect(box, &QComboBox::activated, [&position](int index) { position = uint8_t(index); });
    return box;
}

QCheckBox* boldBox(int16_t& weight)
{
    constexpr int16_t normal = 400, bold = 700;
    auto box = new QCheckBox(MapText(BoldText));
    // Another weight, such as 600, shows as not bold and is kept until the box is toggled.
    box->setChecked(weight == bold);
    QObject::connect(box, &QCheckBox::toggled, [&weight](bool checked) { weight = checked ? bold : normal; });
    return box;
}

void addForm(QBoxLayout& fields, std::initializer_list<std::pair<quint32, QWidget*>> rows)
{
    auto form = new QFormLayout;
    for (const auto& [text, field] : rows)
        form->addRow(MapText(text), field);
    // The fields were made without a parent; through the layout they become children of the
    // dialog, which deletes them.
    fields.addLayout(form);
}

} // namespace

// Makes the frame that all style dialogs share. The fields layout is put above the buttons while
// still empty, and the constructors of the derived dialogs fill it afterwards.
StyleDialog::StyleDialog(quint32 title, const SYMBOL_STYLE& style, QWidget* parent)
    : QDialog(parent), style(style), fields(new QVBoxLayout)
{
    setWindowTitle(MapText(title));
    auto ok = new QPushButton(MapText(OkText));
    ok->setProperty("look", u"MainButton"_s);
    ok->setDefault(true);
    connect(ok, &QPushButton::clicked, this, &QDialog::accept);
    auto cancel = new QPushButton(MapText(CancelText));
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);

    auto buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(cancel);
    buttons->addWidget(ok);
    auto column = new QVBoxLayout(this);
    column->setSpacing(16);
    // The dialog always has the size its contents need, also for the rows that come later, and
    // can't be resized by hand.
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addLayout(fields);
    column->addLayout(buttons);
}

// The parameter is called shown so that style means the dialog's own copy, to which the fields are
// bound. Widths go up to 5 pixels for the line and 15 for its outline, and OutlineText labels both
// the width and the colour of the outline.
CDlgLineType::CDlgLineType(const SYMBOL_STYLE& shown, QWidget* parent) : StyleDialog(LineTitle, shown, parent)
{
    addForm(*fields, {{CodeText, stylePicker(StyleKind::Line, style.LineStyle)},
                      {WidthText, new CComoBoxWidth(10, style.LineWidth)},
                      {OutlineText, new CComoBoxWidth(30, style.BoundWidth)},
                      {FrontColorText, colorRow(style.FrontColor)},
                      {BackColorText, colorRow(style.BackColor)},
                      {OutlineText, colorRow(style.BoundColor)}});
}

CDlgFillType::CDlgFillType(const SYMBOL_STYLE& shown, QWidget* parent) : StyleDialog(FillTitle, shown, parent)
{
    addForm(*fields, {{FillCodeText, stylePicker(StyleKind::Fill, style.FillStyle)},
                      {FrontColorText, colorRow(style.FrontColor)},
                      {BackColorText, colorRow(style.BackColor)}});
}

CDlgPointStyle::CDlgPointStyle(const SYMBOL_STYLE& shown, QWidget* parent)
    : StyleDialog(PointTitle, shown, parent)
{
    addForm(*fields, {{CodeText, stylePicker(StyleKind::Point, style.PointStyle)},
                      {SizeText, pointSizeBox(style)},
                      {AngleText, numberBox(style.PointDir)}});
}

CDlgLabelStyle::CDlgLabelStyle(const SYMBOL_STYLE& shown, const LABEL_INFO& shownLabel, QWidget* parent)
    : StyleDialog(LabelTitle, shown, parent), label(shownLabel)
{
    // The label's colours have no opacity slider, and colorButton keeps the alpha it finds, so it
    // is made full here: 0x00112233 becomes 0xff112233. After OK the caller gets opaque colours
    // even if nobody touched them.
    label.FontFrontColor |= opaque;
    label.FontBackColor |= opaque;

    auto columns = new QHBoxLayout;
    columns->setSpacing(24);
    fields->addLayout(columns);
    // Two forms side by side: what the text looks like on the left, where and how it is placed on
    // the right.
    addForm(*columns, {{CodeText, stylePicker(StyleKind::Label, style.LabelStyle)},
                       {FontText, fontBox(label.FontName)},
                       {SizeText, fontSizeBox(label.FontSize)},
                       {FrontColorText, colorButton(label.FontFrontColor)},
                       {BackColorText, colorButton(label.FontBackColor)}});
    addForm(*columns, {{PositionText, positionBox(label.LabelPos)},
                       {OffsetText, numberBox(label.FontOffset)},
                       {SlantText, numberBox(label.FontAngle)},
                       {SpacingText, numberBox(label.FontInterval)},
                       {LineWordsText, numberBox(label.LabelLineWords)}});

    auto flags = new QGridLayout;
    fields->addLayout(flags);
    // The last two numbers are row and column.
    flags->addWidget(boldBox(label.FontWeight), 0, 0);
    flags->addWidget(checkBox(VerticalText, label.LabelVertical), 1, 0);
    flags->addWidget(checkBox(AlongLineText, label.FontAline), 0, 1);
    flags->addWidget(checkBox(ScatterText, label.LabelScatter), 1, 1);
    flags->addWidget(checkBox(NorthText, label.FontNorth), 0, 2);
    flags->addWidget(checkBox(RepeatText, label.LabelDup), 1, 2);
    flags->addWidget(checkBox(AdjustText, label.LabelAutoAdjust), 0, 3);
}
