#pragma once

#include <array>
#include <functional>

#include "program/state/dunmarrow_app.h"
#include "program/views/settings_page.h"

class QComboBox;
class QGridLayout;
class QGroupBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QRadioButton;

/// The operator's general settings. What is chosen with a button takes effect at once; folders, stream, map
/// and the time after which video closes do so when the page is saved.
class CDlgLocalParam : public SettingsPage
{
    Q_OBJECT

public:
    explicit CDlgLocalParam(CDunmarrowApp& app);

    void load() override;
    bool save() override;
    void discard() override { load(); }
    bool mayClose() override;
    void ReloadTexts() override;

private:
    struct Folder
    {
        quint32 name;
        QString SysConfig::*setting;
        QLabel* label;
        QLineEdit* path;
        QPushButton* browse;
        QPushButton* open;
    };
    /// One of two values.
    struct Choice
    {
        quint32 name;
        std::array<quint32, 2> texts;
        std::function<bool()> isFirst;
        std::function<void(bool first)> choose;
        QLabel* label;
        std::array<QRadioButton*, 2> buttons;
    };
    /// What only takes effect when it is saved.
    struct Unsaved
    {
        QStringList folders;
        bool mainStream = false;
        int map = 0;
        int closeAfter = 0;

        friend bool operator==(const Unsaved&, const Unsaved&) = default;
    };

    void addFolder(QGridLayout* grid, quint32 name, QString SysConfig::*setting);
    void addChoice(QGridLayout* grid, quint32 name, std::array<quint32, 2> texts,
                   std::function<bool()> isFirst, std::function<void(bool first)> choose);
    void addSoundChoice(QGridLayout* grid, quint32 name, SoundBit bit);
    void followAlarmSound();
    Unsaved shown() const;
    void browse(const Folder& folder);
    void openFolder(const Folder& folder);
    void tell(Theme::Look look, const QString& text);

    CDunmarrowApp& app;
    QGroupBox* folderGroup;
    QGroupBox* soundGroup;
    std::vector<Folder> folders;
    std::vector<Choice> choices;
    QLabel* mapLabel;
    QComboBox* map;
    QLabel* closeLabel;
    QComboBox* closeAfter;
    QPushButton* saveButton;
    QLabel* status;
    bool mainStream = false; ///< as chosen, not yet saved
    Unsaved stored;          ///< as the page was opened, or saved
};
