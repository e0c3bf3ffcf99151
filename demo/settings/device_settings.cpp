#include "demo/settings/device_settings.h"

#include <QRegularExpression>

#include "demo/central/accounts.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

const QByteArrayList areaParts = {"CoverSwitch", "x", "y", "w", "h"};

void write(XmlText& text, const Setting& setting, const QString& value)
{
    if (setting.form != Form::List && setting.form != Form::Areas) {
        text.element(setting.name, value);
        return;
    }
    const QStringList numbers = value.split(u' ', Qt::SkipEmptyParts);
    const qsizetype inItem = setting.form == Form::Areas ? areaParts.size() : 1;
    if (setting.form == Form::Areas)
        text.raw('<' + setting.name + " Num=\"" + QByteArray::number(numbers.size() / inItem) + "\">");
    else
        text.open(setting.name);
    for (qsizetype i = 0; i < numbers.size(); i += inItem) {
        text.raw("<ARRAY Id=\"" + QByteArray::number(i / inItem) + "\">");
        if (setting.form == Form::List)
            text.raw(numbers[i].toLatin1());
        for (qsizetype part = 0; setting.form == Form::Areas && part < inItem; ++part)
            text.element(areaParts[part], numbers[i + part]);
        text.close("ARRAY");
    }
    text.close(setting.name);
}

/// Thrown with what is wrong with a client's document.
struct Fault
{
    QString why;
};

void expect(bool isRight, const Element& element, const QString& why)
{
    if (!isRight)
        throw Fault{QString::fromUtf8(element.name) + u": "_s + why};
}

qint64 numberFrom(const Element& element, qint64 least, qint64 most)
{
    bool isNumber = false;
    const qint64 number = element.text.toLongLong(&isNumber);
    expect(isNumber && number >= least && number <= most, element,
           u"\"%1\" is no number from %2 to %3"_s.arg(element.text).arg(least).arg(most));
    return number;
}

/// Elements of these names and in this order.
void expectNames(const Element& parent, const QByteArrayList& names, size_t from = 0)
{
    for (qsizetype i = 0; i < names.size(); ++i) {
        const size_t at = from + size_t(i);
        expect(at < parent.children.size(), parent, u"%1 is missing"_s.arg(QLatin1String(names[i])));
        expect(parent.children[at].name == names[i], parent.children[at],
               u"%1 comes here"_s.arg(QLatin1String(names[i])));
    }
}

/// The numbers of a list, each in an ARRAY that says which it is.
QString listFrom(const Element& element, const Setting& setting, const QString& before)
{
    const auto count = size_t(before.split(u' ', Qt::SkipEmptyParts).size());
    const bool isAreas = setting.form == Form::Areas;
    const size_t items = isAreas ? count / size_t(areaParts.size()) : count;
    expect(element.children.size() == items &&
               (!isAreas || element.attribute("Num") == QString::number(items)),
           element, u"%1 items belong in here"_s.arg(items));
    QStringList numbers;
    for (size_t i = 0; i < items; ++i) {
        const Element& item = element.children[i];
        expect(item.name == "ARRAY" && item.attribute("Id") == QString::number(i), item,
               u"ARRAY with Id %1 comes here"_s.arg(i));
        if (isAreas) {
            expectNames(item, areaParts);
            for (const Element& part : item.children)
                numbers +=
                    QString::number(numberFrom(part, 0, part.name == "CoverSwitch" ? 1 : setting.most));
        } else {
            numbers += QString::number(numberFrom(item, setting.least, setting.most));
        }
    }
    return numbers.join(u' ');
}

QString valueFrom(const Element& element, const Setting& setting, const QString& before)
{
    static const QRegularExpression address(uR"(^(\d{1,3})\.(\d{1,3})\.(\d{1,3})\.(\d{1,3})$)"_s);
    static const QRegularExpression speed(uR"(^\d+\.\d\d$)"_s);
    static const QRegularExpression digits(uR"(^[0-9a-f]*$)"_s);
    const QString& text = element.text;
    switch (setting.form) {
    case Form::Number:
        return QString::number(numberFrom(element, setting.least, setting.most));
    case Form::Speed:
        expect(speed.match(text).hasMatch() && text.toDouble() <= double(setting.most), element,
               u"\"%1\" is no speed with two decimals"_s.arg(text));
        return text;
    case Form::Text:
        expect(text.size() <= setting.most, element, u"longer than %1"_s.arg(setting.most));
        return text;
    case Form::Address: {
        const QRegularExpressionMatch match = address.match(text);
        bool isRight = match.hasMatch();
        for (int i = 1; isRight && i <= 4; ++i)
            isRight = match.captured(i).toInt() <= 255;
        expect(isRight, element, u"\"%1\" is no address"_s.arg(text));
        return text;
    }
    case Form::Bits:
        expect(text.size() == setting.most && digits.match(text).hasMatch(), element,
               u"%1 hexadecimal digits belong in here"_s.arg(setting.most));
        return text;
    case Form::List:
    case Form::Areas:
        return listFrom(element, setting, before);
    }
    return {};
}

QByteArrayList sentNames(const std::vector<Setting>& settings)
{
    QByteArrayList names;
    for (const Setting& setting : settings) {
        if (!setting.isTold)
            names += setting.name;
    }
    return names;
}

/// Takes the values of elements that stand in the right order. A device ignores what it does not know.
void take(const Element& parent, size_t from, const std::vector<Setting>& settings, SettingValues& values)
{
    expectNames(parent, sentNames(settings), from);
    size_t at = from;
    for (const Setting& setting : settings) {
        if (setting.isTold)
            continue;
        const auto value = values.find(setting.name);
        const QString sent = valueFrom(parent.children[at], setting, values.value(setting.name));
        if (value != values.end())
            *value = sent;
        ++at;
    }
}

/// Takes what a document says of cameras, inputs and the like; it may leave some out.
void takeRows(const Element& list, const std::vector<Setting>& settings,
              std::vector<StoredSettings::Row>& rows)
{
    const auto count = size_t(sentNames(settings).size());
    expect(list.attribute("Num") == QString::number(list.children.size()), list,
           u"Num is not the number of elements"_s);
    for (const Element& item : list.children) {
        const QString id = item.attribute("Id");
        const auto row = std::ranges::find(rows, id.toInt(), &StoredSettings::Row::id);
        expect(item.name == "videoId" && !id.isEmpty() && row != rows.end(), item,
               u"the device has no number \"%1\""_s.arg(id));
        take(item, 0, settings, row->values);
        expect(item.children.size() == count, item, u"too many elements"_s);
    }
}

/// The part of a document that has the settings, after who sends them to whom.
const Element& parametersOf(const Element& root, const QByteArray& command)
{
    expect(root.name == "POST" && root.attribute("command") == QLatin1String(command), root,
           u"POST with the command %1 comes here"_s.arg(QLatin1String(command)));
    expectNames(root, {"CUID", "PUID", "parameters"});
    return root.children[2];
}

} // namespace

const SettingValues* StoredSettings::row(int id) const
{
    const auto found = std::ranges::find(rows, id, &Row::id);
    return found == rows.end() ? nullptr : &found->values;
}

std::optional<Answer> DeviceSettings::answer(const QByteArray& command, int device, const Message& message,
                                             const Account& account)
{
    const bool isSet = command.startsWith("Set");
    const auto family = std::ranges::find(
        Family::all(), command.sliced(std::min<qsizetype>(3, command.size())), &Family::name);
    const bool isKnown = family != Family::all().end() && (isSet || command.startsWith("Get"));
    if (!isKnown && command != "GetSystemBaseInfo" && command != "SetDefaultSet")
        return {};
    constexpr int noRight = 4;
    if (!(rightsOf(account) & (isSet ? Right::ChangeSettings : Right::SeeSettings)))
        return Answer::refusal(noRight);
    if (!isSet)
        return isKnown ? tell(*family, device, message) : systemInfo(device);
    const QString fault = isKnown ? change(*family, device, message) : restore(device, message);
    if (fault.isEmpty()) {
        ++changeCount;
        return Answer();
    }
    Answer refusal = Answer::refusal(1);
    refusal.why = fault;
    return refusal;
}

const StoredSettings& DeviceSettings::of(int device, QByteArrayView name)
{
    const Family& family = Family::of(name);
    const auto [entry, isNew] = stored.try_emplace({device, &family});
    if (isNew)
        entry->second = setUp(device, family);
    return entry->second;
}

const StoredSettings* DeviceSettings::find(int device, const Family& family) const
{
    const auto entry = stored.find({device, &family});
    return entry == stored.end() ? nullptr : &entry->second;
}

Answer DeviceSettings::tell(const Family& family, int device, const Message& message)
{
    const StoredSettings& settings = of(device, family.name);
    XmlText text;
    const auto tellAll = [&text](const std::vector<Setting>& of, const SettingValues& values) {
        for (const Setting& setting : of) {
            if (values.contains(setting.name))
                write(text, setting, values[setting.name]);
        }
    };
    tellAll(family.ofDevice, settings.ofDevice);
    if (family.rows == Rows::None)
        return text;

    const Values query = message.values();
    const QString mask = query["ChannelMask"];
    const auto isWanted = [&](int id) {
        return mask.isEmpty() || family.rows == Rows::Disks || mask.toUInt() >> id & 1;
    };
    text.raw("<CH Num=\"" +
             QByteArray::number(std::ranges::count_if(settings.rows, isWanted, &StoredSettings::Row::id)) +
             "\">");
    for (const StoredSettings::Row& row : settings.rows) {
        if (!isWanted(row.id))
            continue;
        text.raw("<videoId Id=\"" + QByteArray::number(row.id) + "\">");
        tellAll(family.ofRow, row.values);
        text.close("videoId");
    }
    return text.close("CH");
}

QString DeviceSettings::change(const Family& family, int device, const Message& message)
{
    StoredSettings settings = of(device, family.name);
    try {
        if (family.name == "CarFunSet") {
            const Element form = Element::fromForm(message.body);
            expectNames(form, {"CUID", "PUID"});
            take(form, 2, family.ofDevice, settings.ofDevice);
        } else {
            const QByteArray name = family.documentName.isEmpty() ? "Set" + family.name : family.documentName;
            const Element root = Element::fromDocument(message.body);
            const Element& parameters = parametersOf(root, name);
            take(parameters, 0, family.ofDevice, settings.ofDevice);
            auto expected = size_t(sentNames(family.ofDevice).size());
            if (!sentNames(family.ofRow).isEmpty()) {
                expectNames(parameters, {"CH"}, expected);
                takeRows(parameters.children[expected++], family.ofRow, settings.rows);
            }
            expect(parameters.children.size() == expected, parameters, u"too many elements"_s);
        }
    } catch (const Fault& fault) {
        return fault.why;
    }
    stored[{device, &family}] = std::move(settings);
    return {};
}

QString DeviceSettings::restore(int device, const Message& message)
{
    static const QByteArrayList flags = {"DisplaySet_flag", "RecordSet_flag", "NetworkSet_flag",
                                         "AlarmSet_flag",   "DeviceSet_flag", "SystemSet_flag",
                                         "AdvanceSet_flag"};
    std::vector<bool> chosen;
    try {
        const Element root = Element::fromDocument(message.body);
        const Element& parameters = parametersOf(root, "SetMaintainSet");
        expectNames(parameters, flags);
        for (const Element& flag : parameters.children)
            chosen.push_back(numberFrom(flag, 0, 1) == 1);
        expect(chosen.size() == size_t(flags.size()), parameters, u"too many elements"_s);
    } catch (const Fault& fault) {
        return fault.why;
    }
    for (const Family& family : Family::all()) {
        if (chosen[size_t(family.group)])
            stored[{device, &family}] = delivered(device, family);
    }
    return {};
}

Answer DeviceSettings::systemInfo(int device)
{
    const SettingValues network = of(device, "NetworkSet").ofDevice;
    const QString id = fleet.devices()[size_t(device)].PUID.right(4);
    return XmlText()
        .element("PuID", of(device, "PlatformSet").ofDevice["PuID"])
        .element("TvSystem", of(device, "MainStreamSet").ofDevice["VideoFormat"])
        .element("DeviceType", firmware.model(device))
        .element("MacAddr", u"02:00:5E:00:%1:%2"_s.arg(id.first(2), id.last(2)))
        .element("SoftwareVer", firmware.version(device))
        .element("HardwareVer", u"2.1"_s)
        .element("IEVer", u"3.0.7"_s)
        .element("IpAddr", network["IPAddr"])
        .element("MobilePort", of(device, "MobileSet").ofDevice["MobilePort"])
        .element("Port", network["Port"])
        .element("WebPort", network["WebPort"]);
}

} // namespace demo
