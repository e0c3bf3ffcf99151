#include "program/views/page_to_come.h"

#include <QLabel>
#include <QVBoxLayout>

#include "program/controls/skin.h"
#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

PageToCome::PageToCome(quint32 name) : name(name), title(new QLabel), note(new QLabel)
{
    auto icon = new QLabel;
    icon->setPixmap(LoadSkinImage(u"Notice.png"_s));
    Theme::setLook(note, Theme::Look::Note);
    auto layout = new QVBoxLayout(this);
    layout->addStretch();
    for (QLabel* label : {icon, title, note}) {
        label->setAlignment(Qt::AlignCenter);
        layout->addWidget(label);
    }
    layout->addStretch();
    ReloadTexts();
}

void PageToCome::ReloadTexts()
{
    title->setText(LoadText(name));
    note->setText(LoadText(1403));
}
