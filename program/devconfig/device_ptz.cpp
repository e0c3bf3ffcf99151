#include "program/devconfig/device_ptz.h"

#include <QComboBox>

#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

CDevicePTZ::CDevicePTZ(CDunmarrowApp& app) : CameraPage(app, 755, GetPTZParam, SetPTZParam)
{
    using Item = VxPlat_SolePTZSet_t;
    const auto fixed = [](const QStringList& entries) { return Entries([entries] { return entries; }); };
    addItems(977, 880);
    form.addChoice(965, fixed({u"Pelco_D"_s, u"Pelco_P"_s}), item(&Item::Protocol));
    form.addChoice(966, fixed({u"1200"_s, u"2400"_s, u"4800"_s, u"9600"_s}), item(&Item::Baudrate));
    form.addChoice(967, fixed({u"8"_s, u"7"_s, u"6"_s, u"5"_s}), item(&Item::DataBit));
    form.addChoice(968, fixed({u"1"_s, u"2"_s}), item(&Item::StopBit));
    form.addChoice(969, {972, 973, 974, 975, 976}, item(&Item::Check));
    form.addChoice(971, {881, 882}, item(&Item::EnablePtzCruise));
    address = form.addList(
        970,
        [] {
            constexpr int highest = 255;
            std::vector<ListedValue> all;
            for (int number = 1; number <= highest; ++number)
                all.push_back({number, QString::number(number)});
            return all;
        },
        placeOf(std::function([this]() -> Item& { return shownItem(); }), &Item::Number));
    connect(address, &QComboBox::activated, this, &CDevicePTZ::keepAddressesApart);
    ReloadTexts();
}

void CDevicePTZ::keepAddressesApart()
{
    const quint32 chosen = address->currentData().toUInt();
    if (std::ranges::find(values.channels, chosen, &VxPlat_SolePTZSet_t::Number) != values.channels.end())
        address->setCurrentIndex(address->findData(qint64(shownItem().Number)));
}

/// Devices may hold one address for several cameras; that stays.
EditedRecord<PTZParam>::Check CDevicePTZ::checkOfBoth() const
{
    return [](const PTZParam& now, const PTZParam& next) -> quint32 {
        constexpr quint32 oneAddress = 2772;
        for (size_t i = 0; i < next.channels.size(); ++i) {
            const quint32 number = next.channels[i].Number;
            if (number != now.channels[i].Number &&
                std::ranges::count(next.channels, number, &VxPlat_SolePTZSet_t::Number) > 1)
                return oneAddress;
        }
        return 0;
    };
}
