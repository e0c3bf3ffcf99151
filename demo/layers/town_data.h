#pragma once

#include <QString>

namespace demo {

/// Writes what a company in the demo's town might keep on maps of its own: its districts, one-way streets,
/// accidents, customers, the hills around and a photo from the air. Always the same.
/// Returns what could not be written.
QString writeTownData(const QString& folder);

} // namespace demo
