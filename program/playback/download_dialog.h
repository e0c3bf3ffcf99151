#pragma once

#include "program/controls/cu_dialog.h"
#include "program/state/dunmarrow_app.h"
#include "program/state/record_download.h"

class CNumEdit;
class QDateTimeEdit;
class QLabel;
class QLineEdit;
class QProgressBar;
class QPushButton;

/// Saves a span of a channel's recordings in files, and splits them at a size.
class CRecFileDownDlg : public CCuDialog
{
    Q_OBJECT

public:
    CRecFileDownDlg(CDunmarrowApp& app, QWidget* parent);

    /// Ends a download that runs, and offers this span.
    void Prepare(const VideoRequest& channel, const RecordPlace& place, const QDateTime& from,
                 const QDateTime& to);
    const RecordDownload& download() const { return files; }

    void ReloadTexts() override;
    /// The next user does not go on with it.
    void ResetContent() override;

private:
    void start();
    void showEnd(RecordDownload::End how, VodResult result, const QString& error);
    void say(const Words& text, Theme::Look look);
    void EnableInputs(bool enabled);
    QString folder() const;

    CDunmarrowApp& app;
    RecordDownload files;
    std::shared_ptr<void> running; ///< while it is
    VideoRequest channel;
    RecordPlace place;

    QDateTimeEdit* from;
    QDateTimeEdit* to;
    CNumEdit* limit;
    QLineEdit* name;
    QProgressBar* progress;
    QLabel* note;
    QPushButton* startButton;
    QPushButton* stopButton;
    QPushButton* folderButton;
    std::vector<std::pair<QLabel*, quint32>> labels;
};
