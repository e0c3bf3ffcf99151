#pragma once

#include <QComboBox>

/// A drop-down list whose entries carry check boxes. It stays open while they are clicked, and names the
/// checked ones when it is closed.
class CCheckComboBox : public QComboBox
{
    Q_OBJECT

public:
    explicit CCheckComboBox(QWidget* parent = nullptr);

    /// Lists these instead of those before, all of them checked or none.
    void setItems(const QStringList& texts, bool checked);
    void setChecked(int index, bool checked);
    void setAllChecked(bool checked);
    bool isChecked(int index) const;
    bool areAllChecked() const;
    /// Indexes of the checked entries, in order.
    std::vector<int> checkedItems() const;

signals:
    /// The operator checked or cleared an entry.
    void checksChanged();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void toggle(int index);

    int pressed = -1; ///< the entry on which a mouse button went down
};
