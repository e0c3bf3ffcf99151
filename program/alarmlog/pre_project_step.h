#pragma once

#include "program/controls/cu_dialog.h"
#include "program/state/dunmarrow_app.h"

class CNumEdit;
class CPngButton;
class QLineEdit;
class DeviceSearch;
class DeviceTreeView;

/// Windows into which cameras are dragged: what a step of a plan shows.
class StepPreview : public QWidget
{
    Q_OBJECT

public:
    StepPreview(const CManageList& devices, const PlanStep& step);

    void SetSplitMode(int windows);
    int splitMode() const { return split; }
    /// Of the windows that are seen.
    std::vector<PlanWindow> windows() const;

protected:
    void paintEvent(QPaintEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    std::vector<QRect> cells() const;

    const CManageList& devices;
    int split;
    std::array<PlanWindow, 16> shown; ///< those beyond the split wait for a larger one
};

/// Asks for one step of a preview plan.
class CPreProjectStep : public CCuDialog
{
    Q_OBJECT

public:
    /// The number is that of the step in its plan, from 1.
    CPreProjectStep(CDunmarrowApp& app, const PlanStep& step, const QString& plan, int number,
                    QWidget* parent);

    PlanStep step() const;

    bool PreTranslateMessage(QKeyEvent* key) override;

private:
    void setSplit(int windows);

    DeviceTreeView* tree;
    DeviceSearch* search;
    QLineEdit* name;
    CNumEdit* interval;
    StepPreview* preview;
    std::vector<std::pair<CPngButton*, int>> splits; ///< with their windows
};
