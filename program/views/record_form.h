#pragma once

#include <QTimer>

#include "program/state/record_search.h"
#include "program/views/log_time_span.h"

class QComboBox;
class QHBoxLayout;
class QLabel;
class CDunmarrowApp;
class VehicleBox;

/// Whose recordings an analysis is about, from when to when, and who is to be asked for them.
class RecordForm : public QWidget
{
    Q_OBJECT

public:
    /// Takes the span over.
    RecordForm(CDunmarrowApp& app, LogTimeSpan* span, bool offersAll);

    LogTimeSpan& span() const { return *time; }
    /// The vehicles chosen; none while the operator has to choose something first.
    std::vector<VideoRequest> vehicles() const;
    bool isAll() const;
    /// Whether storage servers are to be asked, else the recorders in the vehicles.
    bool fromStorage() const;
    /// The storage server chosen for a single vehicle.
    RecordPlace place() const;
    /// Puts a button at the end of the span's row. Tab comes to it after the fields.
    void addButton(QWidget* button);

    /// The buttons stay as they are.
    void setFieldsEnabled(bool enabled);

    void ReloadTexts();

private:
    void findServers();

    CDunmarrowApp& app;
    LogTimeSpan* time;
    QHBoxLayout* firstRow;
    QWidget* lastInOrder; ///< of Tab
    QLabel* vehicleLabel;
    VehicleBox* vehicle;
    QLabel* locationLabel;
    QComboBox* location;
    QLabel* serverLabel;
    QComboBox* serverList;
    QLabel* trouble;

    RecordSearch search;
    std::vector<VodServerEntry> servers; ///< as the list has them
    DeviceId serversOf;                  ///< empty: of nobody
    QTimer again;                        ///< after a question that failed
};
