/*
 * Builds a modal dialog from a text and a list of answers and waits for it to end. show numbers
 * the buttons from 1 and returns the one pressed; the two functions at the end turn that number
 * into their own result, so the order of the answers carries their meaning.
 */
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

namespace {
/// The number of the button that was pressed, counted from 1; 0 when the message was dismissed. The first one
/// is the main button.
int show(const QString& text, const QString& caption, const QStringList& answers)
{
    const bool question = answers.size() > 1;
    // Its window may be closed for good while the message waits, and takes it along.
    const QPointer<QDialog> box = new QDialog(QApplication::activeWindow());
    box->setWindowTitle(caption);

    auto icon = new QLabel;
    icon->setPixmap(LoadSkinImage(question ? u"Question.png"_s : u"Notice.png"_s));
    auto message = new QLabel(text);
    message->setTextInteractionFlags(Qt::TextSelectableByMouse);
    const int widest = 420;
    // Shorter texts keep their own width; one of 600 pixels is wrapped at 420.
    if (message->sizeHint().width() > widest) {
        message->setWordWrap(true);
        message->setFixedWidth(widest);
    }

    auto buttons = new QHBoxLayout;
    buttons->setSpacing(48);
    buttons->addStretch();
    for (int number = 1; number <= answers.size(); ++number) {
        auto button = new QPushButton(answers[number - 1]);
        button->setStyleSheet(question ? u"min-width: 66px"_s : u"min-width: 94px"_s);
        button->setDefault(number == 1);
        if (number == 1)
            Theme::setLook(button, Theme::Look::MainButton);
        // done ends exec below, which returns this number.
        QObject::connect(button, &QPushButton::clicked, box, [box, number] { box->done(number); });
        buttons->addWidget(button);
    }
    buttons->addStretch();

    auto layout = new QGridLayout(box);
    layout->setContentsMargins(16, 24, 24, 12);
    layout->setVerticalSpacing(24);
    layout->addWidget(icon, 0, 0, Qt::AlignTop);
    layout->addWidget(message, 0, 1);
    layout->addLayout(buttons, 1, 0, 1, 2);
    layout->setColumnMinimumWidth(1, 260);
    // The dialog takes the size its contents need and cannot be resized.
    layout->setSizeConstraint(QLayout::SetFixedSize);

    const int answer = box->exec();
    // Null if the window took the box along; deleting null does nothing.
    delete box;
    return answer;
}
} // namespace

bool MyMessageBox(const QString& text, const QString& caption, MessageKind kind)
{
    QStringList answers(LoadText(37));
    if (kind == MessageKind::Question)
        answers += LoadText(38);
    // Dismissing gives 0 and the second button 2, so both come out as false.
    return show(text, caption, answers) == 1;
}

Leaving askAboutChanges(const QString& question, const QString& keep, const QString& drop)
{
    // Indexed by the number from show: 0 for dismissed, 1 for keep, 2 for drop. The order has to
    // match that of the buttons.
    const Leaving answers[] = {Leaving::Stay, Leaving::Keep, Leaving::Drop};
    return answers[show(question, LoadText(613), {keep, drop})];
}
