#pragma once

#include <array>
#include <list>
#include <set>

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

    /// Begins a message to these; what was written to them, but has not reached them all, is there again.
    void writeTo(std::vector<VideoRequest> vehicles);
    /// Others get the message that is being written. One that is on its way keeps its recipients.
    void SetTargetVehicles(std::vector<VideoRequest> vehicles);
    const std::vector<VideoRequest>& targets() const { return draft->vehicles; }

    /// Puts the keyboard into the text, also before the window is shown.
    void beginWriting();
    /// Whether the keyboard is in the text, where Enter begins a new line.
    bool isWriting() const;
    void ReloadTexts();
    /// The operator has seen what came of the last message.
    void forgetResult();
    /// The window closes.
    void putAside();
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
    /// What the operator has written.
    struct Draft
    {
        std::vector<VideoRequest> vehicles;
        QString text;
        QString sentText;           ///< as it was sent last,
        std::set<DeviceId> reached; ///< and who has it, once it is no more on its way

        bool hasReachedAll() const;
    };
    void takeUp(Draft& next);
    void showText(const QString& written);
    void forgetDrafts();
    void listPresets(const QStringList& texts);
    void changePresets(Change change);
    void onTextChanged();
    void limitText();
    void send();
    void showSending(int done, int all);
    void showResult(const std::vector<VideoRequest>& failed, const std::vector<VideoRequest>& unknown);
    void tell(const QString& text, Theme::Look look);
    void showRight();

    CDunmarrowApp& app;
    VehicleMessage message;
    std::list<Draft> drafts;
    Draft* draft;             ///< the one in the window, also while that is closed
    Draft* sending = nullptr; ///< the one that is on its way
    int inserted = 0;         ///< where the last change put text,
    int insertedTo = 0;       ///< and where it ends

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
