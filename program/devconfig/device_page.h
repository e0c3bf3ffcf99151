#pragma once

#include <future>
#include <list>

#include "program/devconfig/value_form.h"
#include "program/state/device_question.h"
#include "program/state/dunmarrow_app.h"
#include "program/views/settings_page.h"

class QLabel;
class QPushButton;

/// A page that reads and changes settings of one device. It deals with requests, with what the operator has
/// not sent yet and with what there is to say of all that; ParamPage adds the record, CameraPage
/// (item_page.h) the choice among cameras. So a page itself only lists its rows:
///
///     CRecordParam::CRecordParam(CDunmarrowApp& app)
///         : CameraPage(app, 740, GetRecordParam, SetRecordParam)
///     {
///         addItems(891, 880);
///         form.addChoice(902, {881, 882}, param(&RecordParam::PreRecordTime));
///         form.addChoice(903, {907, 906}, item(&VxPlat_SoleRecordSet_t::ChnCloseOrOpen));
///         ReloadTexts();
///     }
class DevicePage : public SettingsPage
{
    Q_OBJECT

public:
    /// Forgets the device before, and what was not sent to it.
    void setDevice(const VideoRequest& device);
    const VideoRequest& device() const { return current; }

    /// Reads, unless there is something that was not sent yet. So does a page each time it is shown again.
    void load() override;
    /// Reads anew, whatever the page shows.
    void read();
    /// Sends the settings; what comes of it is told later, wherever the operator is by then.
    bool save() override;
    void discard() override;
    bool mayClose() override;
    void ReloadTexts() override;

    quint32 title() const { return name; }
    bool canRead() const { return reads && state != State::Reading && state != State::Writing; }
    /// Only while the page holds the device's values, and the user may change them.
    bool canSet() const;
    /// Whether there is anything to set on this page at all.
    bool isForSetting() const { return writes; }
    /// How the last request goes or went.
    QString status() const;
    bool hasFailed() const { return state == State::ReadFailed || state == State::WriteFailed; }

signals:
    /// Any of the answers above has changed.
    void stateChanged();

protected:
    DevicePage(CDunmarrowApp& app, quint32 title, bool reads, bool writes);

    /// Begins to ask for the settings; readEnded() has to follow, except after question.cancel().
    virtual void beginRead() = 0;
    void readEnded(KestriloResult result);
    /// There is nothing that the page could show; the text says why.
    void foundNothing(quint32 why = 2051);
    /// Makes the request that sends the settings as they are now.
    virtual std::function<KestriloResult()> makeSet() = 0;
    /// Whether this user may change this device's settings.
    virtual bool hasRight() const { return current.may(DeviceRight::ChangeSetUp); }
    /// Whether the operator has changed anything since it was read or sent.
    virtual bool isChanged() = 0;
    /// Settings were sent, and are from now on what the device holds; or not after all.
    virtual void keepSent() = 0;
    virtual void takeBackSent() = 0;

    /// Whether there is anything to send. Emit stateChanged() when that changes.
    virtual bool isWorthSending() const { return true; }
    /// What the operator typed can be sent; otherwise the page tells why not.
    virtual bool check() { return true; }
    /// The controls show other values than before: to enable those that depend on others.
    virtual void valuesShown() {}
    enum class State
    {
        Empty,
        Reading,
        ReadFailed,
        Ready, ///< holds the device's values; so do those below
        Writing,
        Written,
        WriteFailed
    };
    /// What there is to say of a state, for the operator.
    virtual QString statusOf(State of) const;

    void showValues();
    /// Takes what the operator changed into the record.
    void takeValues();

    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

    CDunmarrowApp& app;
    ValueForm& form; ///< the whole page; more can be added to its layout
    DeviceQuestion question;

private:
    /// Settings on their way.
    struct Sending
    {
        VideoRequest to;
        int number = 0;
        std::shared_future<void> over; ///< ready when the next ones may follow
        std::optional<KestriloResult> result;
        BackgroundRequest request;
    };

    bool holdsValues() const { return state >= State::Ready; }
    /// Even while earlier settings are still on their way.
    bool mayChange() const;
    void enter(State next);
    void readFailed(const QString& why);
    /// The newest ones on their way to a device; null without any.
    const Sending* lastSet(const DeviceId& device) const;
    void setEnded(DeviceId device);
    void tellEnd(const VideoRequest& to, int number, KestriloResult result);

    const quint32 name;
    const bool reads;
    const bool writes;
    VideoRequest current;
    State state = State::Empty;
    QLabel* note; ///< why there is nothing to see
    std::list<Sending> sets;
    int newestSet = 0; ///< 0: it is no concern of the page any more
    int setCount = 0;
};

/// A page for one record of settings. Without a function to read it, the record begins empty.
template <typename Param>
class ParamPage : public DevicePage
{
protected:
    using Get = std::function<Answer<Param>(LibInstance&, const VideoRequest&)>;
    using Set = std::function<KestriloResult(LibInstance&, const VideoRequest&, const Param&)>;

    ParamPage(CDunmarrowApp& app, quint32 title, Get get, Set set = {})
        : DevicePage(app, title, bool(get), bool(set)), get(std::move(get)), set(std::move(set))
    {
    }

    /// A field of the record, for a row of the form.
    template <typename Value>
    auto param(Value Param::*field)
    {
        return placeOf(std::function([this]() -> Param& { return values; }), field);
    }

    /// The function that reads this device; none when there is nothing to ask.
    virtual Get request() { return get; }
    /// The device's answer is in `values`. False when the page can do nothing with it.
    virtual bool valuesRead() { return true; }

    void beginRead() override
    {
        if (!get) {
            values = stored = {};
            return readEnded(KestriloResult::Ok);
        }
        const Get ask = request();
        if (!ask)
            return foundNothing();
        question.start([ask, &library = app.library, to = device()] { return ask(library, to); },
                       [this](const Answer<Param>& answer) {
                           if (answer)
                               values = stored = *answer;
                           if (answer && !valuesRead())
                               foundNothing();
                           else
                               readEnded(answer.result);
                       });
    }
    std::function<KestriloResult()> makeSet() override
    {
        return [set = set, &library = app.library, to = device(), values = values] {
            return set(library, to, values);
        };
    }
    bool isChanged() override { return !(values == stored); }
    void keepSent() override { before = std::exchange(stored, values); }
    void takeBackSent() override { stored = before; }

    /// As the device holds them.
    const Param& held() const { return stored; }

    Param values{}; ///< as the operator wants them, after takeValues()
    Get get;

private:
    Set set;
    Param stored{};
    Param before{}; ///< the same, before the last Set
};
