#include "program/pages.h"

#include "program/alarmlog/alarm_set.h"
#include "program/alarmlog/center_alarm.h"
#include "program/alarmlog/local_param.h"
#include "program/alarmlog/lock_alarm_detail.h"
#include "program/alarmlog/log_action.h"
#include "program/alarmlog/log_local.h"
#include "program/alarmlog/log_user.h"
#include "program/alarmlog/page_local_param.h"
#include "program/alarmlog/pre_project.h"
#include "program/devconfig/alarm_io.h"
#include "program/devconfig/alarm_motion.h"
#include "program/devconfig/device_hdd.h"
#include "program/devconfig/device_ptz.h"
#include "program/devconfig/device_update.h"
#include "program/devconfig/display_live.h"
#include "program/devconfig/display_shelter.h"
#include "program/devconfig/gps_alarm.h"
#include "program/devconfig/network_base.h"
#include "program/devconfig/network_ic_card.h"
#include "program/devconfig/network_lock.h"
#include "program/devconfig/network_pages.h"
#include "program/devconfig/page_remote_param.h"
#include "program/devconfig/record_pages.h"
#include "program/devconfig/system_pages.h"
#include "program/live/page_preview.h"
#include "program/playback/page_pic_playback.h"
#include "program/playback/page_playback.h"
#include "program/views/child_view.h"
#include "program/views/log_map.h"

namespace {
/// The positions of the drive that the record page plays, for a double click on one of its locks.
void addLockDetail(CPagePlayback& page, CDunmarrowApp& app)
{
    CBottomPlayBack& drive = page.bottom();
    auto detail = new CLockAlarmDetail(app, drive.positions().addresses(), &page);
    QObject::connect(&drive, &CBottomPlayBack::lockDetailWanted, detail, [detail](const QString& vehicle) {
        detail->setName(vehicle);
        detail->show();
        detail->raise();
    });
    QObject::connect(&drive, &CBottomPlayBack::hidden, detail, &QWidget::hide);
}
} // namespace

void addPages(CChildView& view, CDunmarrowApp& app)
{
    auto records = new CPagePlayback(app);
    if (app.settings.clientMode == ClientMode::Locks)
        addLockDetail(*records, app);
    view.addPage(CPage::Live, new CPagePreview(app));
    view.addPage(CPage::RecordPlayback, records);
    view.addPage(CPage::PicturePlayback, new CPagePicPlayback(app));
}

void addSettingsPages(CPageLocalParam& window, CDunmarrowApp& app)
{
    auto map = new CDlgLogMap(&window);
    QObject::connect(&window, &CPageLocalParam::pageChanged, map, &QWidget::close);
    const auto withMap = [map](CentreLogPage* page) {
        QObject::connect(page, &CentreLogPage::placeClicked, map, &CDlgLogMap::showClicked);
        return page;
    };

    constexpr quint32 settings = 467, logs = 473, devices = 479, plans = 482, fuel = 1150;
    window.addPage(settings, 468, new CDlgLocalParam(app));
    window.addPage(settings, 469, new CDlgAlarmSet(app));
    window.addPage(logs, 474, new CLogLocalDlg(app));
    window.addPage(logs, 476, new CLogActionDlg(app));
    window.addPage(logs, 477, new CLogUserDlg(app));
    window.addPage(logs, 478, withMap(new CDlgCenterAlarm(app, CDlgCenterAlarm::Alarms::AllButLocks)));
    if (app.settings.clientMode == ClientMode::Locks)
        window.addPage(logs, 485, withMap(new CDlgCenterAlarm(app, CDlgCenterAlarm::Alarms::Locks)));
    window.addPage(devices, 480, new CDeviceUpdate(app));
    window.addPage(devices, 481, new CGpsAlarm(app));
    window.addPage(plans, 483, new CPreProject(app));
    // Those that do not exist yet are listed, but cannot be opened.
    window.addPage(fuel, 1150, nullptr);
}

void addDevicePages(CPageRemoteParam& window, CDunmarrowApp& app)
{
    constexpr quint32 display = 736, record = 739, network = 743, alarms = 750, device = 753, system = 757,
                      advanced = 760;
    window.addPage(display, new CDisplayLive(app));
    window.addPage(display, new CDisplayShelter(app));
    window.addPage(record, new CRecordParam(app));
    window.addPage(record, new CRecordSchedule(app));
    window.addPage(record, new CRecordMainStream(app));
    window.addPage(network, new CNetworkBase(app));
    window.addPage(network, new CNetworkSubStream(app));
    window.addPage(network, new CNetworkEmail(app));
    window.addPage(network, new CNetworkMobile(app));
    window.addPage(network, new CNetworkPlat(app));
    if (app.settings.clientMode == ClientMode::Locks) {
        window.addPage(network, new CNetworkLock(app));
        window.addPage(network, new CNetworkICCard(app));
    }
    window.addPage(network, new CNetworkDdns(app));
    window.addPage(alarms, new CAlarmMotion(app));
    window.addPage(alarms, new CAlarmIO(app));
    window.addPage(device, new CDeviceHDD(app));
    window.addPage(device, new CDevicePTZ(app));
    auto information = new CSystemInfo(app);
    window.addPage(system, information);
    window.setStartPage(information);
    window.addPage(advanced, new CAdvancedDefault(app));
    window.addPage(advanced, new CAdvancedEvents(app));
    window.addPage(advanced, new CAdvancedMainTain(app));
}
