#pragma once

#include <QComboBox>
#include <QTimer>

class QCompleter;

/// A list to choose from that may be long: while the operator types a part of a name, the names that contain
/// it are offered. Names that are cut show themselves as tooltips.
class CComboBoxExt : public QComboBox
{
    Q_OBJECT

public:
    explicit CComboBoxExt(QWidget* parent = nullptr);

    /// The entry whose name stands in the field; -1 when none has it.
    int chosen() const;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void offerMatches();

    QCompleter* matches;
    QTimer pause;
};
