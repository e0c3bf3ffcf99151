#pragma once

#include <optional>
#include <vector>

#include <QObject>

/// A camera in a plan, with its names as they were when it was put there.
struct PlanWindow
{
    QString DeviceID; ///< empty: the window stays empty
    QString DeviceName;
    QString PUName;

    bool operator==(const PlanWindow&) const = default;
};

/// Cameras that are shown together for some time.
struct PlanStep
{
    QString StepName;
    int nInterval = 10; ///< seconds
    int nWndSplit = 4;  ///< 1, 4, 6, 8, 9, 10 or 16 windows
    std::vector<PlanWindow> windows;

    static constexpr int ShortestInterval = 5, LongestInterval = 600;

    bool operator==(const PlanStep&) const = default;
};

struct PreviewPlan
{
    QString ProjectName;
    std::vector<PlanStep> steps;

    bool operator==(const PreviewPlan&) const = default;
};

/// The operator's preview plans, and the one that runs. Whoever shows its steps asks for the next one.
class PreviewPlans : public QObject
{
    Q_OBJECT

public:
    /// From the operator's TreeData.db; none when there is none.
    void read();
    const std::vector<PreviewPlan>& all() const { return plans; }
    /// Writes them. A plan that runs begins anew, if there is still one of its name. On failure the file and
    /// the plans stay as they were, and error says why.
    bool save(std::vector<PreviewPlan> next, QString* error = nullptr);

    // --- Running; plans by their place ---

    /// Ends the one before. A plan that was paused goes on with its next step.
    void start(int plan);
    void pause();
    void stop();
    /// The time of the step is over.
    void showNextStep();
    /// Nothing when none runs.
    std::optional<int> running() const { return current; }
    /// Where the one that runs stands in a changed list. Names may repeat: those of one name keep their
    /// order.
    std::optional<int> runningAmong(const std::vector<PreviewPlan>& changed) const;

signals:
    void changed();
    void runningChanged();
    void stepBegan(const PlanStep& step);
    /// The windows keep what they show.
    void paused();
    void stopped();

private:
    void showStep();

    std::vector<PreviewPlan> plans;
    std::optional<int> current;
    std::optional<int> halted; ///< the plan that was paused
    size_t step = 0;           ///< of either
};
