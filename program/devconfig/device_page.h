#pragma once

#include "program/devconfig/value_form.h"
#include "program/state/device_question.h"
#include "program/state/dunmarrow_app.h"
#include "program/state/edited_record.h"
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
    /// Makes the order that sets what the operator has changed until now; from then on that is no change.
    virtual Orders::Work makeSet() = 0;
    /// How the latest of those ended. The page holds what the device has now, and what the operator changed
    /// since. True when others had changed something, too.
    virtual bool setEnded(const OrderResult& order) = 0;
    /// Whether this user may change this device's settings.
    virtual bool hasRight() const { return current.may(DeviceRight::ChangeSetUp); }
    /// Whether the operator has changed anything since it was read or sent.
    virtual bool isChanged() = 0;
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
    /// What there is to say of a state, for the operator; nothing was sent in those of writing.
    virtual QString statusOf(State of) const;
    /// The same of settings that were sent.
    QString endText(const OrderResult& order) const;
    /// What to say before the reason when they were not set, or when nobody knows.
    virtual Words notDone(const OrderResult& order) const;

    void showValues();
    /// Takes what the operator changed into the record.
    void takeValues();

    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

    CDunmarrowApp& app;
    ValueForm& form; ///< the whole page; more can be added to its layout
    DeviceQuestion question;

private:
    bool holdsValues() const { return state >= State::Ready; }
    /// Even while earlier settings are still on their way.
    bool mayChange() const;
    void enter(State next);
    void readFailed(const QString& why);
    void tellEnd(const VideoRequest& to, int number, const OrderResult& order);

    const quint32 name;
    const bool reads;
    const bool writes;
    VideoRequest current;
    State state = State::Empty;
    QLabel* note;                     ///< why there is nothing to see
    std::optional<OrderResult> ended; ///< what became of the latest settings
    bool keptOthers = false;          ///< others had changed something, too
    int newestSet = 0;                ///< 0: it is no concern of the page any more
    int setCount = 0;
    std::map<DeviceId, int> onTheirWay; ///< the newest to each device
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
    /// The same for reading it again with each order, which needs only what can be set.
    virtual Get requestAgain() { return ask; }
    /// Tells what a device can't have, though the operator and somebody else changed it to that together.
    virtual typename EditedRecord<Param>::Check checkOfBoth() const { return {}; }
    /// The device's answer is in `values`. False when the page can do nothing with it.
    virtual bool valuesRead() { return true; }

    void beginRead() override
    {
        if (!get) {
            record.read({});
            return readEnded(KestriloResult::Ok);
        }
        ask = request();
        if (!ask)
            return foundNothing();
        question.start([ask = ask, &library = app.library,
                        to = device()] { return readHeld([&] { return ask(library, to); }); },
                       [this](const Answer<Param>& answer) {
                           if (answer)
                               record.read(*answer);
                           if (answer && !valuesRead())
                               foundNothing();
                           else
                               readEnded(answer.result);
                       });
    }
    Orders::Work makeSet() override
    {
        typename EditedRecord<Param>::Get read;
        if (ask)
            read = [ask = requestAgain(), &library = app.library, to = device()] { return ask(library, to); };
        return record.set(
            read,
            [set = set, &library = app.library, to = device()](const Param& param) {
                return set(library, to, param);
            },
            checkOfBoth());
    }
    bool setEnded(const OrderResult& order) override { return record.setEnded(order); }
    bool isChanged() override { return record.isChanged(); }

    /// As the device holds them.
    const Param& told() const { return record.told(); }

private:
    EditedRecord<Param> record;

protected:
    Param& values = record.values; ///< as the operator wants them, after takeValues()
    Get get;

private:
    Set set;
    Get ask; ///< as the values were read
};
