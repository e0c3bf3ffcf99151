#include "program/controls/theme.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QEvent>
#include <QGroupBox>
#include <QLabel>
#include <QMetaEnum>
#include <QMouseEvent>
#include <QPalette>
#include <QPointer>
#include <QProxyStyle>
#include <QRegularExpression>
#include <QScrollArea>
#include <QSlider>
#include <QStyle>
#include <QStyleOption>
#include <QWidget>

#include "support/base/files.h"

using namespace Qt::StringLiterals;

namespace {

// $name is a colour of the theme, $skin/ the folder of the pictures. A minimum size would let layouts squeeze
// buttons below their texts: so they have none, only a width that they like. Another one belongs into a
// button's own sheet.
const QString styleSheet = uR"(
QToolTip { color: $text; background: #1F1F1F; border: 1px solid $fieldLine; padding: 2px 4px; }

QPushButton {
    min-width: 60px; min-height: 23px; padding: 0 12px; qproperty-minimumSize: 0 0;
    color: $strongText; background: $button; border: 1px solid $buttonLine; border-radius: 3px;
}
QPushButton:hover { background: $buttonHover; border-color: $buttonHoverLine; }
QPushButton:pressed, QPushButton:checked { background: $well; border-color: $edge; }
QPushButton:focus { border: 2px solid $accent; padding: 0 11px; min-height: 21px; }
QPushButton[look="MainButton"] { background: $accentFill; border-color: $accent; }
QPushButton[look="MainButton"]:hover { background: $mainHover; border-color: $mainHoverLine; }
QPushButton[look="MainButton"]:pressed { background: $mainPressed; border-color: $mainPressed; }
QPushButton[look="MainButton"]:focus { border-color: $mainFocus; }
QPushButton:disabled, QPushButton[look="MainButton"]:disabled {
    color: $disabled; background: $buttonDisabled; border-color: $buttonDisabledLine;
}

QToolButton { padding: 3px; background: transparent; border: 1px solid transparent; border-radius: 3px; }
QToolButton:hover { background: rgba(255, 255, 255, 33); }
QToolButton:pressed, QToolButton:checked { background: $well; border-color: $edge; }

QLineEdit, QAbstractSpinBox, QComboBox, QPlainTextEdit, QTextEdit {
    color: $text; background: $well; border: 1px solid $fieldLine; border-radius: 3px;
    selection-color: $strongText; selection-background-color: $selection;
}
QLineEdit, QAbstractSpinBox, QComboBox { min-height: 23px; padding: 0 7px; }
QLineEdit:hover, QAbstractSpinBox:hover, QComboBox:hover, QPlainTextEdit:hover, QTextEdit:hover {
    border-color: $fieldLineHover;
}
QLineEdit:focus, QAbstractSpinBox:focus, QComboBox:focus { border: 2px solid $accent; padding: 0 6px; min-height: 21px; }
QComboBox:!editable { padding-left: 9px; }
QComboBox:!editable:focus { padding-left: 8px; }
QPlainTextEdit:focus, QTextEdit:focus { border-color: $accent; }
QLineEdit[look="Error"], QComboBox[look="Error"], QAbstractSpinBox[look="Error"] {
    border: 2px solid $alarmIcon; padding: 0 6px; min-height: 21px;
}
QLineEdit:disabled, QAbstractSpinBox:disabled, QComboBox:disabled, QPlainTextEdit:disabled, QTextEdit:disabled {
    color: $disabled; background: $buttonDisabled; border-color: $buttonDisabledLine;
}
QLineEdit[readOnly="true"] {
    background: transparent; border: none; border-bottom: 1px solid $line; border-radius: 0;
}
QComboBox QLineEdit, QAbstractSpinBox QLineEdit {
    background: transparent; border: none; padding: 0; min-height: 0;
}

QComboBox::drop-down, QDateTimeEdit::drop-down { width: 20px; border: none; }
QComboBox::down-arrow, QDateTimeEdit::down-arrow { image: url($skin/down.png); width: 16px; height: 16px; }
QComboBox::down-arrow:disabled { image: url($skin/down_disabled.png); }
QComboBox QAbstractItemView { background: $well; border: 1px solid $fieldLine; outline: none; }
QAbstractSpinBox { padding-right: 18px; }
QAbstractSpinBox:focus { padding-right: 17px; }
QAbstractSpinBox::up-button, QAbstractSpinBox::down-button {
    subcontrol-origin: padding; width: 18px; border-left: 1px solid $line;
}
QAbstractSpinBox::up-button { subcontrol-position: top right; height: 12px; }
QAbstractSpinBox::up-button:focus { height: 11px; }
QAbstractSpinBox::down-button { subcontrol-position: bottom right; }
QAbstractSpinBox::up-button:hover, QAbstractSpinBox::down-button:hover { background: $pane; }
QAbstractSpinBox::up-arrow, QAbstractSpinBox::down-arrow { width: 14px; height: 14px; }
QAbstractSpinBox::up-arrow { image: url($skin/up.png); }
QAbstractSpinBox::down-arrow { image: url($skin/down.png); }
QAbstractSpinBox::up-arrow:disabled, QAbstractSpinBox::up-arrow:off { image: url($skin/up_disabled.png); }
QAbstractSpinBox::down-arrow:disabled, QAbstractSpinBox::down-arrow:off { image: url($skin/down_disabled.png); }

QCheckBox, QRadioButton { spacing: 8px; background: transparent; }
QCheckBox:disabled, QRadioButton:disabled { color: $disabled; }
QCheckBox::indicator, QRadioButton::indicator, QAbstractItemView::indicator {
    width: 12px; height: 12px; background: $well; border: 1px solid $fieldLine; border-radius: 3px;
}
QRadioButton::indicator { border-radius: 7px; }
QCheckBox::indicator:hover, QRadioButton::indicator:hover, QAbstractItemView::indicator:hover {
    border-color: $fieldLineHover;
}
QCheckBox::indicator:checked, QCheckBox::indicator:indeterminate, QRadioButton::indicator:checked,
QAbstractItemView::indicator:checked, QAbstractItemView::indicator:indeterminate {
    background: $accentFill; border-color: $accent;
}
QCheckBox:focus, QRadioButton:focus { outline: none; }
QCheckBox::indicator:focus, QRadioButton::indicator:focus { border: 2px solid $accent; width: 10px; height: 10px; }
QCheckBox::indicator:checked, QAbstractItemView::indicator:checked { image: url($skin/check.png); }
QCheckBox::indicator:indeterminate, QAbstractItemView::indicator:indeterminate { image: url($skin/partly.png); }
QRadioButton::indicator:checked { image: url($skin/radio.png); }
QCheckBox::indicator:disabled, QRadioButton::indicator:disabled, QAbstractItemView::indicator:disabled {
    background: $buttonDisabled; border-color: $buttonDisabledLine;
}
QCheckBox::indicator:checked:disabled { image: url($skin/check_disabled.png); }
QCheckBox::indicator:indeterminate:disabled { image: url($skin/partly_disabled.png); }
QRadioButton::indicator:checked:disabled { image: url($skin/radio_disabled.png); }

QSlider { min-height: 18px; background: transparent; }
QSlider::groove:horizontal { height: 4px; border-radius: 2px; background: $well; }
QSlider::sub-page:horizontal { border-radius: 2px; background: $accent; }
QSlider::handle:horizontal { width: 10px; margin: -5px 0; border-radius: 3px; background: $icon; }
QSlider::groove:vertical { width: 4px; border-radius: 2px; background: $well; }
QSlider::add-page:vertical { border-radius: 2px; background: $accent; }
QSlider::handle:vertical { height: 10px; margin: 0 -5px; border-radius: 3px; background: $icon; }
QSlider::handle:horizontal:hover, QSlider::handle:horizontal:focus { background: $strongText; }
QSlider::sub-page:horizontal:disabled, QSlider::handle:horizontal:disabled { background: $button; }

QProgressBar { min-height: 6px; max-height: 6px; border: none; border-radius: 3px; background: $well; }
QProgressBar::chunk { border-radius: 3px; background: $accent; }

QGroupBox { border: none; border-top: 1px solid $line; margin-top: 9px; padding-top: 16px; }
QGroupBox::title { subcontrol-origin: margin; left: 0; padding-right: 10px; color: $text; background: palette(window); }

QTabWidget::pane { border: none; background: $pane; }
QTabBar { background: $bar; qproperty-drawBase: false; }
QTabBar::tab { min-height: 24px; padding: 0 16px; color: $secondText; background: $bar; }
QTabBar::tab:hover { background: $ground; }
QTabBar::tab:selected { color: $strongText; background: $pane; font-weight: bold; }
QTabBar::tab:disabled { color: $disabled; }

QAbstractItemView {
    color: $text; background: $well; alternate-background-color: $oddRow; border: 1px solid $edge; outline: none;
    selection-color: $strongText; selection-background-color: $selection;
}
QAbstractItemView:focus { border-color: $accent; }
QComboBox QAbstractItemView:focus { border-color: $fieldLine; }
QTreeView, QListView, QTableView, QHeaderView, QTabBar { font-size: 12px; }
QTreeView::item, QListView::item { height: 18px; border: none; }
QTreeView[rootIsDecorated="false"]::item { height: 24px; }
CBottomChildPreview QTreeView[rootIsDecorated="false"]::item { height: 18px; }
SettingsWindow > QTreeView::item { height: 22px; }
QTreeView::item:selected, QListView::item:selected, QTableView::item:selected, QTreeView::branch:selected {
    color: $strongText; background: $selection;
}
QTreeView::indicator { width: 10px; height: 10px; border-color: $line; border-radius: 2px; }
QTreeView::branch:has-children:open { image: url($skin/open.png); }
QTreeView::branch:has-children:closed { image: url($skin/closed.png); }
QTableView { qproperty-showGrid: false; }
QCalendarWidget { min-height: 190px; }
QCalendarWidget QTableView:disabled { color: $disabled; }
QHeaderView {
    background: $bar; border: none;
    qproperty-defaultAlignment: "AlignLeft | AlignVCenter"; qproperty-highlightSections: false;
}
QHeaderView::section {
    min-height: 24px; padding: 0 3px 0 4px; color: $secondText; background: $bar;
    border: none; border-right: 1px solid #4A4A4A; border-bottom: 1px solid $edge;
}
QHeaderView::section:hover { background: $ground; }
QHeaderView::up-arrow, QHeaderView::down-arrow {
    subcontrol-position: center right; width: 16px; height: 16px;
}
QHeaderView::up-arrow { image: url($skin/up.png); }
QHeaderView::down-arrow { image: url($skin/down.png); }
QTableCornerButton::section { background: $bar; border: none; }

QScrollBar { background: transparent; border: none; }
QScrollBar:vertical { width: 10px; }
QScrollBar:horizontal { height: 10px; }
QScrollBar::handle { margin: 2px; border-radius: 3px; background: #6A6A6A; }
QScrollBar::handle:vertical { min-height: 24px; }
QScrollBar::handle:horizontal { min-width: 24px; }
QScrollBar::handle:hover { background: $fieldLine; }
QScrollBar::add-line, QScrollBar::sub-line { width: 0; height: 0; }
QScrollBar::add-page, QScrollBar::sub-page { background: transparent; }

QSplitter::handle { background: $bar; border: 1px solid $edge; }

QMenu { background: $ground; border: 1px solid #6A6A6A; padding: 4px 2px; }
QMenu::item {
    min-height: 23px; margin-left: 24px; padding: 0 16px 0 14px; color: $strongText; border: 1px solid transparent;
}
QMenu::item:selected { color: #000000; background: $menuHighlight; border-color: $menuHighlightLine; }
QMenu::item:disabled { color: $menuDisabled; background: transparent; border-color: transparent; }
QMenu::separator { height: 1px; margin: 1px 2px 2px 26px; background: $menuLine; }
QMenu::indicator { width: 14px; height: 14px; left: -20px; margin-right: -14px; }
QMenu::indicator:checked { image: url($skin/menu_check.png); }

QLabel[look="PageTitle"] {
    min-height: 38px; font-size: 17px; color: $strongText; background: $pane; border-bottom: 2px solid $accent;
    qproperty-alignment: AlignCenter;
}
QLabel[look="Note"] { font-size: 12px; color: $secondText; }
QLabel[look="Status"] { color: $accentText; }
QLabel[look="Error"] { font-size: 12px; color: $alarmText; }
QLabel:disabled { color: $disabled; }
)"_s;

QString themePath()
{
    return Folders::data() + "/Skin/theme/"_L1;
}

/// The click that opens a list, if it takes long, would close it again where it ends. And a list may open
/// over its box: then it would choose what happens to be there.
class OpeningClick : public QObject
{
public:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        const bool isPress =
            event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
        if (isPress) {
            opened = qobject_cast<QComboBox*>(watched);
            if (opened) {
                opened->view()->viewport()->installEventFilter(this);
                opened->view()->window()->installEventFilter(this); // has what lies beside the list
            }
        } else if (event->type() == QEvent::MouseButtonRelease && opened && watched != opened) {
            const QPointF place = static_cast<QMouseEvent*>(event)->globalPosition();
            return opened->rect().contains(opened->mapFromGlobal(place.toPoint()));
        }
        return false;
    }

private:
    QPointer<QComboBox> opened; ///< until a button is pressed in its list
};

/// What a style sheet cannot say.
class Behaviour : public QProxyStyle
{
public:
    Behaviour() : QProxyStyle(u"Fusion"_s) {}

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* returned) const override
    {
        switch (hint) {
        case SH_Slider_AbsoluteSetButtons:
            return Qt::LeftButton; // a click takes the thumb along
        case SH_DialogButtonLayout:
            return QDialogButtonBox::GnomeLayout; // the main button at the right
        case SH_FormLayoutLabelAlignment:
            return Qt::AlignRight | Qt::AlignVCenter;
        default:
            return QProxyStyle::styleHint(hint, option, widget, returned);
        }
    }

    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override
    {
        const auto heading = qstyleoption_cast<const QStyleOptionHeader*>(option);
        if (element != CE_HeaderLabel || !heading || heading->sortIndicator != QStyleOptionHeader::None ||
            heading->orientation != Qt::Horizontal)
            return QProxyStyle::drawControl(element, option, painter, widget);
        // A style sheet keeps every heading off the place of the sort arrow. Those of numbers need it: they
        // end where the numbers do.
        constexpr int arrowWidth = 16;
        QStyleOptionHeader whole = *heading;
        whole.rect.setWidth(heading->rect.width() + arrowWidth);
        QProxyStyle::drawControl(element, &whole, painter, widget);
    }

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override
    {
        switch (metric) {
        case PM_FocusFrameHMargin:
            return 3; // and one more: cells have 4 at either side
        case PM_LayoutLeftMargin:
        case PM_LayoutTopMargin:
        case PM_LayoutRightMargin:
        case PM_LayoutBottomMargin:
            return qobject_cast<const QGroupBox*>(widget) ? 0 : 10;
        case PM_LayoutHorizontalSpacing:
        case PM_LayoutVerticalSpacing:
            return 8;
        case PM_SmallIconSize:
            return 18;
        case PM_SplitterWidth:
            return 6;
        default:
            return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }

    void polish(QWidget* widget) override
    {
        QProxyStyle::polish(widget);
        // The wheel scrolls a page, and leaves alone the fields that it passes.
        if (qobject_cast<QComboBox*>(widget) || qobject_cast<QAbstractSpinBox*>(widget) ||
            qobject_cast<QSlider*>(widget)) {
            if (widget->focusPolicy() == Qt::WheelFocus)
                widget->setFocusPolicy(Qt::StrongFocus);
            widget->installEventFilter(this);
        }
        if (qobject_cast<QComboBox*>(widget))
            widget->installEventFilter(&openingClick);
        // Names of vehicles and cameras may look like HTML. So labels, and tool tips, which are labels too,
        // have it only where a window asks for it.
        if (auto label = qobject_cast<QLabel*>(widget); label && label->textFormat() == Qt::AutoText)
            label->setTextFormat(Qt::PlainText);
    }
    using QProxyStyle::polish;

    bool eventFilter(QObject* field, QEvent* event) override
    {
        if (event->type() != QEvent::Wheel || static_cast<QWidget*>(field)->hasFocus())
            return false;
        for (const QWidget* around = static_cast<QWidget*>(field); around; around = around->parentWidget()) {
            if (qobject_cast<const QScrollArea*>(around)) {
                event->ignore();
                return true;
            }
        }
        return false;
    }

    QIcon standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const override
    {
        // Those of file dialogs and calendars
        static const QHash<StandardPixmap, QString> names = {
            {SP_DirIcon, u"folder"_s},
            {SP_DirOpenIcon, u"folder"_s},
            {SP_DirClosedIcon, u"folder"_s},
            {SP_DirHomeIcon, u"folder"_s},
            {SP_FileIcon, u"file"_s},
            {SP_DriveHDIcon, u"drive"_s},
            {SP_ComputerIcon, u"computer"_s},
            {SP_DesktopIcon, u"computer"_s},
            {SP_ArrowLeft, u"back"_s},
            {SP_ArrowRight, u"forward"_s},
            {SP_ArrowBack, u"back"_s},
            {SP_ArrowForward, u"forward"_s},
            {SP_FileDialogToParent, u"parent"_s},
            {SP_FileDialogNewFolder, u"new_folder"_s},
            {SP_FileDialogListView, u"names"_s},
            {SP_FileDialogDetailedView, u"details"_s},
        };
        const QString name = names.value(icon);
        return name.isEmpty() ? QProxyStyle::standardIcon(icon, option, widget)
                              : QIcon(themePath() + name + ".png"_L1);
    }

private:
    OpeningClick openingClick;
};

QPalette makePalette()
{
    QPalette palette;
    const auto set = [&](QPalette::ColorRole role, Theme::Colour normal, Theme::Colour disabled) {
        palette.setColor(role, normal);
        palette.setColor(QPalette::Disabled, role, disabled);
    };
    set(QPalette::Window, Theme::ground, Theme::ground);
    set(QPalette::WindowText, Theme::text, Theme::disabled);
    set(QPalette::Base, Theme::well, Theme::well);
    set(QPalette::AlternateBase, Theme::oddRow, Theme::oddRow);
    set(QPalette::Text, Theme::text, Theme::disabled);
    set(QPalette::PlaceholderText, Theme::disabled, Theme::disabled);
    set(QPalette::Button, Theme::button, Theme::buttonDisabled);
    set(QPalette::ButtonText, Theme::strongText, Theme::disabled);
    set(QPalette::BrightText, Theme::strongText, Theme::strongText);
    set(QPalette::Highlight, Theme::selection, Theme::selection);
    set(QPalette::HighlightedText, Theme::strongText, Theme::strongText);
    set(QPalette::Link, Theme::accentText, Theme::disabled);
    set(QPalette::LinkVisited, Theme::accentText, Theme::disabled);
    set(QPalette::ToolTipBase, Theme::well, Theme::well);
    set(QPalette::ToolTipText, Theme::text, Theme::text);
    set(QPalette::Light, Theme::pane, Theme::pane);
    set(QPalette::Midlight, Theme::pane, Theme::pane);
    set(QPalette::Mid, Theme::line, Theme::line);
    set(QPalette::Dark, Theme::edge, Theme::edge);
    set(QPalette::Shadow, Theme::edge, Theme::edge);
    return palette;
}

} // namespace

void Theme::apply()
{
    QApplication::setStyle(new Behaviour);
    QApplication::setPalette(makePalette());

    QFont font;
    font.setFamilies({u"Open Sans"_s, u"WenQuanYi Micro Hei"_s, u"DejaVu Sans"_s});
    font.setPixelSize(13);
    QApplication::setFont(font);

    QString sheet = styleSheet;
    sheet.replace("$skin/"_L1, themePath());
    const auto colours = QMetaEnum::fromType<Colour>();
    static const QRegularExpression name(u"\\$(\\w+)"_s);
    for (auto match = name.match(sheet); match.hasMatch(); match = name.match(sheet, match.capturedStart())) {
        bool known = false;
        const int value = colours.keyToValue(match.captured(1).toLatin1(), &known);
        if (!known)
            qWarning("The theme has no colour %s", qPrintable(match.captured(1)));
        sheet.replace(match.capturedStart(), match.capturedLength(), QColor(QRgb(value)).name());
    }
    qApp->setStyleSheet(sheet);
}

void Theme::setLook(QWidget* widget, Look look)
{
    widget->setProperty("look", QString::fromLatin1(QMetaEnum::fromType<Look>().valueToKey(int(look))));
    widget->style()->unpolish(widget);
    widget->style()->polish(widget);
}
