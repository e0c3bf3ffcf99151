/*
 * Restricts what can be typed into a line edit. SetFormat gives the field a FormatValidator, which
 * judges the whole text at each change and knows nothing between accepted and refused. So the
 * beginnings of a valid text have to be valid as well, the empty one included.
 */
#include "program/controls/num_edit.h"

#include <QRegularExpression>
#include <QValidator>

#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
class FormatValidator : public QValidator
{
public:
    FormatValidator(CNumEdit::Format format, int longest, QChar refused, QObject* parent)
        : QValidator(parent), format(format), longest(longest), refused(refused)
    {
    }

    State validate(QString& text, int&) const override { return accepts(text) ? Acceptable : Invalid; }

private:
    bool accepts(const QString& text) const
    {
        // "0.25" is typed by way of "0", "0." and "0.2", which all match; "05" is refused.
        static const QRegularExpression decimal(uR"(^((0|[1-9][0-9]*)(\.[0-9]*)?)?$)"_s);
        static const QRegularExpression integer(u"^([1-9][0-9]*)?$"_s);
        static const QRegularExpression count(u"^(0|[1-9][0-9]*)?$"_s);
        const bool isFree = refused.isNull() || !text.contains(refused);
        switch (format) {
        case CNumEdit::Format::Decimal:
            return text.size() <= longest && decimal.match(text).hasMatch();
        case CNumEdit::Format::Integer:
            return text.size() <= longest && integer.match(text).hasMatch();
        case CNumEdit::Format::Count:
            return text.size() <= longest && count.match(text).hasMatch();
        case CNumEdit::Format::Name:
            return text.size() <= longest && isFree;
        case CNumEdit::Format::Text:
            // A Chinese character takes two bytes in GBK, so a longest of 6 has room for three.
            return toGbk(text).size() <= longest && isFree;
        }
        return false;
    }

    const CNumEdit::Format format;
    const int longest;
    const QChar refused;
};
} // namespace

CNumEdit::CNumEdit(QWidget* parent) : QLineEdit(parent)
{
    SetFormat(Format::Integer, 10);
}

void CNumEdit::SetFormat(Format format, int longest, QChar refused)
{
    const QValidator* before = validator();
    setValidator(new FormatValidator(format, longest, refused, this));
    // Deleted last, so that the field never holds a validator that is gone; at the first call
    // there is none.
    delete before;
}
