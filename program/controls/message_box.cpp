#include "program/controls/message_box.h"

#include <QApplication>
#include <QDialog>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

#include "program/controls/skin.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"

using namespace Qt::StringLiterals;

bool MyMessageBox(const QString& text, const QString& caption, MessageKind kind)
{
    const bool question = kind == MessageKind::Question;
    QDialog box(QApplication::activeWindow());
    box.setWindowTitle(caption);

    auto icon = new QLabel;
    icon->setPixmap(LoadSkinImage(question ? u"Question.png"_s : u"Notice.png"_s));
    auto message = new QLabel(text);
    message->setTextFormat(Qt::PlainText);
    message->setTextInteractionFlags(Qt::TextSelectableByMouse);
    // Long lines wrap, short ones don't make the box narrow.
    message->setWordWrap(message->sizeHint().width() > 420);
    if (message->wordWrap())
        message->setMinimumWidth(420);

    auto buttons = new QHBoxLayout;
    buttons->setSpacing(48);
    buttons->addStretch();
    const auto addButton = [&](quint32 textNumber, int width, auto answer) {
        auto button = new QPushButton(LoadText(textNumber));
        button->setMinimumWidth(width);
        QObject::connect(button, &QPushButton::clicked, &box, answer);
        buttons->addWidget(button);
        return button;
    };
    QPushButton* ok = addButton(37, question ? 92 : 120, &QDialog::accept);
    Theme::setLook(ok, Theme::Look::MainButton);
    ok->setDefault(true);
    if (question)
        addButton(38, 92, &QDialog::reject);
    buttons->addStretch();

    auto layout = new QGridLayout(&box);
    layout->setContentsMargins(16, 24, 24, 12);
    layout->setHorizontalSpacing(8);
    layout->setVerticalSpacing(24);
    layout->addWidget(icon, 0, 0, Qt::AlignTop);
    layout->addWidget(message, 0, 1);
    layout->addLayout(buttons, 1, 0, 1, 2);
    layout->setColumnStretch(1, 1);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    box.setMinimumWidth(340);
    return box.exec() == QDialog::Accepted;
}
