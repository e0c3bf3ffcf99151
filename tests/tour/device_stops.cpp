// The settings of a device, page by page.

#include <QTest>

#include "program/devconfig/marked_picture.h"
#include "program/devconfig/page_remote_param.h"
#include "program/devconfig/system_general.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {
/// Draws a cover, or marks cells.
void drag(QWidget* picture, double left, double top, double right, double bottom)
{
    const auto at = [picture](double x, double y) {
        return QPoint(int(x * picture->width()), int(y * picture->height()));
    };
    QTest::mousePress(picture, Qt::LeftButton, {}, at(left, top));
    QTest::mouseMove(picture, at(right, bottom));
    QTest::mouseRelease(picture, Qt::LeftButton, {}, at(right, bottom));
}

void deviceSettings(Tour& tour)
{
    tour.waitFor("the fleet", [&tour] { return !tour.app.deviceTree.nodes().empty(); });
    const std::vector<VideoRequest> devices = tour.app.devices.GetVideoRequests(true);
    tour.app.SetUpDevice(*std::ranges::find_if(devices, &VideoRequest::isVehicle));
    auto window = tour.find<CPageRemoteParam>();
    for (DevicePage* page : window->findChildren<DevicePage*>()) {
        window->SelectPage(page);
        tour.waitFor("a device's settings", [page] { return page->canRead() || page->canSet(); });
        if (const auto picture = page->findChild<MarkedPicture*>()) {
            tour.waitFor("a camera's picture", [picture] { return picture->pictures().hasPicture(); });
            drag(picture, 0.3, 0.4, 0.5, 0.7);
        }
        tour.picture(u"device-%1"_s.arg(page->title()), window);
    }
    window->ClosePage(); // nothing is to be sent
}

void deviceClock(Tour& tour)
{
    CSystemGeneral page;
    page.resize(760, 480);
    page.show();
    tour.picture(u"device-clock"_s, &page);
}
} // namespace

const std::vector<Stop> deviceStops = {{"device-settings", deviceSettings}, {"device-clock", deviceClock}};
