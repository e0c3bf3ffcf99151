#pragma once

#include <map>
#include <optional>

#include "demo/firmware/firmware.h"
#include "demo/settings/element.h"
#include "demo/settings/families.h"
#include "demo/wire/answer.h"

namespace demo {

struct Account;

using SettingValues = QHash<QByteArray, QString>;

/// Of one family and one device.
struct StoredSettings
{
    struct Row
    {
        int id = 0;
        SettingValues values;
    };
    SettingValues ofDevice;
    std::vector<Row> rows; ///< in the order in which the device tells them

    /// Null when there is none of this id.
    const SettingValues* row(int id) const;
};

/// What every device has been told to be. Its settings last as long as the platform runs.
class DeviceSettings
{
public:
    DeviceSettings(const Fleet& fleet, const Firmware& firmware) : fleet(fleet), firmware(firmware) {}

    /// Answers a command that reads or writes settings; nothing when it does something else.
    std::optional<Answer> answer(const QByteArray& command, int device, const Message& message,
                                 const Account& account);

    const StoredSettings& of(int device, QByteArrayView family);
    /// Null while nobody has read or written them: then they are as on the first day.
    const StoredSettings* find(int device, const Family& family) const;
    /// Counts every change that a client made.
    int changes() const { return changeCount; }

private:
    Answer tell(const Family& family, int device, const Message& message);
    Answer systemInfo(int device);
    /// Carries out what a document or form asks; returns what is wrong with it, and then nothing is changed.
    QString change(const Family& family, int device, const Message& message);
    QString restore(int device, const Message& message);

    /// As the maker delivers the device.
    StoredSettings delivered(int device, const Family& family) const;
    /// As it was set up before the platform started.
    StoredSettings setUp(int device, const Family& family) const;

    const Fleet& fleet;
    const Firmware& firmware;
    std::map<std::pair<int, const Family*>, StoredSettings> stored; ///< made when first asked for
    int changeCount = 0;
};

} // namespace demo
