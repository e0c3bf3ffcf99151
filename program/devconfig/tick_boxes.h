#pragma once

#include <vector>

#include "program/devconfig/value_form.h"

/// A box for each of several numbered things of a device, such as its cameras.
class TickBoxes : public QWidget
{
    Q_OBJECT

public:
    /// With a text, there is one more box that ticks all others.
    explicit TickBoxes(ValueForm& form, quint32 allText = 0);

    /// Each stands behind the prefix. Only 1 to 32 get a box.
    void setNumbers(std::vector<int> numbers, const QString& prefix);

    /// Bit n - 1 stands for number n. Those without a box stay as they were set.
    quint32 ticked() const;
    void setTicked(quint32 bits);

private:
    QCheckBox* all = nullptr;
    QGridLayout* grid;
    std::vector<std::pair<int, QCheckBox*>> boxes;
    quint32 others = 0;
};
