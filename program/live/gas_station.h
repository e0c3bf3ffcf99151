#pragma once

#include "program/state/dunmarrow_app.h"
#include "program/views/popup_window.h"
#include "program/views/station_model.h"

class CSortListCtrl;
class QGroupBox;
class QLineEdit;
class QPushButton;

/// Lists the petrol stations of a domain or area, finds them by name or card, and exports them.
class CGasStaion : public PopupWindow
{
    Q_OBJECT

public:
    CGasStaion(CDunmarrowApp& app, QWidget* parent);

    /// Instead of those before.
    void setStations(std::vector<StationModel::Row> next);

    void ReloadTexts() override;
    void ResetContent() override { close(); }
    bool PreTranslateMessage(QKeyEvent* key) override;

signals:
    /// The operator wants to see it on the map.
    void stationChosen(const QString& code);

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    /// Selects the next row that has the text in one of these columns, from the top again after the last.
    void findNext(const std::vector<int>& columns);
    void fill();
    void exportRows();

    CDunmarrowApp& app;
    QGroupBox* group;
    QLineEdit* text;
    QPushButton* byName;
    QPushButton* byCard;
    QPushButton* exportButton;
    CSortListCtrl* list;
    std::vector<StationModel::Row> stations;

    struct Search
    {
        QString text;
        std::vector<int> columns;
        int cell = -1; ///< found last, counted through the columns of all rows
    };
    Search search;
};
