#pragma once

#include "netclient/session/session.h"

/// Defense zones: groups of alarm inputs that are armed and disarmed together. The library hands the answers
/// on as they are (docs/protocol.md); Ok tells only that there was one. Short answers have three bytes,
/// filled up with zeros.

/// The document about an area, or about the user's own domain when areaID is "0".
KESTRILO_EXPORT Answer<QString> QueryAreaInfo(LibInstance& instance, const QString& user,
                                              const QString& areaID);
KESTRILO_EXPORT Answer<QString> QueryDefensInfo(LibInstance& instance, const QString& domainID,
                                                const QString& defenseID);
KESTRILO_EXPORT Answer<QByteArray> QueryMap(LibInstance& instance, const QString& domainID,
                                            const QString& defenseID);

KESTRILO_EXPORT Answer<QByteArray> GetDefensState(LibInstance& instance, const QString& domainID,
                                                  const QString& defenseID);
KESTRILO_EXPORT Answer<QByteArray> SetDefensState(LibInstance& instance, const QString& domainID,
                                                  const QString& defenseID, qint8 setState);

// --- One unit of a zone, by the id of its channel ---

KESTRILO_EXPORT Answer<QString> QueryActionLinkCfg(LibInstance& instance, const QString& domainID,
                                                   const QString& defenseID, const QString& guid);
KESTRILO_EXPORT Answer<QByteArray> GetGUPos(LibInstance& instance, const QString& domainID,
                                            const QString& defenseID, const QString& guid);
KESTRILO_EXPORT Answer<QByteArray> GetGUType(LibInstance& instance, const QString& domainID,
                                             const QString& defenseID, const QString& guid);
/// The whole answer, however long.
KESTRILO_EXPORT Answer<QByteArray> GetGUByPass(LibInstance& instance, const QString& domainID,
                                               const QString& defenseID, const QString& guid);
KESTRILO_EXPORT Answer<QByteArray> SetGUByPass(LibInstance& instance, const QString& domainID,
                                               const QString& defenseID, const QString& guid, qint8 bypass);

// --- Commands to the device that a zone belongs to. The answer is the whole message, with its header ---

KESTRILO_EXPORT Answer<QByteArray> VistaCMDArming(LibInstance& instance, const QString& domainID,
                                                  const QString& puid, int cmdCode);
KESTRILO_EXPORT Answer<QByteArray> VistaCMDBypass(LibInstance& instance, const QString& domainID,
                                                  const QString& puid, int channel);
