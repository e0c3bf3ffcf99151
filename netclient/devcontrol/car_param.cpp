#include "netclient/devcontrol/car_param.h"

#include "netclient/devcontrol/parameter_request.h"

using namespace Qt::StringLiterals;

namespace {
constexpr Field<CarFunSet> carFields[] = {
    {u"MaxSpeed", &CarFunSet::MaxSpeed},
    {u"MaxSpeedSecond", &CarFunSet::MaxSpeedSecond},
    {u"MaxSpeedPromptContent", &CarFunSet::MaxSpeedPromptContent},
    {u"CarNumber", &CarFunSet::CarNumber},
    {u"Pulse", &CarFunSet::Pulse},
    {u"TireMinute", &CarFunSet::TireMinute},
    {u"TireRestMinute", &CarFunSet::TireRestMinute},
    {u"RecordCarNumber", &CarFunSet::RecordCarNumber},
    {u"PreviewCarNumber", &CarFunSet::PreviewCarNumber},
    {u"RecordGps", &CarFunSet::RecordGps},
    {u"DelayTime", &CarFunSet::DelayTime},
    {u"SpeedSource", &CarFunSet::SpeedSource},
    {u"ScramAcceleration", &CarFunSet::ScramAcceleration},
    {u"TireAlarmFrequencyMinute", &CarFunSet::TireAlarmFrequencyMinute},
    {u"OverParkTimeMinute", &CarFunSet::OverParkTimeMinute, MayLack},
    {u"GpsUpdataTime", &CarFunSet::GpsUpdataTime, MayLack},
    {u"LockStateUpdatetime", &CarFunSet::LockStateUpdatetime, MayLack},
    {u"ParkPeriod_StartHour", &CarFunSet::ParkPeriod_StartHour, MayLack},
    {u"ParkPeriod_StartMin", &CarFunSet::ParkPeriod_StartMin, MayLack},
    {u"ParkPeriod_EndHour", &CarFunSet::ParkPeriod_EndHour, MayLack},
    {u"ParkPeriod_EndMin", &CarFunSet::ParkPeriod_EndMin, MayLack},
    {u"RecordLockState", &CarFunSet::RecordLockState, MayLack},
};

/// How an empty text travels.
const QString noText = u"\"\""_s;

/// The answer's document; these requests travel on the session.
Answer<XmlElement> document(const Answer<QByteArray>& body)
{
    if (!body)
        return body.result;
    const Answer<XmlElement> answer = readAnswer(*body);
    return answer ? answer : KestriloResult::Failed;
}
} // namespace

Answer<CarFunSet> GetCarParam(LibInstance& instance, const VideoRequest& device)
{
    if (device.PUID.isEmpty())
        return KestriloResult::Failed;
    const Answer<XmlElement> answer = inTurn(instance, device, [&] {
        SessionRequest request(instance, "GetCarFunSet");
        request.add("CUID", request.info().user).add("PUID", device.PUID).add("DomainID", device.DomainID);
        return document(request.fetch());
    });
    if (!answer)
        return answer.result;
    CarFunSet param;
    if (isRefusal(*answer) || !readFields(*answer, carFields, param))
        return KestriloResult::Failed;
    for (QString* text : {&param.CarNumber, &param.MaxSpeedPromptContent}) {
        if (*text == noText)
            text->clear();
    }
    return param;
}

KestriloResult SetCarParam(LibInstance& instance, const VideoRequest& device, const CarFunSet& param)
{
    const Answer<XmlElement> answer = inTurn(instance, device, [&] {
        SessionRequest request(instance, "SetCarFunSet", QueryText::Use::Form);
        request.add("CUID", request.info().user).add("PUID", device.PUID);
        for (const Field<CarFunSet>& field : carFields) {
            const QString text = field.text(param);
            request.add(field.element.toLatin1(), text.isEmpty() ? noText : text);
        }
        return document(request.within(2 * libraryOf(instance).timeOut.load()).fetch());
    });
    if (!answer)
        return answer.result;
    const XmlElement* result = answer->find(u"result");
    return result && result->text == "OK"_L1 ? KestriloResult::Ok : KestriloResult::Failed;
}
