#pragma once

#include "program/controls/calendar.h"
#include "program/controls/cu_dialog.h"
#include "program/state/record_search.h"
#include "program/views/device_tree_view.h"

class CPngButton;
class DeviceSearch;
class QComboBox;
class QFormLayout;
class QLabel;

/// The left pane of a playback page: the device tree with its search, and below it a form that says what to
/// look for. The calendar marks the days on which there is something of what is selected in the tree.
class SearchPane : public CCuDialog
{
    Q_OBJECT

public:
    SearchPane(CDunmarrowApp& app, DeviceModel::Contents contents);

    DeviceTreeView& tree() { return *devices; }
    CNewCalendarWnd& calendar() const { return *days; }
    /// The device or channel selected in the tree, if it can be opened.
    virtual std::optional<VideoRequest> selected() const;
    /// Who is to be asked. A storage server is known once it was found for what is selected.
    virtual RecordPlace place() const;
    /// Whose storage servers are listed; empty while they are not known.
    const DeviceId& placeOf() const { return serversOf; }
    /// As a double click in the tree does.
    void OpenSelected();

    void ReloadTexts() override;
    void ResetContent() override;
    bool PreTranslateMessage(QKeyEvent* key) override;

signals:
    /// The operator wants to see what there is of a device or channel; place() is known.
    void wanted(const VideoRequest& what);
    /// The search button was pressed with nothing selected.
    void nothingSelected();

protected:
    /// The channels whose days are marked, and what of them.
    virtual std::vector<VideoRequest> scannedChannels() const = 0;
    virtual int scannedTypes() const = 0;
    /// Number of the text that says why there are no marks.
    virtual quint32 scanFailure(VodResult result) const
    {
        return failureText(result, scannedTypes() == VodType::Pictures);
    }
    virtual bool usesStorage() const { return true; }
    /// Marks the days anew.
    void scan();
    /// The same, after asking for the storage servers if they are not known.
    void lookAgain();

    enum class Row
    {
        AboveCalendar,
        BelowCalendar
    };
    void addField(quint32 text, QWidget* field, Row row = Row::AboveCalendar);
    void showField(QWidget* field, bool show);

    CDunmarrowApp& app;
    QComboBox* const serverList;

private:
    void findServers();
    void showMenu(QPoint place);
    void showTrouble(quint32 text);

    DeviceTreeView* devices;
    DeviceSearch* deviceSearch;
    CPngButton* tab;
    QFormLayout* upperForm;
    QFormLayout* lowerForm;
    CNewCalendarWnd* days;
    CPngButton* searchButton;
    QLabel* trouble;
    struct Field
    {
        QLabel* label;
        QWidget* field;
        quint32 text;
    };
    std::vector<Field> fields;

    RecordSearch search;
    std::vector<VodServerEntry> servers; ///< of serversOf, as the list has them
    DeviceId serversOf;
    bool opensNext = false; ///< as soon as they are
    QTimer again;           ///< after a question that failed
};
