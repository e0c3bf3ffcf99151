#include "program/devconfig/network_pages.h"

#include <QCheckBox>
#include <QComboBox>
#include <QRegularExpressionValidator>

#include "program/controls/num_edit.h"
#include "program/controls/texts.h"
#include "program/devconfig/stream_rates.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int portDigits = 5;

/// The fields can be used only while the box is ticked.
void follow(QCheckBox* box, std::initializer_list<QWidget*> fields)
{
    for (QWidget* field : fields) {
        field->setEnabled(false);
        QObject::connect(box, &QCheckBox::toggled, field, &QWidget::setEnabled);
    }
}
} // namespace

CNetworkDdns::CNetworkDdns(CDunmarrowApp& app) : ParamPage(app, 1349, GetDDNS, SetDDNS)
{
    using Record = DdnsParamRecord;
    constexpr int longest = 31;
    QCheckBox* isUsed = form.addCheck(1348, param(&Record::UseDDNS));
    QComboBox* service = form.addList(
        1344,
        [] {
            return std::vector<ListedValue>{{3, u"3322"_s}, {4, u"dyndns"_s}};
        },
        param(&Record::ServerAddr));
    QLineEdit* host = form.addText(1345, longest, param(&Record::HostName));
    QLineEdit* user = form.addText(1346, longest, param(&Record::UserName));
    QLineEdit* password = form.addText(1347, longest, param(&Record::UserPW));
    password->setEchoMode(QLineEdit::Password);
    follow(isUsed, {service, host, user, password});
    ReloadTexts();
}

CNetworkEmail::CNetworkEmail(CDunmarrowApp& app) : ParamPage(app, 746, GetEmailParam, SetEmailParam)
{
    using Record = EmailParamRecord;
    constexpr int longest = 34;
    form.addChoice(2001, {881, 882}, param(&Record::EmailSwitch));
    form.addChoice(1106, {881, 882}, param(&Record::SSLSwitch));
    form.addNumber(1107, param(&Record::Port))->SetFormat(CNumEdit::Format::Integer, portDigits);
    form.addText(1108, longest, param(&Record::SMTP));
    form.addText(1109, longest, param(&Record::SendEmail));
    form.addText(1110, longest, param(&Record::SendEmailPW))->setEchoMode(QLineEdit::Password);
    form.addText(1111, longest, param(&Record::RecvEmail));
    form.addChoice(1112, Entries([] {
                       constexpr quint32 minutes = 888;
                       QStringList spans;
                       for (const int span : {1, 3, 5, 10})
                           spans += QString::number(span) + LoadText(minutes);
                       return spans;
                   }),
                   param(&Record::intervaltime));
    ReloadTexts();
}

CNetworkMobile::CNetworkMobile(CDunmarrowApp& app) : ParamPage(app, 747, GetMobileParam, SetMobileParam)
{
    using Record = MobileParamRecord;
    constexpr int longest = 34;
    form.addText(1113, longest, param(&Record::MobileUserName));
    form.addText(1114, longest, param(&Record::MobileUserPwd))->setEchoMode(QLineEdit::Password);
    form.addNumber(1115, param(&Record::MobilePort))->SetFormat(CNumEdit::Format::Integer, portDigits);
    ReloadTexts();
}

CNetworkPlat::CNetworkPlat(CDunmarrowApp& app) : ParamPage(app, 749, GetPlatformParam, SetPlatformParam)
{
    using Record = PlatformParamRecord;
    constexpr int longestId = 28, widthOfId = 250, longestAddress = 34;
    static const QRegularExpression digits(u"\\d{0,%1}"_s.arg(longestId));
    QCheckBox* isUsed = form.addCheck(1204, param(&Record::PlatformEnable));
    QLineEdit* id = form.addText(2002, longestId, param(&Record::PuID));
    id->setValidator(new QRegularExpressionValidator(digits, id));
    id->setMinimumWidth(widthOfId);
    QLineEdit* address = form.addText(2003, longestAddress, param(&Record::PlatformAddr));
    CNumEdit* port = form.addNumber(2004, param(&Record::PlatformPort));
    port->SetFormat(CNumEdit::Format::Integer, portDigits);
    QComboBox* protocol = form.addChoice(1205, Entries([] {
                                             return QStringList{u"UDP"_s, u"TCP"_s};
                                         }),
                                         param(&Record::MediaConType));
    follow(isUsed, {id, address, port, protocol});
    // Whatever is not 0 means that messages are compressed.
    form.addChoice(1206, {673, 672},
                   {[this] { return qint64(values.CompressFlag != 0); },
                    [this](qint64 isCompressed) { values.CompressFlag = quint8(isCompressed); }});
    ReloadTexts();
}

CNetworkSubStream::CNetworkSubStream(CDunmarrowApp& app)
    : CameraPage(app, 745, GetSubStreamParam, SetSubStreamParam, {ChannelType::SubStream})
{
    using Item = VxPlat_SoleSubStreamSet_t;
    addItems(891);
    form.addChoice(942, {881, 882}, item(&Item::SubVideo));
    form.addList(
        917,
        [] {
            constexpr int highest = 25;
            std::vector<ListedValue> rates;
            for (int rate = 1; rate <= highest; ++rate)
                rates.push_back({rate, QString::number(rate)});
            return rates;
        },
        item(&Item::SubFps));
    form.addUnit(frameRateUnit);
    form.addChoice(918, Entries([] { return u"8 16 24 32 48 64 80 96 128 160 192 224 256"_s.split(u' '); }),
                   item(&Item::SubBitrate));
    form.addUnit(bitrateUnit);
    form.addChoice(919, {881, 882}, item(&Item::SubAudio));
    ReloadTexts();
}
