#include "program/devconfig/device_page.h"

#include <QHideEvent>
#include <QLabel>
#include <QVBoxLayout>

#include "program/controls/texts.h"
#include "program/controls/unsaved_changes.h"
#include "program/state/helpers.h"

using namespace Qt::StringLiterals;

static constexpr quint32 notWritten = 2706;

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
    ended.reset();
    if (!mayChange() || !check()) {
        if (holdsValues())
            enter(State::WriteFailed);
        return false;
    }
    newestSet = onTheirWay[current.PUID] = ++setCount;
    app.orders.give(
        current.PUID, makeSet(), this,
        [this, to = current, number = newestSet](const OrderResult& order) { tellEnd(to, number, order); });
    enter(State::Writing);
    return true;
}

void DevicePage::tellEnd(const VideoRequest& to, int number, const OrderResult& order)
{
    const bool isShown = number == newestSet && isVisible();
    const bool isNewest = onTheirWay[to.PUID] == number;
    if (number == newestSet) {
        takeValues();
        ended = order;
        const bool hasOthers = setEnded(order);
        if (hasOthers)
            showValues(); // else the operator may be typing
        keptOthers = hasOthers && order.isDone();
        enter(order.isDone() ? State::Written : State::WriteFailed);
    }
    // Newer settings of a page that reads hold all that these did: they tell how it ended.
    if (!order.isDone() && !isShown && (isNewest || !reads))
        app.failures.tell(to.PUName, notDone(order),
                          [&app = app, order] { return whyNotDone(order, app.edition().ErrorReport); });
    if (isNewest)
        onTheirWay.erase(to.PUID);
    // What was read meanwhile may be older.
    if (newestSet == 0 && isVisible() && to.PUID == current.PUID)
        state == State::Reading ? read() : load();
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
    if (!ended || (state != State::Written && state != State::WriteFailed))
        return statusOf(state);
    constexpr quint32 othersWereKept = 2763;
    return endText(*ended) + (keptOthers ? u" – "_s + LoadText(othersWereKept) : QString());
}

QString DevicePage::endText(const OrderResult& order) const
{
    if (order.isDone())
        return statusOf(State::Written);
    return notDone(order)() + u": "_s + whyNotDone(order, app.edition().ErrorReport);
}

Words DevicePage::notDone(const OrderResult& order) const
{
    if (order.end == OrderEnd::Unknown)
        return name;
    return [name = name] { return LoadText(notWritten).arg(LoadText(name)); };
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
        return text(notWritten);
    }
    return {};
}
