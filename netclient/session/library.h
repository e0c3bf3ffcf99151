#pragma once

#include "netclient/session/cmu_session.h"
#include "netclient/session/device_turns.h"

class LiveStream;
class VoiceTalk;

/// What is behind a LibInstance, shared by all functions of the library.
class Library
{
public:
    explicit Library(LibInstance& instance) : notifications(instance) {}
    ~Library();

    std::atomic<std::chrono::milliseconds> timeOut{std::chrono::milliseconds(2000)};
    Calls calls;
    DeviceTurns deviceTurns;
    CLogFile log;
    Notifications notifications;

    /// The session in force; null when nobody is signed in.
    std::shared_ptr<CCmuSession> session() const;
    /// Null when somebody is signed in or about to be.
    std::shared_ptr<CCmuSession> beginSession(Credentials credentials);
    void endSession();

    /// Streams end with the library at the latest.
    void add(const std::shared_ptr<LiveStream>& stream);
    /// Ends the talk before.
    void setTalk(std::shared_ptr<VoiceTalk> next);
    std::shared_ptr<VoiceTalk> talk() const;

private:
    mutable std::mutex mutex;
    std::shared_ptr<CCmuSession> current;
    std::vector<std::weak_ptr<LiveStream>> streams;
    std::shared_ptr<VoiceTalk> currentTalk;
};

Library& libraryOf(LibInstance& instance);
