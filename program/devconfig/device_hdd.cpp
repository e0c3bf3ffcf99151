#include "program/devconfig/device_hdd.h"

#include <QHeaderView>
#include <QTreeWidget>

#include "program/controls/empty_note.h"
#include "program/controls/sort_list.h"
#include "program/controls/texts.h"
#include "program/devconfig/item_page.h"

using namespace Qt::StringLiterals;

namespace {
QString sizeText(quint32 size)
{
    constexpr quint32 gigabyte = 1'000'000, megabyte = 1'000;
    return size >= gigabyte ? u"%1 G"_s.arg(size / gigabyte) : u"%1 M"_s.arg(size / megabyte);
}

QString stateText(quint32 state)
{
    constexpr quint32 first = 957, count = 7;
    return state < count ? LoadText(first + state) : QString::number(state);
}
} // namespace

CDeviceHDD::CDeviceHDD(CDunmarrowApp& app)
    : ParamPage(
          app, 754,
          [](LibInstance& library, const VideoRequest& device) { return GetHddParam(library, device, {}); },
          SetHddParam),
      disks(new QTreeWidget),
      none(new EmptyNote(disks, u"Empty_Record.png"_s))
{
    form.addChoice(943, {944, 945, 946, 947, 948, 949, 950, 951}, param(&HddParam::OverWrite));
    disks->setRootIsDecorated(false);
    disks->setMinimumHeight(300);
    form.addRow(0, disks);
    form.keepUsable(disks);
    form.addValue([this] { showDisks(); }, [] {});
    ReloadTexts();
}

CDeviceHDD::Get CDeviceHDD::request()
{
    return [channels = channelsOf(camerasOf(app, device().PUID))](
               LibInstance& library, const VideoRequest& to) { return GetHddParam(library, to, channels); };
}

void CDeviceHDD::showDisks()
{
    const std::pair<quint32, int> columns[] = {{952, 60}, {953, 120}, {955, 120}, {954, 120}, {956, 120}};
    const std::vector<int> numberColumns = {0, 2, 3, 4};
    constexpr quint32 hours = 964;
    none->setTexts(LoadText(2270), {});
    disks->clear();
    QStringList headings;
    for (const auto& [heading, width] : columns)
        headings += LoadText(heading);
    disks->setHeaderLabels(headings);
    alignNumbers(*disks->headerItem(), numberColumns);
    for (int column = 0; column < int(std::size(columns)); ++column)
        disks->header()->resizeSection(column, columns[column].second);
    for (const VxPlat_SoleHddInfo_t& disk : values.disks) {
        auto row = new QTreeWidgetItem(disks, {QString::number(qint64(disk.Id) + 1), stateText(disk.HddState),
                                               sizeText(disk.HddFreeSize), sizeText(disk.HddTotalSize),
                                               u"%1 %2"_s.arg(disk.HddFreeRecord).arg(LoadText(hours))});
        alignNumbers(*row, numberColumns);
    }
}
