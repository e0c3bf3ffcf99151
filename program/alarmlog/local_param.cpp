/*
 * Builds the settings page and carries values between its controls and app.settings. The
 * constructor creates rows with addFolder and addChoice, which record them in folders and choices;
 * ReloadTexts and load then run over those lists. A click on a radio button runs its choice's
 * function at once, which for the stream only changes mainStream, while the other fields wait for
 * save. The member stored keeps what shown returned at the last load or save, and mayClose
 * compares the two to find unsaved changes.
 */
#include "program/alarmlog/local_param.h"

#include <QButtonGroup>
#include <QComboBox>
#include <QDir>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

#include "program/controls/file_dialog.h"
#include "program/controls/texts.h"
#include "program/controls/unsaved_changes.h"
#include "support/base/seam.h"

using namespace Qt::StringLiterals;

namespace {
QLabel* addLabel(QGridLayout* grid, int row)
{
    auto label = new QLabel;
    grid->addWidget(label, row, 0, Qt::AlignRight | Qt::AlignVCenter);
    return label;
}

QGridLayout* makeGrid()
{
    auto grid = new QGridLayout;
    grid->setSpacing(8);                 // not that of the layout around it
    grid->setColumnMinimumWidth(0, 240); // for the longest label
    grid->setColumnMinimumWidth(1, 110);
    return grid;
}
} // namespace

CDlgLocalParam::CDlgLocalParam(CDunmarrowApp& app)
    : app(app),
      folderGroup(new QGroupBox),
      soundGroup(new QGroupBox),
      map(new QComboBox),
      closeAfter(new QComboBox),
      saveButton(new QPushButton),
      status(new QLabel)
{
    for (QComboBox* box : {map, closeAfter})
        box->setSizeAdjustPolicy(QComboBox::AdjustToContents);

    QGridLayout* folderGrid = makeGrid();
    addFolder(folderGrid, 636, &SysConfig::Capture);
    addFolder(folderGrid, 637, &SysConfig::Record);
    addFolder(folderGrid, 638, &SysConfig::DownRecord);
    addFolder(folderGrid, 639, &SysConfig::DownPicture);
    addFolder(folderGrid, 640, &SysConfig::CutRecord);
    addFolder(folderGrid, 641, &SysConfig::ExportExcel);
    folderGroup->setLayout(folderGrid);

    QGridLayout* videoGrid = makeGrid();
    SysConfig& settings = app.settings;
    addChoice(
        videoGrid, 661, {657, 658}, [this] { return mainStream; },
        [this](bool first) { mainStream = first; });
    addChoice(
        videoGrid, 660, {40, 39}, [&settings] { return settings.FileType == RecordFileType::Avi; },
        [&settings](bool first) { settings.FileType = first ? RecordFileType::Avi : RecordFileType::H264; });
    addChoice(
        videoGrid, 2660, {681, 682}, [&settings] { return settings.AutoCloseVideo; },
        [&settings](bool first) { settings.AutoCloseVideo = first; });
    if (settings.clientMode == ClientMode::Locks) {
        addChoice(
            videoGrid, 523, {672, 673}, [&settings] { return settings.PreviewVideoText; },
            [&settings](bool first) { settings.PreviewVideoText = first; });
    }
    // addLabel opens a new row, so the box that belongs to it goes to rowCount() - 1: with 4 rows
    // the label lands in row 4, rowCount() becomes 5 and the box joins row 4.
    closeLabel = addLabel(videoGrid, videoGrid->rowCount());
    videoGrid->addWidget(closeAfter, videoGrid->rowCount() - 1, 1, 1, 2);
    mapLabel = addLabel(videoGrid, videoGrid->rowCount());
    videoGrid->addWidget(map, videoGrid->rowCount() - 1, 1, 1, 2);
    videoGrid->setColumnStretch(3, 1);

    QGridLayout* soundGrid = makeGrid();
    addSoundChoice(soundGrid, 642, AlarmSoundOn);
    // This has to stay the last choice added, because followAlarmSound finds it as choices.back().
    addSoundChoice(soundGrid, 677, OnLineSoundOn);
    soundGrid->setColumnStretch(3, 1);
    soundGroup->setLayout(soundGrid);

    Theme::setLook(saveButton, Theme::Look::MainButton);
    status->setTextInteractionFlags(Qt::TextSelectableByMouse);
    status->setWordWrap(true); // it may name a long path
    auto foot = new QHBoxLayout;
    foot->addWidget(status, 1);
    foot->addWidget(saveButton);

    auto layout = new QVBoxLayout(this);
    layout->setSpacing(16);
    layout->addWidget(folderGroup);
    layout->addLayout(videoGrid);
    layout->addWidget(soundGroup);
    layout->addStretch();
    layout->addLayout(foot);
    connect(saveButton, &QPushButton::clicked, this, &CDlgLocalParam::save);
    // ReloadTexts fills the two boxes, so it must precede load, which selects in them.
    ReloadTexts();
    load();
}

void CDlgLocalParam::addFolder(QGridLayout* grid, quint32 name, QString SysConfig::*setting)
{
    const int row = grid->rowCount();
    Folder folder{name, setting, addLabel(grid, row), new QLineEdit, new QPushButton, new QPushButton};
    grid->addWidget(folder.path, row, 1);
    grid->addWidget(folder.browse, row, 2);
    grid->addWidget(folder.open, row, 3);
    // The lambdas copy the small Folder; a reference to the element in folders would dangle once
    // the vector grows.
    connect(folder.browse, &QPushButton::clicked, this, [this, folder] { browse(folder); });
    connect(folder.open, &QPushButton::clicked, this, [this, folder] { openFolder(folder); });
    folders.push_back(folder);
}

void CDlgLocalParam::addChoice(QGridLayout* grid, quint32 name, std::array<quint32, 2> texts,
                               std::function<bool()> isFirst, std::function<void(bool first)> choose)
{
    const int row = grid->rowCount();
    Choice choice{name, texts, std::move(isFirst), std::move(choose), addLabel(grid, row), {}};
    auto group = new QButtonGroup(this);
    for (int i = 0; i < 2; ++i) {
        choice.buttons[size_t(i)] = new QRadioButton;
        group->addButton(choice.buttons[size_t(i)], i);
        grid->addWidget(choice.buttons[size_t(i)], row, 1 + i);
    }
    // idClicked comes from a click, not from setChecked, so load neither runs choose nor emits
    // settingsChanged. The function is copied into the lambda because choice itself is moved into
    // choices below.
    connect(group, &QButtonGroup::idClicked, this, [this, take = choice.choose](int id) {
        take(id == 0);
        followAlarmSound();
        emit app.settingsChanged();
    });
    choices.push_back(std::move(choice));
}

void CDlgLocalParam::addSoundChoice(QGridLayout* grid, quint32 name, SoundBit bit)
{
    // The captures refer to the value in app.settings, not to this local name, so they stay valid
    // after the function returns. Only the given bit changes: for a bit of 2, a value of 5 becomes
    // 7 with the first button and 5 again with the second.
    int& sound = app.settings.AlarmSound;
    addChoice(
        grid, name, {672, 673}, [&sound, bit] { return (sound & bit) != 0; },
        [&sound, bit](bool first) { sound = first ? sound | bit : sound & ~bit; });
}

/// The on-line sound is heard only with the alarm sound. What was chosen for it stays.
void CDlgLocalParam::followAlarmSound()
{
    for (QRadioButton* button : choices.back().buttons)
        button->setEnabled(app.settings.AlarmSound & AlarmSoundOn);
}

void CDlgLocalParam::ReloadTexts()
{
    folderGroup->setTitle(LoadText(635));
    soundGroup->setTitle(LoadText(676));
    for (const Folder& folder : folders) {
        folder.label->setText(LoadText(folder.name));
        folder.browse->setText(LoadText(633));
        folder.open->setText(LoadText(634));
    }
    for (const Choice& choice : choices) {
        choice.label->setText(LoadText(choice.name));
        for (size_t i = 0; i < 2; ++i)
            choice.buttons[i]->setText(LoadText(choice.texts[i]));
    }
    closeLabel->setText(LoadText(679));
    mapLabel->setText(LoadText(659));
    saveButton->setText(LoadText(632));
    status->clear();

    // clear() loses the selections, so they are read beforehand. The time is kept by its index, as
    // its eleven items keep their order, and the map by its type.
    const int chosenTime = closeAfter->currentIndex();
    const QVariant chosenMap = map->currentData();
    closeAfter->clear();
    // The index is the stored value: 0 is this item and 3 is the item for three minutes, so load
    // and save use AutoCloseTime as an index directly.
    closeAfter->addItem(LoadText(680));
    for (int minutes = 1; minutes <= 10; ++minutes)
        closeAfter->addItem(QString::number(minutes) + LoadText(888));
    closeAfter->setCurrentIndex(chosenTime);

    constexpr int maps = 8;
    constexpr quint32 firstMap = 662;
    const bool isSingle = app.settings.clientMode == ClientMode::SingleMap;
    map->clear();
    // The eight types have consecutive texts, so type 3 takes text 665. In SingleMap mode only the
    // type in SwitchMap is offered, so a type can differ from its index and is kept as item data.
    for (int type = 0; type < maps; ++type) {
        if (!isSingle || type == app.settings.SwitchMap)
            map->addItem(LoadText(firstMap + quint32(type)), type);
    }
    map->setCurrentIndex(map->findData(chosenMap));
}

void CDlgLocalParam::load()
{
    const SysConfig& settings = app.settings;
    // This comes before the loop over choices, since the stream's isFirst reads mainStream.
    mainStream = settings.StreamType == 0;
    for (const Folder& folder : folders) {
        folder.path->setText(settings.*folder.setting);
        Theme::setLook(folder.path, Theme::Look::Normal);
    }
    for (const Choice& choice : choices)
        choice.buttons[choice.isFirst() ? 0 : 1]->setChecked(true);
    followAlarmSound();
    map->setCurrentIndex(map->findData(settings.SwitchMap));
    // A time outside 0 to 10 matches no item and leaves the box at index -1, which save does not
    // write back.
    closeAfter->setCurrentIndex(settings.AutoCloseTime);
    status->clear();
    stored = shown();
}

bool CDlgLocalParam::save()
{
    // All paths are checked before any folder setting is touched, so a bad third folder cannot
    // leave the first two already changed. The check is on the form only: a folder that does not
    // exist passes, a relative or empty path does not.
    for (const Folder& folder : folders) {
        const bool isFolder = QDir::isAbsolutePath(folder.path->text().trimmed());
        Theme::setLook(folder.path, isFolder ? Theme::Look::Normal : Theme::Look::Error);
        if (!isFolder) {
            folder.path->setFocus();
            tell(Theme::Look::Error, LoadText(1560));
            return false;
        }
    }

    SysConfig& settings = app.settings;
    // cleanPath turns a path such as D:/a//b/../c into D:/a/c; the field keeps the text as typed.
    for (const Folder& folder : folders)
        settings.*folder.setting = QDir::cleanPath(folder.path->text().trimmed());
    // load takes any value but 0 as not the main stream, so a stored 2 would become 1 here.
    settings.StreamType = mainStream ? 0 : 1;
    if (closeAfter->currentIndex() >= 0) // the file may hold a time that is not offered
        settings.AutoCloseTime = closeAfter->currentIndex();
    if (map->currentIndex() >= 0 && settings.SwitchMap != map->currentData().toInt()) {
        settings.SwitchMap = map->currentData().toInt();
        app.map.ApplyMapType(settings.SwitchMap);
    }
    // From here on the page counts as saved, whatever the write below returns.
    stored = shown();
    emit app.settingsChanged();

    // What cannot be written holds until the program ends: an operator whose disk is full must be able to
    // choose folders on another one.
    QString error;
    const bool written = WriteSysConfig(settings, &error);
    tell(written ? Theme::Look::Status : Theme::Look::Error,
         written ? LoadText(488) : LoadText(1407) + error);
    return written;
}

// Takes the texts untrimmed, so even an added space counts as a change. Without a selection, map
// is 0 and closeAfter is -1.
CDlgLocalParam::Unsaved CDlgLocalParam::shown() const
{
    Unsaved now{{}, mainStream, map->currentData().toInt(), closeAfter->currentIndex()};
    for (const Folder& folder : folders)
        now.folders.append(folder.path->text());
    return now;
}

bool CDlgLocalParam::mayClose()
{
    return mayLeave({.question = LoadText(2700),
                     .exist = [this] { return !(shown() == stored); },
                     .keep = [this] { return save(); }});
}

void CDlgLocalParam::browse(const Folder& folder)
{
    CFileDialogExtend dialog(this);
    dialog.setWindowTitle(LoadText(folder.name));
    dialog.setFileMode(QFileDialog::Directory);
    dialog.setOption(QFileDialog::ShowDirsOnly);
    dialog.setDirectory(folder.path->text());
    if (dialog.exec() == QDialog::Accepted && !dialog.selectedFiles().isEmpty())
        folder.path->setText(dialog.selectedFiles().constFirst());
}

void CDlgLocalParam::openFolder(const Folder& folder)
{
    const QString path = folder.path->text().trimmed();
    // A relative path is refused because it would be looked up from the program's working
    // directory. The path is that of the field, saved or not.
    if (!QDir::isAbsolutePath(path) || !QDir(path).exists())
        tell(Theme::Look::Error, LoadText(1562));
    else if (!openOnDesktop(path))
        tell(Theme::Look::Error, LoadText(1563) + path);
}

void CDlgLocalParam::tell(Theme::Look look, const QString& text)
{
    Theme::setLook(status, look);
    status->setText(text);
}
