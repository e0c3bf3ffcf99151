#pragma once

#include <QLineEdit>

/// A field that takes only numbers, or only some texts. What is set by the program itself may be anything.
class CNumEdit : public QLineEdit
{
    Q_OBJECT

public:
    enum class Format
    {
        Decimal, ///< "0.25" or "12", without a sign
        Integer, ///< digits, the first of which is no 0
        Count,   ///< the same, or 0
        Name,    ///< a text whose longest is counted in characters
        Text     ///< the longest is counted in bytes of the platform's code page
    };

    /// Integers of up to 10 digits.
    explicit CNumEdit(QWidget* parent = nullptr);

    /// Texts can do without one character.
    void SetFormat(Format format, int longest, QChar refused = {});
};
