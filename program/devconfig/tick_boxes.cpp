#include "program/devconfig/tick_boxes.h"

#include <QCheckBox>
#include <QGridLayout>

namespace {
constexpr int columns = 4;

quint32 bitOf(int number)
{
    return 1U << (number - 1);
}
} // namespace

TickBoxes::TickBoxes(ValueForm& form, quint32 allText) : grid(new QGridLayout(this))
{
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setColumnStretch(columns, 1);
    if (allText == 0)
        return;
    all = new QCheckBox;
    grid->addWidget(all, 0, 0, 1, -1);
    form.setTextOf(all, allText);
    connect(all, &QCheckBox::clicked, this, [this](bool ticked) {
        for (const auto& [number, box] : boxes)
            box->setChecked(ticked);
    });
}

void TickBoxes::setNumbers(std::vector<int> numbers, const QString& prefix)
{
    std::erase_if(numbers, [](int number) { return number < 1 || number > 32; });
    if (std::ranges::equal(boxes, numbers, {}, &std::pair<int, QCheckBox*>::first)) {
        for (const auto& [number, box] : boxes)
            box->setText(prefix + QString::number(number));
        return;
    }
    const quint32 before = ticked();
    for (const auto& [number, box] : boxes)
        delete box;
    boxes.clear();
    for (const int number : numbers) {
        const int index = int(boxes.size());
        auto box = new QCheckBox(prefix + QString::number(number));
        grid->addWidget(box, 1 + index / columns, index % columns);
        connect(box, &QCheckBox::clicked, this, [this](bool) {
            if (all)
                all->setChecked(false);
        });
        boxes.emplace_back(number, box);
    }
    setTicked(before);
}

quint32 TickBoxes::ticked() const
{
    quint32 bits = others;
    for (const auto& [number, box] : boxes)
        bits |= box->isChecked() ? bitOf(number) : 0;
    return bits;
}

void TickBoxes::setTicked(quint32 bits)
{
    others = bits;
    for (const auto& [number, box] : boxes) {
        box->setChecked(bits & bitOf(number));
        others &= ~bitOf(number);
    }
    if (all)
        all->setChecked(false);
}
