#pragma once

#include <array>

#include <QWidget>

#include "program/controls/theme.h"
#include "program/state/dunmarrow_app.h"
#include "program/state/vehicle_message.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QPlainTextEdit;
class QProgressBar;
class QPushButton;

/// Writes messages to vehicles: to whom, the text or one that is kept ready, and where a terminal shows it.
class CDlgSMS : public QWidget
{
    Q_OBJECT

public:
    explicit CDlgSMS(CDunmarrowApp& app);

    /// Who gets the next message. One that is on its way keeps its recipients.
    void SetTargetVehicles(std::vector<VideoRequest> vehicles);
    const std::vector<VideoRequest>& targets() const { return vehicles; }

    /// Puts the keyboard into the text, also before the window is shown.
    void beginWriting();
    /// Whether the keyboard is in the text, where Enter begins a new line.
    bool isWriting() const;
    void ReloadTexts();
    /// The operator has seen what came of the last message.
    void forgetResult();
    /// The user signed out: nothing more is sent or shown.
    void ResetContent();

protected:
    void showEvent(QShowEvent* event) override;

private:
    enum class Change
    {
        Add,
        Replace,
        Delete,
        Clear
    };
    void listPresets(const QStringList& texts);
    void changePresets(Change change);
    void limitText();
    void send();
    void showSending(int done, int all);
    void showResult(const std::vector<VideoRequest>& failed);
    void tell(const QString& text, Theme::Look look);
    void showRight();

    CDunmarrowApp& app;
    VehicleMessage message;
    std::vector<VideoRequest> vehicles;
    int inserted = 0;   ///< where the last change put text,
    int insertedTo = 0; ///< and where it ends

    QPlainTextEdit* names;
    QComboBox* presets;
    QPlainTextEdit* text;
    QLabel* room;
    std::array<QCheckBox*, 3> purposes; ///< by the bits of VehicleMessage::Purpose
    QProgressBar* progress;
    QLabel* status;
    QPushButton* sendButton;
    std::vector<std::pair<QWidget*, quint32>> labels; ///< and their texts
};
