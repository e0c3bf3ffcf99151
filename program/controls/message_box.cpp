#include "program/controls/message_box.h"

#include <QApplication>
#include <QDialog>
#include <QGridLayout>
#include <QLabel>
#include <QPointer>
#include <QPushButton>

#include "program/controls/skin.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"

using namespace Qt::StringLiterals;

bool MyMessageBox(const QString& text, const QString& caption, MessageKind kind)
{
    const bool question = kind == MessageKind::Question;
    // Its window may be closed for good while the message waits, and takes it along.
    const QPointer<QDialog> box = new QDialog(QApplication::activeWindow());
    box->setWindowTitle(caption);

    auto icon = new QLabel;
    icon->setPixmap(LoadSkinImage(question ? u"Question.png"_s : u"Notice.png"_s));
    auto message = new QLabel(text);
    message->setTextInteractionFlags(Qt::TextSelectableByMouse);
    const int widest = 420;
    if (message->sizeHint().width() > widest) {
        message->setWordWrap(true);
        message->setFixedWidth(widest);
    }

    auto buttons = new QHBoxLayout;
    buttons->setSpacing(48);
    buttons->addStretch();
    auto ok = new QPushButton(LoadText(37));
    ok->setStyleSheet(question ? u"min-width: 66px"_s : u"min-width: 94px"_s);
    ok->setDefault(true);
    Theme::setLook(ok, Theme::Look::MainButton);
    QObject::connect(ok, &QPushButton::clicked, box, &QDialog::accept);
    buttons->addWidget(ok);
    if (question) {
        auto cancel = new QPushButton(LoadText(38));
        cancel->setStyleSheet(u"min-width: 66px"_s);
        QObject::connect(cancel, &QPushButton::clicked, box, &QDialog::reject);
        buttons->addWidget(cancel);
    }
    buttons->addStretch();

    auto layout = new QGridLayout(box);
    layout->setContentsMargins(16, 24, 24, 12);
    layout->setVerticalSpacing(24);
    layout->addWidget(icon, 0, 0, Qt::AlignTop);
    layout->addWidget(message, 0, 1);
    layout->addLayout(buttons, 1, 0, 1, 2);
    layout->setColumnMinimumWidth(1, 260);
    layout->setSizeConstraint(QLayout::SetFixedSize);

    const bool accepted = box->exec() == QDialog::Accepted;
    delete box;
    return accepted;
}
