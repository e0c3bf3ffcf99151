#pragma once

#include "netclient/devcontrol/network_param.h"
#include "program/devconfig/device_page.h"

class QCheckBox;

/// The locks that a card seals and unseals: a list with "1" or "0" for each of the twelve.
class CNetworkSubICCard : public CCuDialog
{
    Q_OBJECT

public:
    explicit CNetworkSubICCard(QWidget* parent);

    void edit(const QString& list);
    void ReloadTexts() override;

signals:
    void changed(const QString& list);

private:
    void tell();

    std::array<QCheckBox*, 12> locks;
    QCheckBox* all;
    QPushButton* okButton;
};

/// The cards that open the locks of a vehicle.
class CNetworkICCard : public ParamPage<ICCardSet>
{
    Q_OBJECT

public:
    explicit CNetworkICCard(CDunmarrowApp& app);

    void ReloadTexts() override;

protected:
    bool check() override;
    void valuesShown() override;
    void hideEvent(QHideEvent* event) override;

private:
    struct Row
    {
        QCheckBox* used;
        QLineEdit* id;
        QLineEdit* list;
        QPushButton* edit;
        bool wasUsed;
        ICCardEntry shown;
    };
    void showCard(size_t card);
    void takeCard(size_t card);

    std::array<Row, 5> rows;
    CNetworkSubICCard* editor;
    size_t editedCard = 0;
};
