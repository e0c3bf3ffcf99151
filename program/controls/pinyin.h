#pragma once

#include <QString>

/// The text with every Chinese character replaced by the first letter of its Mandarin reading, in lower case;
/// other characters stay. Lists sort by it and searches match it.
QString GetPinyinInitials(const QString& text);
