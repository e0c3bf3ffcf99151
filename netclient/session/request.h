#pragma once

#include "netclient/session/library.h"

/// The document of an answer; its verdict is the caller's business.
Answer<XmlElement> readAnswer(const QByteArray& body);
/// What an answer's <result code="..."> says.
KestriloResult verdict(const XmlElement& answer);

/// One request on the session, built value by value:
///
///     SessionRequest(instance, "QueryCSGRoute").addUser().add("PUID", id).ask();
class SessionRequest
{
public:
    /// Values go into the request line, or into a posted form.
    SessionRequest(LibInstance& instance, QByteArrayView command, QueryText::Use use = QueryText::Use::Query);

    SessionRequest& addUser();
    SessionRequest& add(QByteArrayView name, const QString& value);
    SessionRequest& add(QByteArrayView name, const DeviceId& value) { return add(name, value.text()); }
    SessionRequest& add(QByteArrayView name, qint64 value);
    SessionRequest& addPairs(const QString& pairs);
    /// Waits longer than the command time-out.
    SessionRequest& within(std::chrono::milliseconds time);
    /// Ends the wait when this owner's calls are cancelled, not only when all are.
    SessionRequest& onBehalfOf(Calls* owner);
    /// The answer comes under another name.
    SessionRequest& answeredAs(QByteArrayView name);
    /// Answers that this refuses are dropped; each starts the wait anew.
    SessionRequest& until(std::function<bool(const QByteArray& body)> isMeant);

    SessionInfo info() const { return session ? session->info() : SessionInfo(); }

    /// The answer, when its verdict is good; else the refusal, unless the verdict names its own reason.
    Answer<XmlElement> ask(KestriloResult refusal = KestriloResult::Failed);
    /// The same for a posted document instead of the values.
    Answer<XmlElement> post(const XmlElement& document);
    /// The body of the answer as it came.
    Answer<QByteArray> fetch();

private:
    Answer<QByteArray> send(QByteArrayView method, QByteArrayView query, QByteArrayView body);

    Library& library;
    const std::shared_ptr<CCmuSession> session;
    const QByteArray command;
    const QueryText::Use use;
    QueryText values;
    std::chrono::milliseconds timeOut;
    Calls* owner = nullptr;
    QByteArray answerName;
    std::function<bool(const QByteArray& body)> isMeant;
};
