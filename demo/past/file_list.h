#pragma once

#include "demo/past/past.h"
#include "demo/wire/message.h"

namespace demo {

/// Tells a client which recordings there are, in order: at most so many, or the first one of each day.
XmlText fileList(const std::vector<Recording>& recordings, bool onlyDays, int most);

} // namespace demo
