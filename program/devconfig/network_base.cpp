#include "program/devconfig/network_base.h"

#include <QComboBox>
#include <QRegularExpressionValidator>

#include "program/controls/num_edit.h"
#include "program/controls/texts.h"
#include "support/base/seam.h"

using namespace Qt::StringLiterals;

namespace {
/// Ways to be connected.
enum Mode
{
    Automatic = 0,
    PPPoE = 1,
    Fixed = 2,
    Mobile = 3,
    Wireless = 4
};
constexpr int wired = 1 << Automatic | 1 << PPPoE | 1 << Fixed;
constexpr int local = 1 << Automatic | 1 << Fixed;
constexpr int mobile = 1 << Mobile | 1 << Wireless;

const QRegularExpression& wholeAddress()
{
    static const QRegularExpression four(uR"(^((25[0-5]|2[0-4]\d|1?\d?\d)(\.(?!$)|$)){4}$)"_s);
    return four;
}

constexpr quint32 notAllowed = 1243;

/// Nobody could reach the device any more.
bool isNowhere(const NetworkParamRecord& network)
{
    const ByteAddress& ip = network.IPAddr;
    return network.NetworkMode == Fixed && (ip == ByteAddress{} || ip == ByteAddress{{255, 255, 255, 255}});
}

/// Fails also when the device tells of a way that nobody knows.
Answer<NetworkParamRecord> getNetwork(LibInstance& library, const VideoRequest& device)
{
    constexpr int highestMode = 6;
    const Answer<NetworkParamRecord> answer = GetNetworkParam(library, device);
    if (answer && (answer->NetworkMode > highestMode || answer->UseUPNP > 1))
        return KestriloResult::Failed;
    return answer;
}

QString modeText(int mode)
{
    constexpr quint32 first = 934;
    return mode <= Wireless ? LoadText(first + quint32(mode)) : QString::number(mode);
}
} // namespace

CNetworkBase::CNetworkBase(CDunmarrowApp& app) : ParamPage(app, 744, getNetwork, SetNetworkParam)
{
    using Record = NetworkParamRecord;
    constexpr int portDigits = 5;
    const auto port = [&](quint32 name, int Record::*number) {
        CNumEdit* edit = form.addNumber(name, param(number));
        edit->SetFormat(CNumEdit::Format::Integer, portDigits);
        rows.push_back({edit, wired});
    };
    const auto text = [&](quint32 name, int longest, QString Record::*field, int modes) {
        CNumEdit* edit = form.addText(name, longest, param(field));
        rows.push_back({edit, modes});
        return edit;
    };

    ways = form.addList(
        927,
        [this] {
            std::vector<ListedValue> offered;
            for (int mode = Automatic; mode <= Wireless; ++mode) {
                if (values.NetworkModeMask & (1 << mode))
                    offered.push_back({mode, modeText(mode)});
            }
            return offered;
        },
        param(&Record::NetworkMode));
    port(925, &Record::Port);
    port(926, &Record::WebPort);
    text(932, 35, &Record::PPPOEuser, 1 << PPPoE);
    text(933, 35, &Record::Password, 1 << PPPoE)->setEchoMode(QLineEdit::Password);
    text(2000, 30, &Record::APN, mobile);
    text(941, 14, &Record::DialCode, mobile);
    text(932, 30, &Record::WirelessUser, mobile);
    text(933, 30, &Record::WirelessPwd, mobile)->setEchoMode(QLineEdit::Password);
    QLineEdit* ip = addAddress(923, &Record::IPAddr);
    QLineEdit* mobileIp = addAddress(923, &Record::WirelessIPaddr);
    mobileIp->setEnabled(false);
    fixed = {ip, addAddress(924, &Record::NetMask), addAddress(931, &Record::GateWay)};
    for (QLineEdit* edit : fixed)
        rows.push_back({edit, local});
    rows.push_back({mobileIp, mobile});
    dns = {addAddress(929, &Record::Dns1), addAddress(930, &Record::Dns2)};
    form.addChoice(928, {881, 882}, param(&Record::UseUPNP));
    connect(ways, &QComboBox::activated, this, &CNetworkBase::showRows);
    ReloadTexts();
}

QLineEdit* CNetworkBase::addAddress(quint32 name, ByteAddress NetworkParamRecord::*address)
{
    CNumEdit* edit = form.addText(name, 0,
                                  {[this, address] { return (values.*address).text(); },
                                   [this, address](const QString& text) {
                                       if (wholeAddress().match(text).hasMatch())
                                           values.*address = ByteAddress::read(text);
                                   }});
    edit->setValidator(new QRegularExpressionValidator(wholeAddress(), edit));
    return edit;
}

void CNetworkBase::valuesShown()
{
    ways->setPlaceholderText(modeText(values.NetworkMode));
    showRows();
}

int CNetworkBase::mode() const
{
    return ways->currentIndex() < 0 ? values.NetworkMode : ways->currentData().toInt();
}

void CNetworkBase::showRows()
{
    const int chosen = 1 << std::min(mode(), int(Wireless));
    for (const Row& row : rows)
        form.setRowVisible(row.control, row.modes & chosen);
    for (QLineEdit* edit : fixed)
        edit->setEnabled(mode() == Fixed);
    for (QLineEdit* edit : dns)
        edit->setEnabled(mode() != Automatic);
}

bool CNetworkBase::hasHalfAddress() const
{
    const auto isHalf = [](const QLineEdit* edit) {
        return edit->isEnabled() && !edit->hasAcceptableInput();
    };
    return std::ranges::any_of(fixed, isHalf) || std::ranges::any_of(dns, isHalf);
}

bool CNetworkBase::isChanged()
{
    return hasHalfAddress() || ParamPage::isChanged();
}

bool CNetworkBase::check()
{
    if (!isNowhere(values) && !hasHalfAddress())
        return true;
    showMessage(LoadText(notAllowed), LoadText(1209), MessageKind::Notice);
    return false;
}

EditedRecord<NetworkParamRecord>::Check CNetworkBase::checkOfBoth() const
{
    return [](const NetworkParamRecord&, const NetworkParamRecord& next) {
        return isNowhere(next) ? notAllowed : 0;
    };
}
