#include "program/controls/record_ctrl.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

#include "program/controls/texts.h"

CRecordCtrl::CRecordCtrl() : CCuDialog(nullptr, Place::Page), sizeLabel(new QLabel), size(new QComboBox)
{
    auto layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    for (const Move move : {First, Previous, Next, Last}) {
        auto button = new QPushButton;
        connect(button, &QPushButton::clicked, this, [this, move] { emit pressed(move); });
        layout->addWidget(button);
        buttons.emplace_back(move, button);
    }
    layout->addSpacing(16);
    layout->addWidget(sizeLabel);
    layout->addWidget(size);
    for (int rows = 100; rows <= 500; rows += 100)
        size->addItem(QString::number(rows), rows);
    ReloadTexts();
}

void CRecordCtrl::EnableButtons(int moves)
{
    for (const auto& [move, button] : buttons)
        button->setEnabled(moves & move);
}

int CRecordCtrl::pageSize() const
{
    return size->currentData().toInt();
}

void CRecordCtrl::ReloadTexts()
{
    quint32 text = 1360;
    for (const auto& [move, button] : buttons)
        button->setText(LoadText(text++));
    sizeLabel->setText(LoadText(text));
}
