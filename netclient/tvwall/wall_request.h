#pragma once

#include "netclient/session/device_command.h"

/// What walls, doors and zones have in common: how their answers are read and their devices commanded.

/// A number at the beginning of a text; nothing when there is none.
std::optional<int> leadingNumber(const QString& text);

/// Reads what an answer must hold. Something missing gives an empty value and makes the reader fail for good,
/// so one look at ok() after a record is enough.
class FieldReader
{
public:
    explicit FieldReader(const XmlElement& element) : element(element) {}

    bool ok() const { return !failed; }

    /// Text of the first element of a name, wherever it stands.
    QString text(QStringView name) { return textOf(element.find(name)); }
    int number(QStringView name) { return leadingNumber(text(name)).value_or(0); }
    QString childText(QStringView name) { return textOf(element.child(name)); }
    int childNumber(QStringView name) { return leadingNumber(childText(name)).value_or(0); }
    QString attribute(QStringView name);
    int attributeNumber(QStringView name) { return leadingNumber(attribute(name)).value_or(0); }

    /// The children of one name in the first element of another; all children when it has none. Fewer than
    /// announced make the reader fail.
    std::vector<const XmlElement*> list(QStringView name, QStringView itemName, int announced = 0);

    /// The value, unless something was missing.
    template <typename Value>
    Answer<Value> answer(Value value) const
    {
        return ok() ? Answer<Value>(std::move(value)) : KestriloResult::UnreadableAnswer;
    }

private:
    QString textOf(const XmlElement* found);

    const XmlElement& element;
    bool failed = false;
};

/// The code of an answer's verdict; nothing when it has none.
std::optional<QString> verdictCode(const XmlElement& answer);
/// The server's own code as the result: 0 when all is well, Failed when it is no number.
KestriloResult resultCode(const XmlElement& answer);

/// Sends a request on the session. The answer is good only with the code 0; any other gives Failed.
Answer<XmlElement> askWall(SessionRequest& request);
/// The same for requests whose answers hold no more than their code.
KestriloResult tellWall(SessionRequest& request);

/// A query to a device, begun with the user and with what stands for a gateway.
QueryText deviceQuery(LibInstance& instance, const QString& CSGIP);
/// The device that a display or channel belongs to.
QString deviceOf(const QString& GUID);
/// The domain that an id begins with.
QString domainOf(const QString& id);

/// Carries a command to a device: Ok when its code is exactly 0, unsent when it could not be sent whole.
KestriloResult commandDevice(LibInstance& instance, QByteArrayView command, const QueryText& query,
                             KestriloResult unsent);
