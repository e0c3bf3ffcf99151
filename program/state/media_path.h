#pragma once

#include "support/records/device_id.h"

/// Where the next snapshot or recording of a channel belongs: FOLDER/Hand/CHANNEL/DATE/TIME.EXTENSION, with a
/// number behind the time when there is one already. Makes the folders; empty when that fails.
QString NewMediaPath(const QString& folder, const DeviceId& channel, const QString& extension);

/// The file of a new snapshot, made at once so that the next one gets another name; empty when that fails.
QString TakeSnapshotPath(const QString& folder, const DeviceId& channel);

/// The same for what is kept of recordings, with the number of their window, from 1:
/// FOLDER/Hand/CHANNEL/CHn/DATE/TIME.EXTENSION and FOLDER/DATE/CHANNEL/n/CHANNEL-n-DATE-TIME.bmp.
QString NewPlaybackClipPath(const QString& folder, const DeviceId& channel, int window,
                            const QString& extension);
QString TakePlaybackSnapshotPath(const QString& folder, const DeviceId& channel, int window);
