// The settings of a device, page by page.

#include <QPushButton>
#include <QTest>

#include "program/devconfig/marked_picture.h"
#include "program/devconfig/network_ic_card.h"
#include "program/devconfig/network_lock.h"
#include "program/devconfig/page_remote_param.h"
#include "program/devconfig/system_general.h"
#include "program/devconfig/system_pages.h"
#include "program/pages.h"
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
    // One with all that the pages show.
    tour.app.SetUpDevice(*std::ranges::find_if(devices, [&tour](const VideoRequest& device) {
        return device.isVehicle() && tour.app.devices.FindNodeById(device.PUID.channel("601"));
    }));
    auto window = tour.find<CPageRemoteParam>();
    for (DevicePage* page : window->findChildren<DevicePage*>()) {
        window->SelectPage(page);
        // One of them shows only what may be restored.
        if (!qobject_cast<CAdvancedDefault*>(page))
            tour.waitFor("a device's settings", [page] { return page->canRead() || page->canSet(); });
        if (const auto picture = page->findChild<MarkedPicture*>()) {
            tour.waitFor("a camera's picture", [picture] { return picture->pictures().hasPicture(); });
            drag(picture, 0.3, 0.4, 0.5, 0.7);
        }
        tour.picture(u"device-%1"_s.arg(page->title()), window);
    }
    window->ClosePage(); // nothing is to be sent
}

/// What the edition with locks has besides.
void deviceLocks(Tour& tour)
{
    const int mode = std::exchange(tour.app.settings.clientMode, int(ClientMode::Locks));
    {
        CPageRemoteParam window(tour.find<CMainFrame>());
        addDevicePages(window, tour.app);
        const std::vector<VideoRequest> devices = tour.app.devices.GetVideoRequests(true);
        window.OpenDevice(*std::ranges::find_if(devices, [&tour](const VideoRequest& device) {
            return device.State && tour.app.devices.HasLocks(device.PUID);
        }));
        const auto open = [&window](DevicePage* page) {
            window.SelectPage(page);
            Tour::waitFor("a vehicle's locks", [page] { return page->canSet(); });
        };
        open(window.findChild<CNetworkLock*>());
        tour.picture(u"device-765"_s, &window);
        const auto cards = window.findChild<CNetworkICCard*>();
        open(cards);
        cards->findChild<CNetworkSubICCard*>()->edit(u"111100000000"_s);
        tour.picture(u"device-766"_s, &window);
        window.ClosePage();
    }
    tour.app.settings.clientMode = mode;
}

void deviceClock(Tour& tour)
{
    CSystemGeneral page;
    page.resize(760, 480);
    page.show();
    tour.picture(u"device-clock"_s, &page);
}
} // namespace

const std::vector<Stop> deviceStops = {
    {"device-settings", deviceSettings}, {"device-locks", deviceLocks}, {"device-clock", deviceClock}};
