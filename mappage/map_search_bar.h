#pragma once

#include <QLineEdit>

#include "mapengine/mapwindow/map_button.h"
#include "mappage/place_list.h"

/// The search for places at the right edge of a map page: a panel that comes out of a small tab.
class CMapSearchBar : public QWidget
{
    Q_OBJECT

public:
    explicit CMapSearchBar(CGisMapPage& page);

    void SetExpanded(bool expand);
    /// Takes its place on the page, which may have another size now.
    void Place();

protected:
    void paintEvent(QPaintEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    void runSearch();
    /// Lists the places that the page has found, or says why there are none.
    void showPlaces(quint32 reason = 0);
    void showPlace(int index);
    void loadTexts();

    CGisMapPage& page;
    CMapButton tab;
    QLineEdit edit{this};
    PlaceList list{this};
    bool expanded = false;
    quint32 note = 0; ///< number of the text in place of the list
};
