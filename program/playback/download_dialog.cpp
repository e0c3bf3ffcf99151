#include "program/playback/download_dialog.h"

#include <QDir>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>

#include "program/controls/num_edit.h"
#include "program/controls/platform_day.h"
#include "program/controls/texts.h"
#include "program/controls/time_field.h"
#include "support/base/seam.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int usualLimit = 50; ///< MB

void showTime(QDateTimeEdit* edit, const QDateTime& time)
{
    const QDateTime shown = PlatformTime::fromUtc(time);
    edit->setDate(shown.date());
    edit->setTime(shown.time());
}

QDateTime timeOf(const QDateTimeEdit* edit)
{
    return PlatformDay::at(edit->date(), edit->time());
}
} // namespace

CRecFileDownDlg::CRecFileDownDlg(CDunmarrowApp& app, QWidget* parent)
    : CCuDialog(parent),
      app(app),
      files(app.library),
      from(new TimeField<QDateTimeEdit>(u"yyyy-MM-dd HH:mm:ss"_s)),
      to(new TimeField<QDateTimeEdit>(u"yyyy-MM-dd HH:mm:ss"_s)),
      limit(new CNumEdit),
      name(new QLineEdit),
      progress(new QProgressBar),
      note(new QLabel),
      startButton(new QPushButton),
      stopButton(new QPushButton),
      folderButton(new QPushButton)
{
    auto form = new QFormLayout;
    form->setSpacing(8);
    form->setLabelAlignment(Qt::AlignRight);
    const std::pair<quint32, QWidget*> fields[] = {{1104, from}, {1105, to}, {1398, limit}, {1270, name}};
    for (const auto& [text, field] : fields) {
        labels.emplace_back(new QLabel, text);
        form->addRow(labels.back().first, field);
    }
    progress->setTextVisible(false);
    note->setWordWrap(true);
    note->setMinimumHeight(34);
    Theme::setLook(startButton, Theme::Look::MainButton);
    auto buttons = new QHBoxLayout;
    buttons->setSpacing(8);
    buttons->addWidget(folderButton);
    buttons->addStretch();
    buttons->addWidget(stopButton);
    buttons->addWidget(startButton);
    auto column = new QVBoxLayout(this);
    column->setContentsMargins(10, 10, 10, 10);
    column->setSpacing(10);
    column->addLayout(form);
    column->addWidget(progress);
    column->addWidget(note);
    column->addLayout(buttons);
    setFixedWidth(380);

    connect(startButton, &QPushButton::clicked, this, &CRecFileDownDlg::start);
    connect(stopButton, &QPushButton::clicked, &files, &RecordDownload::stop);
    connect(folderButton, &QPushButton::clicked, this, [this] {
        QDir().mkpath(folder());
        if (!openOnDesktop(folder()))
            say(LoadText(1503) + folder(), Theme::Look::Error);
    });
    connect(&files, &RecordDownload::progressed, progress, &QProgressBar::setValue);
    connect(&files, &RecordDownload::ended, this, &CRecFileDownDlg::showEnd);
    ReloadTexts();
}

void CRecFileDownDlg::ReloadTexts()
{
    startButton->setText(LoadText(717));
    stopButton->setText(LoadText(718));
    folderButton->setText(LoadText(1399));
    for (const auto& [label, text] : labels)
        label->setText(LoadText(text));
}

void CRecFileDownDlg::Prepare(const VideoRequest& next, const RecordPlace& source, const QDateTime& begin,
                              const QDateTime& end)
{
    files.stop();
    channel = next;
    place = source;
    setWindowTitle(channel.GUName);
    showTime(from, begin);
    showTime(to, end);
    limit->setText(QString::number(usualLimit));
    name->setText(PlatformTime::fromUtc(Clock::now()).toString(u"yyyy_MM_dd_HH_mm_ss"_s));
    progress->setValue(0);
    say({}, Theme::Look::Note);
    EnableInputs(true);
}

void CRecFileDownDlg::ResetContent()
{
    if (running)
        app.failures.tell([name = channel.GUName] { return fillText(LoadText(2745), {name}); }, 2742);
    files.stop();
    close();
}

QString CRecFileDownDlg::folder() const
{
    return app.settings.DownRecord + u'/' + safeFileName(channel.GUName);
}

void CRecFileDownDlg::start()
{
    RecordDownload::Order order{channel, place, timeOf(from), timeOf(to), limit->text().toInt(), {}, {}};
    if (order.from >= order.to)
        return say(729, Theme::Look::Error);
    if (order.limit < 1)
        return say(1520, Theme::Look::Error);
    if (!QDir().mkpath(folder()))
        return say(LoadText(1519) + folder(), Theme::Look::Error);
    const bool isAvi = app.settings.FileType == RecordFileType::Avi;
    order.path = folder() + u'/' + safeFileName(name->text());
    order.extension = LoadText(isAvi ? 40 : 39);
    order.type = VxPlayFileType(app.settings.FileType);
    progress->setValue(0);
    say({}, Theme::Look::Note);
    if (files.start(order)) {
        running = app.deliveries.begin(fillText(LoadText(2745), {channel.GUName}));
        EnableInputs(false);
    } else {
        say(1228, Theme::Look::Error);
    }
}

void CRecFileDownDlg::showEnd(RecordDownload::End how, VodResult result, const QString& error)
{
    using End = RecordDownload::End;
    running.reset();
    EnableInputs(true);
    switch (how) {
    case End::Complete:
        progress->setValue(progress->maximum());
        return say(1518, Theme::Look::Note);
    case End::Stopped:
        return say(1517, Theme::Look::Note);
    case End::Nothing:
        return say(279, Theme::Look::Note);
    case End::NotWritten:
        return say([error] { return LoadText(1519) + error; }, Theme::Look::Error);
    case End::Failed:
        return say([result] { return LoadText(1228) + u'\n' + LoadText(failureText(result)); },
                   Theme::Look::Error);
    }
}

void CRecFileDownDlg::say(const Words& text, Theme::Look look)
{
    note->setText(text());
    Theme::setLook(note, look);
    if (!isVisible() && look == Theme::Look::Error) // it went on without its window
        app.failures.tell(channel.GUName, text);
}

void CRecFileDownDlg::EnableInputs(bool enabled)
{
    for (QWidget* input : std::initializer_list<QWidget*>{from, to, limit, name, startButton})
        input->setEnabled(enabled);
    stopButton->setEnabled(!enabled);
}
