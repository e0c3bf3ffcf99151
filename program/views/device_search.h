#pragma once

#include <QWidget>

class CColorStatic;
class CPngButton;
class DeviceTreeView;
class QCompleter;
class QLineEdit;

/// The search above a device tree. What was found is selected there; of several, the operator chooses from a
/// list.
class DeviceSearch : public QWidget
{
    Q_OBJECT

public:
    explicit DeviceSearch(DeviceTreeView& tree);

    /// Enter was pressed in the window: searches if the text has the focus, else false.
    bool onEnter();

    void ReloadTexts();
    void ResetContent();

private:
    void search();

    DeviceTreeView& tree;
    QLineEdit* text;
    CPngButton* button;
    CColorStatic* nothingFound;
    QCompleter* matches; ///< lists what was found below the text
};
