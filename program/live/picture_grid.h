#pragma once

#include <set>

#include <QTimer>

#include "program/live/picture_window.h"
#include "program/views/window_grid.h"

/// A step of a plan: which channels are to be seen for some time.
struct PictureStep
{
    std::chrono::seconds interval{10}; ///< between pictures
    int windows = 4;                   ///< on a page
    std::vector<DeviceId> channels;    ///< for the first windows; an empty id leaves one empty
};

/// The picture windows of the live page. All of them ask for their next pictures together, every 10 seconds
/// or as a plan has it, and show them together.
class CMngPicture : public GridOf<CDlgPicture>
{
    Q_OBJECT

public:
    static constexpr int Windows = 25;

    explicit CMngPicture(CDunmarrowApp& app);

    /// In the selected window.
    void OpenChannel(const VideoRequest& channel);
    /// From the first window on.
    void OpenChannels(const std::vector<VideoRequest>& channels);
    /// In the windows of the page that is in view.
    void FillPage(const std::vector<VideoRequest>& channels);
    void CloseAll();
    /// Asks for new pictures now.
    void Refresh();

    /// Instead of new pictures, the next step is asked for from now on.
    void ApplyStep(const PictureStep& step);
    /// The windows are emptied.
    void EndPlan();
    /// The windows keep what they show.
    void HaltPlan();

    void ResetContent() override { CloseAll(); }
    /// Pictures are only fetched while they can be seen.
    void OnShowPage(bool shown) override;

signals:
    void stepEnded();

private:
    void onAnswered(CDlgPicture* window);
    void showAll();
    void followDevices();
    void nameVehicles();

    CDunmarrowApp& app;
    QTimer refreshing;
    QTimer longestWait;                ///< for those that have not answered yet
    std::set<CDlgPicture*> unanswered; ///< the others wait for them
    bool hasPlan = false;
    int nextSplit = 0; ///< comes with the step's pictures; 0 for none
};
