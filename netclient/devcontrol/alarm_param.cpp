/*
 * Reads and writes the alarm settings of a video device and reads the rules of a camera. Motion
 * and input alarms are each described by a ListFamily, which joins tables of element names and
 * members with the commands and two hooks for the alarm outputs; their public functions only pass
 * the call on to it. Rules have no table: GetAIRule asks for an XML tree, collect gathers the
 * matching elements, and readRule turns each into a record.
 */
#include "netclient/devcontrol/alarm_param.h"

#include "netclient/devcontrol/parameter_request.h"

using namespace Qt::StringLiterals;

namespace {
/// For both families with alarm outputs.
template <typename Item>
bool readOutputs(const XmlElement& element, Item& item)
{
    return readAlarmOutputs(element, item.AlarmOutManager);
}
template <typename Item, typename Param>
void addOutputs(XmlElement& element, const Item& item, const Param& param)
{
    // The number of outputs comes from the whole parameter, not the item. Although the tables mark
    // AlarmOutNum as ReadOnly, it is used here, so it must be filled in before a Set function is
    // called, for example by starting from what the Get function returned.
    addAlarmOutputs(element, item.AlarmOutManager, param.AlarmOutNum);
}

using Motion = VxPlat_SoleMotionSet_t;
constexpr Field<MotionParam> motionFields[] = {
    {u"VideoFormat", &MotionParam::VideoFormat, ReadOnly},
    {u"AlarmOutNum", &MotionParam::AlarmOutNum, ReadOnly},
};
// Each row ties an element name to its member. Two members swapped by mistake would still compile
// if their types are the same.
constexpr Field<Motion> motionChannelFields[] = {
    {u"Sensitivity", &Motion::Sensitivity},
    {u"ChnSwitch", &Motion::ChnSwitch},
    {u"RecordDelayTime", &Motion::RecordDelayTime},
    {u"FullScreen", &Motion::FullScreen},
    {u"Record", &Motion::Record},
    {u"RecordChannel", &Motion::RecordChannel},
    {u"BuzzerMooTime", &Motion::BuzzerMooTime},
    {u"ShowMessage", &Motion::ShowMessage},
    {u"SendEmail", &Motion::SendEmail},
    {u"AlarmOut", &Motion::AlarmOut},
    {u"AlarmOutTime", &Motion::AlarmOutTime},
    {u"RegionSetting", &Motion::RegionSetting},
};
constexpr ListFamily<MotionParam, Motion> motionFamily{
    .getCommand = "GetMotionSet",
    .setCommand = "SetMotionSet",
    .fields = motionFields,
    .items = &MotionParam::channels,
    .number = &Motion::channel,
    .itemFields = motionChannelFields,
    .readMore = readOutputs<Motion>,
    .addMore = addOutputs<Motion, MotionParam>,
};

using Input = VxPlat_SoleIOAlarmSet_t;
constexpr Field<IOAlarmParam> inputFields[] = {
    {u"AlarmInNum", &IOAlarmParam::AlarmInNum, ReadOnly},
    {u"AlarmOutNum", &IOAlarmParam::AlarmOutNum, ReadOnly},
};
constexpr Field<Input> inputItemFields[] = {
    {u"IoAlarmSet", &Input::IoAlarmSet},       {u"AlarmOut", &Input::AlarmOut},
    {u"AlarmOutTime", &Input::AlarmOutTime},   {u"BuzzerMooTime", &Input::BuzzerMooTime},
    {u"RecordChannel", &Input::RecordChannel}, {u"RecordDelayTime", &Input::RecordDelayTime},
    {u"ShowMessage", &Input::ShowMessage},     {u"SendEmail", &Input::SendEmail},
    {u"FullScreen", &Input::FullScreen},       {u"Record", &Input::Record},
};
constexpr ListFamily<IOAlarmParam, Input> inputFamily{
    .getCommand = "GetIOAlarmSet",
    .setCommand = "SetIOAlarmSet",
    .fields = inputFields,
    .items = &IOAlarmParam::channels,
    .number = &Input::channel,
    .itemFields = inputItemFields,
    .readMore = readOutputs<Input>,
    .addMore = addOutputs<Input, IOAlarmParam>,
};

// Goes depth first, so matches come in document order, with the root itself and matches inside
// other matches included. The pointers lead into the tree, which must outlive them.
void collect(const XmlElement& element, QStringView name, std::vector<const XmlElement*>& found)
{
    if (element.name == name)
        found.push_back(&element);
    for (const XmlElement& child : element.children)
        collect(child, name, found);
}

AIRuleRecord readRule(const XmlElement& element)
{
    AIRuleRecord rule;
    rule.No = element.childText(u"No").toInt();
    const QString type = element.attribute(u"AIType");
    size_t points = 0;
    if (type == "TriWire"_L1) {
        rule.type = AIRuleType::TriWire;
        points = 2;
    } else if (type == "Perimeter"_L1) {
        rule.type = AIRuleType::Perimeter;
        points = rule.points.size();
    }
    for (size_t i = 0; i < points; ++i) {
        // The attributes count from 1: x1 and y1 go to points[0]. A TriWire has two such pairs and
        // a Perimeter fills all of points, while another type reads none and keeps the default
        // type. Text that is not a number gives 0.
        const QString number = QString::number(i + 1);
        rule.points[i] = {element.attribute(u'x' + number).toInt(), element.attribute(u'y' + number).toInt()};
    }
    return rule;
}
} // namespace

Answer<MotionParam> GetMotionParam(LibInstance& instance, const VideoRequest& device,
                                   const std::vector<int>& channels)
{
    return motionFamily.get(instance, device, channels);
}

KestriloResult SetMotionParam(LibInstance& instance, const VideoRequest& device, const MotionParam& param)
{
    return motionFamily.set(instance, device, param);
}

Answer<IOAlarmParam> GetIOAlarmParam(LibInstance& instance, const VideoRequest& device)
{
    // Bits 1 to 16 are set and bit 0 is not, so input 1 is bit 1.
    constexpr int inputs1To16 = 0x1fffe;
    return inputFamily.get(instance, device, inputs1To16);
}

KestriloResult SetIOAlarmParam(LibInstance& instance, const VideoRequest& device, const IOAlarmParam& param)
{
    return inputFamily.set(instance, device, param);
}

Answer<std::vector<AIRuleRecord>> GetAIRule(LibInstance& instance, const VideoRequest& camera)
{
    const Answer<XmlElement> answer =
        askInTurn(instance, camera, "GetAIRule", QueryText().add("GUID", camera.GUID.text()));
    if (!answer)
        return answer.result;
    // These point into answer, which therefore has to stay until the rules are read.
    std::vector<const XmlElement*> elements;
    collect(*answer, u"AIRule", elements);
    // An answer without a single rule counts as a failure, so a list handed back has at least one
    // entry.
    if (elements.empty())
        return KestriloResult::Failed;
    std::vector<AIRuleRecord> rules;
    for (const XmlElement* element : elements)
        rules.push_back(readRule(*element));
    return rules;
}
