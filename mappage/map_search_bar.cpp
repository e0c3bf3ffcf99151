/*
 * Runs the search for places and shows its outcome in a panel that folds into a tab. A search goes
 * to the page, whose signals bring the answer back: found places fill the list or a note replaces
 * it, a found address renews one row, and clearing empties the field and the list. A chosen row
 * goes back to the page by its index.
 */
#include "mappage/map_search_bar.h"

#include <QAction>
#include <QEvent>
#include <QPainter>

#include "mapengine/mapwindow/map_text.h"
#include "mappage/gis_map_page.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int fullWidth = 300;

// The thicker border of the focused field is taken from its height and padding, so nothing moves:
// 23 + 2 * 1 and 21 + 2 * 2 are both 25, and 4 + 1 equals 3 + 2.
const QString look = uR"(
QLineEdit {
    min-height: 23px; padding: 0 4px; font-size: 13px;
    color: #2D3E50; background: #FFFFFF; border: 1px solid #8D9EAE; border-radius: 3px;
    selection-color: #FFFFFF; selection-background-color: #0B5F83;
}
QLineEdit:hover { border-color: #5B6670; }
QLineEdit:focus { min-height: 21px; padding: 0 3px; border: 2px solid #0499D3; }
QListWidget { background: #F3F4F5; border: none; outline: none; }
)"_s;

} // namespace

CMapSearchBar::CMapSearchBar(CGisMapPage& page) : QWidget(&page), page(page), tab(u"SearchOpen.png"_s, this)
{
    setStyleSheet(look);
    tab.setCursor(Qt::PointingHandCursor);
    QAction* start = edit.addAction(QIcon(LoadMapImage(u"Search.png"_s)), QLineEdit::LeadingPosition);
    connect(start, &QAction::triggered, this, &CMapSearchBar::runSearch);
    connect(&edit, &QLineEdit::returnPressed, this, &CMapSearchBar::runSearch);
    connect(&tab, &QAbstractButton::clicked, this, [this] { SetExpanded(!expanded); });
    connect(&list, &PlaceList::chosen, this, &CMapSearchBar::showPlace);
    // No answer and an answer without places get different notes; 0 lists the places. The lambda
    // needs this->page, since plain page is the constructor's parameter, which it does not
    // capture.
    connect(&page, &CGisMapPage::placesFound, this, [this](bool answered) {
        constexpr quint32 failed = 97, nothingFound = 98;
        showPlaces(!answered ? failed : this->page.GetMap().places.empty() ? nothingFound : 0);
    });
    connect(&page, &CGisMapPage::addressFound, this,
            [this](int index) { list.SetPlace(index, this->page.GetMap().places[size_t(index)]); });
    connect(&page, &CGisMapPage::placesCleared, this, [this] {
        edit.clear();
        showPlaces();
    });
    loadTexts();
    SetExpanded(false);
}

void CMapSearchBar::SetExpanded(bool expand)
{
    expanded = expand;
    tab.SetImage(expanded ? u"SearchClose.png"_s : u"SearchOpen.png"_s);
    edit.setVisible(expanded);
    list.setVisible(expanded);
    Place();
    if (expanded)
        edit.setFocus();
}

void CMapSearchBar::Place()
{
    constexpr int margin = 8, head = 41;
    const QSize area = page.size();
    if (!expanded) {
        setGeometry(area.width() - tab.width(), (area.height() - tab.height()) / 2, tab.width(),
                    tab.height());
        tab.move(0, 0);
        // The mask of the open panel has other coordinates and could cut off the tab at its new
        // place.
        clearMask();
        return;
    }
    const int width = std::min(fullWidth, area.width());
    setGeometry(area.width() - width, 0, width, area.height());
    tab.move(0, (area.height() - tab.height()) / 2);
    const QRect panel = rect().adjusted(tab.width(), 0, 0, 0);
    // Above and below the tab the widget covers a strip of the map. The mask leaves it out, so the
    // map can be seen and clicked there.
    setMask(QRegion(panel) + tab.geometry());
    edit.setGeometry(panel.left() + margin, margin, panel.width() - 2 * margin, edit.sizeHint().height());
    // The free pixel at left shows the line that paintEvent draws.
    list.setGeometry(panel.adjusted(1, head, 0, 0));
}

void CMapSearchBar::paintEvent(QPaintEvent*)
{
    if (!expanded)
        return;
    QPainter painter(this);
    painter.fillRect(rect().adjusted(tab.width(), 0, 0, 0), QColor(0xF3F4F5));
    painter.fillRect(tab.width(), 0, 1, height(), QColor(0x8D9EAE));
}

void CMapSearchBar::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::LanguageChange)
        loadTexts();
    QWidget::changeEvent(event);
}

void CMapSearchBar::loadTexts()
{
    edit.setPlaceholderText(MapText(107));
    tab.setToolTip(MapText(107));
    // The note is kept as a number, so it can be shown again in the new language.
    showPlaces(note);
}

// Searching

void CMapSearchBar::runSearch()
{
    constexpr quint32 searching = 108;
    const QString name = edit.text().trimmed();
    list.setFocus();
    // A name of blanks alone counts as empty and clears the places.
    if (name.isEmpty())
        return page.ClearPlaces();
    page.SearchPlaces(name);
    showPlaces(searching);
}

void CMapSearchBar::showPlace(int index)
{
    constexpr int marker = 30;
    page.ShowPlace(index);
    // The place is in the middle of the page: on a narrow one that lies behind the panel.
    if (x() < page.width() / 2 + marker)
        SetExpanded(false);
}

void CMapSearchBar::showPlaces(quint32 reason)
{
    note = reason;
    if (note)
        list.ShowNote(MapText(note));
    else
        list.Show(page.GetMap().places);
}
