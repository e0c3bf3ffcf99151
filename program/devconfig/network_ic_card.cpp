#include "program/devconfig/network_ic_card.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "program/controls/num_edit.h"
#include "program/controls/texts.h"
#include "program/devconfig/network_lock.h"

using namespace Qt::StringLiterals;

// --- The locks of a card ---

CNetworkSubICCard::CNetworkSubICCard(QWidget* parent)
    : CCuDialog(parent, Place::Page), all(new QCheckBox), okButton(new QPushButton)
{
    auto grid = new QGridLayout(this);
    constexpr int inRow = 4;
    for (int i = 0; i < int(locks.size()); ++i) {
        locks[size_t(i)] = new QCheckBox;
        grid->addWidget(locks[size_t(i)], i / inRow, i % inRow);
        connect(locks[size_t(i)], &QCheckBox::clicked, this, &CNetworkSubICCard::tell);
    }
    grid->addWidget(all, inRow, 0);
    grid->addWidget(okButton, inRow, inRow - 1);
    connect(all, &QCheckBox::clicked, this, [this](bool on) {
        for (QCheckBox* lock : locks)
            lock->setChecked(on);
        tell();
    });
    connect(okButton, &QPushButton::clicked, this, &QWidget::hide);
    ReloadTexts();
    hide();
}

void CNetworkSubICCard::tell()
{
    QString list;
    for (const QCheckBox* lock : locks)
        list += lock->isChecked() ? u'1' : u'0';
    emit changed(list);
}

void CNetworkSubICCard::ReloadTexts()
{
    for (size_t i = 0; i < locks.size(); ++i)
        locks[i]->setText(lockName(i));
    all->setText(LoadText(1006));
    okButton->setText(LoadText(37));
}

void CNetworkSubICCard::edit(const QString& list)
{
    for (qsizetype i = 0; i < qsizetype(locks.size()); ++i)
        locks[size_t(i)]->setChecked(i < list.size() && list[i] != u'0');
    all->setChecked(false);
    show();
}

// --- The cards ---

CNetworkICCard::CNetworkICCard(CDunmarrowApp& app)
    : ParamPage(app, 766, GetICCard, SetICCard), editor(new CNetworkSubICCard(this))
{
    constexpr int longestId = 8;
    auto table = new QWidget;
    auto grid = new QGridLayout(table);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setHorizontalSpacing(16);
    grid->setColumnStretch(4, 1);
    for (int column = 1; column <= 2; ++column) {
        auto heading = new QLabel;
        Theme::setLook(heading, Theme::Look::Note);
        grid->addWidget(heading, 0, column);
        form.setTextOf(heading, column == 1 ? 1119 : 1120);
    }
    for (size_t card = 0; card < rows.size(); ++card) {
        auto id = new CNumEdit;
        id->SetFormat(CNumEdit::Format::Text, longestId);
        Row& row = rows[card];
        row = {new QCheckBox, id, new QLineEdit, new QPushButton, false, {}};
        row.list->setEnabled(false); // the editor changes it
        int column = 0;
        for (QWidget* control : std::initializer_list<QWidget*>{row.used, row.id, row.list, row.edit})
            grid->addWidget(control, int(card) + 1, column++);
        form.setTextOf(row.edit, 1121);
        connect(row.used, &QCheckBox::toggled, row.id, &QWidget::setEnabled);
        connect(row.used, &QCheckBox::toggled, row.edit, &QWidget::setEnabled);
        connect(row.used, &QCheckBox::toggled, editor, [this, card](bool isUsed) {
            if (!isUsed && card == editedCard)
                editor->hide();
        });
        connect(row.edit, &QPushButton::clicked, this, [this, card] {
            editedCard = card;
            editor->edit(rows[card].list->text());
        });
        form.addValue([this, card] { showCard(card); }, [this, card] { takeCard(card); });
    }
    form.addRow(0, table);
    form.addRow(0, editor);
    connect(editor, &CNetworkSubICCard::changed, this,
            [this](const QString& list) { rows[editedCard].list->setText(list); });
    ReloadTexts();
}

void CNetworkICCard::ReloadTexts()
{
    ParamPage::ReloadTexts();
    for (size_t card = 0; card < rows.size(); ++card)
        rows[card].used->setText(LoadText(1118) + QString::number(card + 1));
}

void CNetworkICCard::valuesShown()
{
    editor->hide();
}

/// A card that is used needs a number, except where the device itself told none.
bool CNetworkICCard::check()
{
    bool isGood = true;
    for (size_t card = 0; card < rows.size(); ++card) {
        const QString id = rows[card].id->text();
        const ICCardEntry& held = told()[card];
        const bool hasNumber = id.count(u'0') < id.size() || (!held.isFree() && id == held.ICCardID);
        const bool isRight = hasNumber || !rows[card].used->isChecked();
        Theme::setLook(rows[card].id, isRight ? Theme::Look::Normal : Theme::Look::Error);
        isGood = isGood && isRight;
    }
    return isGood;
}

void CNetworkICCard::hideEvent(QHideEvent* event)
{
    ParamPage::hideEvent(event);
    editor->hide();
}

void CNetworkICCard::showCard(size_t card)
{
    Row& row = rows[card];
    row.shown = values[card];
    const auto& [id, list] = row.shown;
    row.wasUsed = !row.shown.isFree();
    row.id->setText(id);
    Theme::setLook(row.id, Theme::Look::Normal);
    row.list->setText(list);
    row.used->setChecked(row.wasUsed);
    row.id->setEnabled(row.wasUsed);
    row.edit->setEnabled(row.wasUsed);
}

void CNetworkICCard::takeCard(size_t card)
{
    Row& row = rows[card];
    const bool isUsed = row.used->isChecked();
    const ICCardEntry now{row.id->text(), row.list->text()};
    if (isUsed == row.wasUsed && now == row.shown)
        return;
    values[card] = isUsed ? now : ICCardEntry();
    row.wasUsed = isUsed;
    row.shown = now;
}
