#pragma once

#include <QColor>
#include <QObject>

class QWidget;

/// The look of the whole program: dark neutral grounds, one accent, red for alarms alone. Style sheet,
/// palette, skin images and painting code all take their colours from here. Pixel figures hold at 100 %.
namespace Theme {
Q_NAMESPACE

enum Colour : QRgb
{
    // Grounds, from the deepest up
    video = 0x000000, ///< pictures and the gaps between them
    well = 0x2B2B2B,  ///< lists, trees, fields
    oddRow = 0x303030,
    bar = 0x353535,    ///< tool bars, tab rows, table headers
    ground = 0x404040, ///< windows, dialogs, menus
    pane = 0x525252,   ///< side panes, page titles, the selected tab

    // Words
    text = 0xE8E8E8,
    strongText = 0xFFFFFF, ///< on coloured fills
    secondText = 0xC6C6C6, ///< headers, units, notes
    offLine = 0x9C9C9C,    ///< rows of what is off line; on the well only
    disabled = 0x8C8C8C,
    accentText = 0x6CCBF2,  ///< links and status lines
    alarmText = 0xFF9A8F,   ///< alarm rows and errors
    warning = 0xFFB45E,     ///< reconnecting
    loginStatus = 0xFB7804, ///< on the well only

    // Lines
    fieldLine = 0x8A8A8A,
    fieldLineHover = 0xB0B0B0,
    line = 0x5E5E5E, ///< rules of groups
    edge = 0x262626, ///< borders of panes

    // State
    accent = 0x0499D3,     ///< focus, progress, frame of the selected picture; never words
    accentFill = 0x0376A4, ///< main button, checked boxes
    selection = 0x0B5F83,  ///< selected rows, strip of the selected picture
    alarm = 0xFF0000,      ///< blinking picture frame only
    alarmStrip = 0x7A211B, ///< strip of an alarmed picture
    alarmIcon = 0xFF5A4E,  ///< vehicle, bell, recording dot
    onLine = 0x63C98B,     ///< vehicle icon

    // Buttons: fill and outline in each state
    button = 0x626262,
    buttonLine = 0x737373,
    buttonHover = 0x6F6F6F,
    buttonHoverLine = 0x8D8D8D,
    buttonDisabled = 0x484848,
    buttonDisabledLine = 0x585858,
    mainHover = 0x047DAE,
    mainHoverLine = 0x5CC4EE,
    mainPressed = 0x025C80,
    mainFocus = 0xC4EBFA,
    icon = 0xD6D6D6,
    iconSelected = 0x3DB9EA,

    // Menus
    menuDisabled = 0xC0C0C0,
    menuLine = 0xC5C2B8,
    menuHighlight = 0xBDCBE7,
    menuHighlightLine = 0x316AC5,
};
Q_ENUM_NS(Colour)

/// Sets fonts, palette and style sheet of every window. Call it once, before the first one is made.
void apply();

/// Looks that a widget's class does not tell.
enum class Look
{
    MainButton, ///< the window's one main action
    PageTitle,  ///< label on top of a page
    Note,       ///< label with less important words
    Status,     ///< label that tells how the last request went
    Error,      ///< label that tells what failed; field that holds a wrong value
    Normal,
};
Q_ENUM_NS(Look)
void setLook(QWidget* widget, Look look);

} // namespace Theme
