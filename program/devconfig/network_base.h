#pragma once

#include "netclient/devcontrol/network_param.h"
#include "program/devconfig/device_page.h"

class QLineEdit;

/// How a device is connected to its network. Each way has rows of its own.
class CNetworkBase : public ParamPage<NetworkParamRecord>
{
    Q_OBJECT

public:
    explicit CNetworkBase(CDunmarrowApp& app);

private:
    void valuesShown() override;
    bool isChanged() override;
    bool check() override;
    EditedRecord<NetworkParamRecord>::Check checkOfBoth() const override;
    /// An address that the operator has not typed to its end.
    bool hasHalfAddress() const;

    QLineEdit* addAddress(quint32 name, ByteAddress NetworkParamRecord::*address);
    /// The way that is chosen; one that the list lacks is the device's own.
    int mode() const;
    void showRows();

    /// A row of some ways.
    struct Row
    {
        QWidget* control;
        int modes; ///< bit n for each way n that has it
    };
    QComboBox* ways;
    std::vector<Row> rows;
    std::vector<QLineEdit*> fixed; ///< only a fixed address has these, or lets them be changed
    std::vector<QLineEdit*> dns;
};
