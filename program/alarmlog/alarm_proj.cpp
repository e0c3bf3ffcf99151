/*
 * Lets the user edit one alarm project in a dialog. The constructor copies the project and fills
 * the fields from it; confirm() checks the name and only then writes the fields to the copy, which
 * project() hands out. After a cancel the copy is still as it was given. A test for taken names
 * has to be set with refuse() before the dialog runs.
 */
#include "program/alarmlog/alarm_proj.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "program/controls/texts.h"
#include "support/base/seam.h"
#include "support/base/text.h"

namespace {
QCheckBox* addCheck(QLayout* layout, quint32 text, bool checked)
{
    auto box = new QCheckBox(LoadText(text));
    box->setChecked(checked);
    layout->addWidget(box);
    return box;
}
} // namespace

CAlarmProj::CAlarmProj(const ALARM_PROJECT& project, QWidget* parent)
    : CCuDialog(parent), edited(project), name(new QLineEdit(project.ProName))
{
    setWindowTitle(LoadText(469));
    auto nameRow = new QHBoxLayout;
    nameRow->addWidget(new QLabel(LoadText(1256)));
    nameRow->addWidget(name, 1);

    auto reactions = new QVBoxLayout;
    onMap = addCheck(reactions, 1257, project.Locked);
    sound = addCheck(reactions, 1258, project.nSound);
    notice = addCheck(reactions, 1268, project.nAlarm);

    auto video = new QGroupBox(LoadText(1259));
    auto videoLayout = new QVBoxLayout(video);
    openVideo = addCheck(videoLayout, 1260, project.nOpenVideo);
    record = addCheck(videoLayout, 1261, project.nRecord);
    auto channelRow = new QHBoxLayout;
    channelRow->addWidget(new QLabel(LoadText(1262)));
    // The four channels take the consecutive texts 1263 to 1266, and box i stands for WndShow[i].
    for (size_t i = 0; i < channels.size(); ++i)
        channels[i] = addCheck(channelRow, quint32(1263 + i), project.WndShow[i]);
    videoLayout->addLayout(channelRow);

    auto ok = new QPushButton(LoadText(1267));
    Theme::setLook(ok, Theme::Look::MainButton);
    auto cancel = new QPushButton(LoadText(894));
    auto buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(cancel);
    buttons->addWidget(ok);
    connect(ok, &QPushButton::clicked, this, &CAlarmProj::confirm);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);

    auto layout = new QVBoxLayout(this);
    layout->setSpacing(16);
    layout->addLayout(nameRow);
    layout->addLayout(reactions);
    layout->addWidget(video);
    layout->addLayout(buttons);
    layout->setSizeConstraint(QLayout::SetFixedSize);
}

void CAlarmProj::LockName()
{
    name->setEnabled(false);
}

void CAlarmProj::confirm()
{
    // The limit applies to the bytes in GBK, not to characters: a name of three Chinese characters
    // and two digits counts 3 * 2 + 2 = 8.
    const qsizetype length = toGbk(name->text()).size();
    const bool taken = isNameTaken && isNameTaken(name->text());
    if (length == 0 || length > AlarmSet::LongestName || taken) {
        // An empty name gets the message about length, even if the test calls it taken.
        showMessage(LoadText(taken && length ? 1254 : 1213), LoadText(1209), MessageKind::Notice);
        return;
    }
    // Written into the copy of the given project, so that members without a field here keep their
    // values.
    edited.ProName = name->text();
    edited.Locked = onMap->isChecked();
    edited.nSound = sound->isChecked();
    edited.nAlarm = notice->isChecked();
    edited.nOpenVideo = openVideo->isChecked();
    edited.nRecord = record->isChecked();
    for (size_t i = 0; i < channels.size(); ++i)
        edited.WndShow[i] = channels[i]->isChecked();
    accept();
}
