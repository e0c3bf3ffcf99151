#include "program/devconfig/device_page.h"

#include <QHideEvent>
#include <QLabel>
#include <QVBoxLayout>

#include "program/controls/texts.h"
#include "program/controls/unsaved_changes.h"
#include "program/state/helpers.h"

using namespace Qt::StringLiterals;

DevicePage::DevicePage(CDunmarrowApp& app, quint32 title, bool reads, bool writes)
    : app(app), form(*new ValueForm), name(title), reads(reads), writes(writes), note(new QLabel)
{
    note->setAlignment(Qt::AlignCenter);
    note->setWordWrap(true);
    note->hide();
    Theme::setLook(note, Theme::Look::Note);
    auto layout = new QVBoxLayout(this);
    layout->addWidget(&form);
    layout->addWidget(note, 1);
    layout->addStretch();
    form.hide();
}

void DevicePage::setDevice(const VideoRequest& device)
{
    discard();
    current = device;
}

void DevicePage::discard()
{
    question.cancel();
    newestSet = 0;
    form.hide();
    note->hide();
    enter(State::Empty);
}

void DevicePage::load()
{
    if (state == State::Reading || state == State::Writing)
        return;
    takeValues();
    if (holdsValues() && isChanged())
        return;
    read();
}

void DevicePage::read()
{
    constexpr quint32 noRight = 2616;
    if (!current.may(DeviceRight::SetUp))
        return foundNothing(noRight);
    form.setEnabled(false);
    note->hide();
    enter(State::Reading);
    beginRead();
}

void DevicePage::readEnded(KestriloResult result)
{
    if (result != KestriloResult::Ok)
        return readFailed(GetErrorText(quint32(result), app.edition().ErrorReport));
    state = State::Ready;
    showValues();
    form.setEnabled(true);
    form.show();
    emit stateChanged();
}

void DevicePage::foundNothing(quint32 why)
{
    form.hide();
    note->setText(LoadText(why));
    note->show();
    enter(State::Empty);
}

/// What the same device told before stays in view.
void DevicePage::readFailed(const QString& why)
{
    note->setText(why);
    note->setVisible(form.isHidden());
    enter(State::ReadFailed);
}

bool DevicePage::mayChange() const
{
    return writes && holdsValues() && hasRight();
}

bool DevicePage::canSet() const
{
    return mayChange() && state != State::Writing && isWorthSending();
}

bool DevicePage::save()
{
    takeValues();
    if (!mayChange() || !check()) {
        if (holdsValues())
            enter(State::WriteFailed);
        return false;
    }
    const Sending* last = lastSet(current.PUID);
    const auto over = std::make_shared<std::promise<void>>();
    const auto send = [set = makeSet(), before = last ? last->over : std::shared_future<void>(), over] {
        if (before.valid())
            before.wait(); // else a busy machine might send the newer one first
        const KestriloResult result = set();
        over->set_value();
        return result;
    };
    newestSet = ++setCount;
    const auto sending = sets.emplace(sets.end());
    sending->to = current;
    sending->number = newestSet;
    sending->over = over->get_future().share();
    sending->request.start(send, [this, sending, delivery = app.deliveries.begin()](KestriloResult result) {
        sending->result = result;
        setEnded(sending->to.PUID);
    });
    keepSent();
    enter(State::Writing);
    return true;
}

const DevicePage::Sending* DevicePage::lastSet(const DeviceId& device) const
{
    const Sending* last = nullptr;
    for (const Sending& set : sets) {
        if (set.to.PUID == device)
            last = &set;
    }
    return last;
}

/// Settings end in the order in which they were sent: on a busy machine, results may overtake each other.
void DevicePage::setEnded(DeviceId device)
{
    const auto oldest = [this, &device] {
        return std::ranges::find(sets, device, [](const Sending& set) { return set.to.PUID; });
    };
    for (auto set = oldest(); set != sets.end() && set->result; set = oldest()) {
        const VideoRequest to = set->to;
        const int number = set->number;
        const KestriloResult result = *set->result;
        sets.erase(set);
        tellEnd(to, number, result);
    }
}

void DevicePage::tellEnd(const VideoRequest& to, int number, KestriloResult result)
{
    const bool success = result == KestriloResult::Ok;
    const bool isShown = number == newestSet && isVisible();
    if (number == newestSet) {
        if (!success)
            takeBackSent();
        enter(success ? State::Written : State::WriteFailed);
    }
    // Newer settings of a page that reads hold all that these did: they tell how it ended.
    const bool isRepeated = reads && lastSet(to.PUID);
    if (!success && !isShown && !isRepeated)
        app.ShowNote(NoteKind::Notice, u"%1: %2"_s.arg(to.PUName, statusOf(State::WriteFailed)));
}

bool DevicePage::mayClose()
{
    const auto areUnsent = [this] {
        takeValues();
        return reads && mayChange() && isChanged();
    };
    return mayLeave({.kind = UnsavedChanges::Kind::ToSend,
                     .question = LoadText(2050).arg(LoadText(name)),
                     .exist = areUnsent,
                     .keep = [this] { return save(); }});
}

void DevicePage::ReloadTexts()
{
    takeValues();
    form.reloadTexts();
    showValues();
    emit stateChanged();
}

void DevicePage::showValues()
{
    if (!holdsValues())
        return;
    form.setReadOnly(false);
    form.showValues();
    valuesShown();
    form.setReadOnly(!hasRight());
}

void DevicePage::takeValues()
{
    if (holdsValues())
        form.takeValues();
}

void DevicePage::showEvent(QShowEvent* event)
{
    SettingsPage::showEvent(event);
    if (!event->spontaneous() && !current.PUID.isEmpty())
        load();
}

/// A question to a silent device ends with the interest in it.
void DevicePage::hideEvent(QHideEvent* event)
{
    SettingsPage::hideEvent(event);
    if (event->spontaneous() || state != State::Reading)
        return;
    question.cancel();
    enter(State::Empty);
}

void DevicePage::enter(State next)
{
    state = next;
    emit stateChanged();
}

QString DevicePage::status() const
{
    return statusOf(state);
}

QString DevicePage::statusOf(State of) const
{
    const auto text = [this](quint32 number) { return LoadText(number).arg(LoadText(name)); };
    switch (of) {
    case State::Empty:
        return {};
    case State::Reading:
        return text(2701);
    case State::ReadFailed:
        return text(2703);
    case State::Ready:
        return reads ? text(2702) : QString();
    case State::Writing:
        return text(2704);
    case State::Written:
        return text(2705);
    case State::WriteFailed:
        return text(2706);
    }
    return {};
}
