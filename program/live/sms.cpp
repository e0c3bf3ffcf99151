#include "program/live/sms.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QScrollArea>
#include <QTextBlock>

#include "program/controls/texts.h"
#include "program/state/message_presets.h"
#include "program/state/rights.h"
#include "support/base/seam.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
void notice(quint32 text)
{
    showMessage(LoadText(text), LoadText(1209), MessageKind::Notice);
}

/// The first of them, and how many there are besides.
QString namesOf(const std::vector<VideoRequest>& vehicles, size_t most)
{
    QString list;
    for (size_t i = 0; i < std::min(most, vehicles.size()); ++i)
        list += vehicles[i].PUName + u';';
    if (vehicles.size() > most)
        list += fillText(LoadText(1951), {int(vehicles.size() - most)});
    return list;
}

std::set<DeviceId> idsOf(const std::vector<VideoRequest>& vehicles)
{
    std::set<DeviceId> all;
    for (const VideoRequest& vehicle : vehicles)
        all.insert(vehicle.PUID);
    return all;
}

/// Takes no more of what is pasted than could ever have room: to lay out megabytes would hold the window.
class MessageEdit : public QPlainTextEdit
{
protected:
    void insertFromMimeData(const QMimeData* source) override
    {
        const QString text = source->text();
        if (text.size() <= LongestMessage)
            return QPlainTextEdit::insertFromMimeData(source);
        const bool cutsOne = text[LongestMessage - 1].isHighSurrogate();
        QMimeData start;
        start.setText(text.first(LongestMessage - cutsOne));
        QPlainTextEdit::insertFromMimeData(&start);
    }
};
} // namespace

CDlgSMS::CDlgSMS(CDunmarrowApp& app)
    : app(app),
      message(app.library, app.deliveries),
      draft(&drafts.emplace_back()),
      names(new QPlainTextEdit),
      presets(new QComboBox),
      text(new MessageEdit),
      room(new QLabel),
      progress(new QProgressBar),
      status(new QLabel),
      sendButton(new QPushButton)
{
    const auto label = [this](quint32 text) {
        auto made = new QLabel;
        labels.emplace_back(made, text);
        return made;
    };
    const auto button = [this](quint32 text, auto onClick) {
        auto made = new QPushButton;
        labels.emplace_back(made, text);
        connect(made, &QPushButton::clicked, this, onClick);
        return made;
    };
    names->setReadOnly(true);
    names->setFixedHeight(44);
    names->setWordWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    text->setMinimumHeight(96);
    text->setTabChangesFocus(true);
    presets->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    presets->setMinimumContentsLength(20);
    // Nothing moves while a message is sent, or when many vehicles failed.
    progress->setTextVisible(false);
    QSizePolicy kept = progress->sizePolicy();
    kept.setRetainSizeWhenHidden(true);
    progress->setSizePolicy(kept);
    progress->hide();
    auto result = new QScrollArea;
    result->setWidget(status);
    result->setWidgetResizable(true);
    result->setFrameShape(QFrame::NoFrame);
    result->setFixedHeight(3 * status->fontMetrics().lineSpacing());
    status->setAlignment(Qt::AlignLeft | Qt::AlignTop);
    status->setWordWrap(true);
    status->setTextInteractionFlags(Qt::TextSelectableByMouse);
    Theme::setLook(room, Theme::Look::Note);
    Theme::setLook(sendButton, Theme::Look::MainButton);

    auto presetRow = new QHBoxLayout;
    presetRow->addWidget(presets, 1);
    for (const auto& [text, change] : {std::pair<quint32, Change>{1048, Change::Add},
                                       {1049, Change::Replace},
                                       {1050, Change::Delete},
                                       {1047, Change::Clear}})
        presetRow->addWidget(button(text, [this, change = change] { changePresets(change); }));
    auto textRow = new QHBoxLayout;
    textRow->addWidget(room, 1);
    QPushButton* clear = button(1047, [this] { text->clear(); });
    textRow->addWidget(clear);
    auto purposeRow = new QHBoxLayout;
    purposeRow->setSpacing(24);
    for (size_t i = 0; i < purposes.size(); ++i) {
        purposes[i] = new QCheckBox;
        purposes[i]->setChecked(i == 0);
        labels.emplace_back(purposes[i], quint32(1064 + i));
        purposeRow->addWidget(purposes[i]);
    }
    purposeRow->addStretch();
    auto sendRow = new QHBoxLayout;
    sendRow->addWidget(result, 1);
    sendRow->addWidget(sendButton, 0, Qt::AlignTop);

    auto layout = new QGridLayout(this);
    QLabel* namesLabel = label(1043);
    QLabel* textLabel = label(1045);
    for (QLabel* besideLines : {namesLabel, textLabel})
        besideLines->setContentsMargins(0, 5, 0, 0); // level with the first line
    layout->addWidget(namesLabel, 0, 0, Qt::AlignTop | Qt::AlignRight);
    layout->addWidget(names, 0, 1);
    layout->addWidget(label(1044), 1, 0, Qt::AlignRight);
    layout->addLayout(presetRow, 1, 1);
    layout->addWidget(textLabel, 2, 0, Qt::AlignTop | Qt::AlignRight);
    layout->addWidget(text, 2, 1);
    layout->addLayout(textRow, 3, 1);
    layout->addWidget(label(1063), 4, 0, Qt::AlignRight);
    layout->addLayout(purposeRow, 4, 1);
    layout->addWidget(progress, 5, 1);
    layout->addLayout(sendRow, 6, 1);
    layout->setRowStretch(2, 1);
    // Whoever leaves the text by Tab wouldn't want a key to empty it.
    setTabOrder(sendButton, clear);

    connect(presets, &QComboBox::activated, this,
            [this](int index) { showText(presets->itemData(index).toString()); });
    connect(text->document(), &QTextDocument::contentsChange, this, [this](int position, int, int added) {
        inserted = position;
        insertedTo = position + added;
    });
    connect(text, &QPlainTextEdit::textChanged, this, &CDlgSMS::onTextChanged);
    connect(sendButton, &QPushButton::clicked, this,
            [this] { message.isRunning() ? message.cancel() : send(); });
    connect(&message, &VehicleMessage::progress, this, &CDlgSMS::showSending);
    connect(&message, &VehicleMessage::finished, this, &CDlgSMS::showResult);
    ReloadTexts();
}

void CDlgSMS::ReloadTexts()
{
    for (const auto& [widget, text] : labels)
        widget->setProperty("text", LoadText(text));
    sendButton->setText(LoadText(message.isRunning() ? 38 : 1052));
    limitText(); // tells how much room is left
}

void CDlgSMS::ResetContent()
{
    message.cancel();
    putAside();
    drafts.remove_if([this](const Draft& other) { return &other != draft; });
    tell({}, Theme::Look::Normal);
}

void CDlgSMS::SetTargetVehicles(std::vector<VideoRequest> recipients)
{
    constexpr size_t mostNames = 200; // thousands would take long to lay out
    draft->vehicles = std::move(recipients);
    names->setPlainText(namesOf(draft->vehicles, mostNames));
}

void CDlgSMS::writeTo(std::vector<VideoRequest> recipients)
{
    const std::set<DeviceId> wanted = idsOf(recipients);
    if (wanted != idsOf(draft->vehicles)) {
        putAside();
        const auto earlier =
            std::ranges::find_if(drafts, [&](const Draft& other) { return idsOf(other.vehicles) == wanted; });
        if (earlier != drafts.end())
            takeUp(*earlier);
    }
    SetTargetVehicles(std::move(recipients));
}

/// The window shows a new one, to nobody yet.
void CDlgSMS::putAside()
{
    takeUp(drafts.emplace_back());
}

void CDlgSMS::takeUp(Draft& next)
{
    draft = &next;
    showText(QString(next.text));
    SetTargetVehicles(next.vehicles);
    forgetDrafts();
}

/// The operator goes on writing at its end.
void CDlgSMS::showText(const QString& written)
{
    text->setPlainText(written);
    text->moveCursor(QTextCursor::End);
}

bool CDlgSMS::Draft::hasReachedAll() const
{
    return text == sentText && std::ranges::includes(reached, idsOf(vehicles));
}

/// Those that nobody needs any more.
void CDlgSMS::forgetDrafts()
{
    drafts.remove_if([this](const Draft& other) {
        return &other != draft && &other != sending && (other.hasReachedAll() || other.text.isEmpty());
    });
}

void CDlgSMS::beginWriting()
{
    text->setFocus();
}

bool CDlgSMS::isWriting() const
{
    return text->hasFocus();
}

// --- The text ---

void CDlgSMS::onTextChanged()
{
    limitText();
    draft->text = text->toPlainText();
}

/// Takes back as much of what was typed or pasted last as has no room.
void CDlgSMS::limitText()
{
    const QString written = text->toPlainText();
    const qsizetype spare = LongestMessage - messageBytes(written).size();
    if (spare < 0) {
        const int end = std::min(insertedTo, int(written.size()));
        int kept = inserted;
        qsizetype left = spare + messageBytes(written.sliced(inserted, end - inserted)).size();
        while (kept < end) {
            const int width = written[kept].isHighSurrogate() && kept + 1 < end ? 2 : 1;
            left -= messageBytes(written.sliced(kept, width)).size();
            if (left < 0)
                break;
            kept += width;
        }
        QTextCursor cursor(text->document());
        cursor.joinPreviousEditBlock();
        cursor.setPosition(kept);
        cursor.setPosition(end, QTextCursor::KeepAnchor);
        cursor.removeSelectedText();
        cursor.endEditBlock();
        return; // the text has changed once more
    }
    room->setText(LoadText(1053) + QString::number(spare) + LoadText(1054));
}

/// Another window may have changed them.
void CDlgSMS::showEvent(QShowEvent* event)
{
    listPresets(readMessagePresets());
    showRight();
    QWidget::showEvent(event);
}

void CDlgSMS::listPresets(const QStringList& texts)
{
    presets->clear();
    for (const QString& preset : texts)
        presets->addItem(QString(preset).replace(u'\n', u' '), preset);
    presets->setCurrentIndex(-1);
}

void CDlgSMS::changePresets(Change change)
{
    const QString message = draft->text;
    const int chosen = presets->currentIndex();
    QStringList next;
    for (int i = 0; i < presets->count(); ++i)
        next.append(presets->itemData(i).toString());

    const bool writes = change == Change::Add || change == Change::Replace;
    if (next.isEmpty() && change != Change::Add)
        return;
    if (change == Change::Add && next.contains(message))
        return;
    if (chosen < 0 && (change == Change::Replace || change == Change::Delete))
        return notice(change == Change::Replace ? 1059 : 1060);
    if (writes && message.isEmpty())
        return notice(1058);
    if (change == Change::Clear &&
        !showMessage(fillText(LoadText(2671), {int(next.size())}), LoadText(613), MessageKind::Question))
        return;
    switch (change) {
    case Change::Add:
        next.append(message);
        break;
    case Change::Replace:
        next[chosen] = message;
        break;
    case Change::Delete:
        next.removeAt(chosen);
        break;
    case Change::Clear:
        next.clear();
        break;
    }

    QString error;
    if (!writeMessagePresets(next, &error)) {
        tell(fillText(LoadText(1955), {error}), Theme::Look::Error);
        return;
    }
    listPresets(next);
}

// --- Sending ---

void CDlgSMS::send()
{
    int purpose = 0;
    for (size_t i = 0; i < purposes.size(); ++i)
        purpose |= int(purposes[i]->isChecked()) << i;
    if (!purpose)
        return notice(1067);
    if (draft->text.isEmpty())
        return notice(1058);
    if (draft->vehicles.empty())
        return notice(1068);
    sending = draft;
    draft->sentText = draft->text;
    draft->reached = idsOf(draft->vehicles);
    message.send(draft->vehicles, draft->text, purpose);
}

void CDlgSMS::showSending(int done, int all)
{
    progress->setRange(0, all);
    progress->setValue(done);
    progress->show();
    sendButton->setText(LoadText(38));
    tell(fillText(LoadText(1950), {done, all}), Theme::Look::Status);
}

/// It may come long after the operator went on to other things: no message box takes them away from it.
void CDlgSMS::showResult(const std::vector<VideoRequest>& failed, const std::vector<VideoRequest>& unknown)
{
    constexpr size_t mostNames = 50;
    constexpr quint32 done = 1057, notDone = 1056, mayBeDone = 2760;
    progress->hide();
    sendButton->setText(LoadText(1052));
    const bool isSent = failed.empty() && unknown.empty();
    for (const std::vector<VideoRequest>* others : {&failed, &unknown}) {
        for (const VideoRequest& vehicle : *others)
            sending->reached.erase(vehicle.PUID);
    }
    sending = nullptr;
    forgetDrafts();
    if (isSent) {
        if (!isVisible())
            app.ShowNote(NoteKind::Notice, LoadText(249) + u'\n' + LoadText(done));
        // In a closed window it would stand beside the next recipients.
        return tell(isVisible() ? LoadText(done) : QString(), Theme::Look::Status);
    }
    QStringList lines;
    for (const auto& [vehicles, text] : {std::pair(&failed, notDone), {&unknown, mayBeDone}}) {
        if (!vehicles->empty())
            lines += namesOf(*vehicles, mostNames) + u' ' + LoadText(text);
        if (isVisible())
            continue;
        for (const VideoRequest& vehicle : *vehicles)
            app.failures.tell(vehicle.PUName,
                              [text = text] { return LoadText(249) + u": "_s + LoadText(text); });
    }
    tell(lines.join(u'\n'), Theme::Look::Error);
}

void CDlgSMS::forgetResult()
{
    if (!message.isRunning())
        tell({}, Theme::Look::Normal);
    showRight();
}

/// Who may not write reads so before anything is typed.
void CDlgSMS::showRight()
{
    const bool mayWrite = mayActOnDevices(app);
    sendButton->setEnabled(mayWrite);
    if (!mayWrite)
        tell(LoadText(2618), Theme::Look::Error);
}

void CDlgSMS::tell(const QString& text, Theme::Look look)
{
    status->setText(text);
    Theme::setLook(status, look);
}
