// The dialogs in which styles of the map are changed, and their list of styles.

#include "mapengine/mapwindow/style_dialogs.h"
#include "mapengine/mapwindow/style_picker.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {

void takePictures(const Tour& tour, const QString& name, QDialog& dialog)
{
    dialog.open();
    tour.picture(u"style-"_s + name, &dialog);
    auto picker = dialog.findChild<CStylePicker*>();
    tour.pictureOfPopup(u"style-%1-list"_s.arg(name), [picker] { picker->showPopup(); });
}

void mapStyles(Tour& tour)
{
    CDlgLineType line({.LineStyle = 1001, .LineWidth = 8, .FrontColor = 0xff2d8ed0, .BoundWidth = 3});
    takePictures(tour, u"line"_s, line);
    CDlgFillType fill({.FillStyle = 2007, .BackColor = 0x60bcd2b1});
    takePictures(tour, u"fill"_s, fill);
    CDlgPointStyle point({.PointStyle = 5, .PointWidth = 40});
    takePictures(tour, u"point"_s, point);
    CDlgLabelStyle label({.LabelStyle = 3001}, {.FontFrontColor = 0xff2d3e50});
    takePictures(tour, u"label"_s, label);
}

} // namespace

const std::vector<Stop> mapStyleStops = {{"map-styles", mapStyles}};
