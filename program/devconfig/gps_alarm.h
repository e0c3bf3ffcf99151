#pragma once

#include "netclient/devcontrol/car_param.h"
#include "program/devconfig/device_page.h"

class DeviceTreeView;
class QTabWidget;

/// The settings of one vehicle's terminal.
class TerminalPage : public ParamPage<CarFunSet>
{
    Q_OBJECT

public:
    explicit TerminalPage(CDunmarrowApp& app);

    void ReloadTexts() override;

protected:
    bool hasRight() const override;
    QString statusOf(State of) const override;
    Words notDone(const OrderResult& order) const override;
    bool check() override;
    EditedRecord<CarFunSet>::Check checkOfBoth() const override;

private:
    void addTab(quint32 name, ValueForm* page);
    bool isOnLine() const;

    QTabWidget* tabs;
    std::vector<std::pair<quint32, ValueForm*>> pages;
};

/// A tree of vehicles, and the settings of the terminal in the one that was clicked last.
class CGpsAlarm : public SettingsPage
{
    Q_OBJECT

public:
    explicit CGpsAlarm(CDunmarrowApp& app);

    void discard() override;
    bool mayClose() override { return terminal->mayClose(); }
    void ReloadTexts() override;
    void ResetContent() override;

private:
    void openTerminal(const QModelIndex& item);
    void showState();

    CDunmarrowApp& app;
    DeviceTreeView* tree;
    QLabel* vehicle;
    TerminalPage* terminal;
    QLabel* status;
    QPushButton* saveButton;
};
