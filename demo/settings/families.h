#pragma once

#include <vector>

#include <QByteArray>
#include <QString>

namespace demo {

/// How the value of a setting stands in documents. In here every value is one text.
enum class Form
{
    Number,  ///< decimal
    Speed,   ///< km/h, with decimals
    Text,    ///< at most so many characters
    Address, ///< as "10.0.0.8"
    Bits,    ///< so many hexadecimal digits
    List,    ///< numbers, each an ARRAY; how many depends on the device. In here with blanks between them
    Areas    ///< four rectangles of five numbers, likewise
};

struct Setting
{
    QByteArray name;
    Form form = Form::Number;
    qint64 least = 0;
    qint64 most = 0;     ///< value, or length
    QString usual;       ///< with which devices are delivered, unless they differ in it
    bool isTold = false; ///< by the device alone: no client sends it
};

/// What a family has once for each of.
enum class Rows
{
    None,
    Cameras,
    SubStreams,
    Inputs, ///< of alarms
    Events, ///< abnormal ones
    Cards,
    Disks
};

/// Groups that can be set back to what they were on delivery, in the order of their flags.
enum class SettingGroup
{
    Display,
    Record,
    Network,
    Alarm,
    Device,
    System,
    Advanced
};

/// Settings that are read and written together. They stand here in the order in which clients send them.
struct Family
{
    QByteArray name; ///< with "Get" in front the command that reads them
    SettingGroup group;
    std::vector<Setting> ofDevice;
    Rows rows = Rows::None;
    std::vector<Setting> ofRow = {};
    QByteArray documentName = {}; ///< when it is not the command that writes them

    static const std::vector<Family>& all();
    static const Family& of(QByteArrayView name);
};

} // namespace demo
