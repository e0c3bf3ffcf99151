#include "program/devconfig/display_live.h"

#include "program/controls/num_edit.h"
#include "program/controls/texts.h"
#include "support/base/seam.h"

namespace {
constexpr int longestName = 8; ///< a device may hold longer ones
}

CDisplayLive::CDisplayLive(CDunmarrowApp& app) : CameraPage(app, 737, GetOsdParam, SetOsdParam)
{
    addItems(875, 880);
    form.addText(876, 0, item(&Camera::ChnName))->SetFormat(CNumEdit::Format::Name, longestName);
    form.addChoice(878, {883, 884, 885, 886, 887}, item(&Camera::Position));
    form.addChoice(877, {881, 882}, item(&Camera::Preview));
    form.addChoice(873, {881, 882}, param(&OsdParam::PreviewTimeSet));
    form.addChoice(874, {881, 882}, param(&OsdParam::RecordTimeSet));
    ReloadTexts();
}

/// Names that the device holds may be as long as they are.
bool CDisplayLive::check()
{
    for (int index = 0; index < names().size(); ++index) {
        const Camera& camera = itemAt(index);
        const auto before = std::ranges::find(told().channels, camera.channel, &Camera::channel);
        if (camera.ChnName == before->ChnName || camera.ChnName.size() <= longestName)
            continue;
        choice->setIndex(index);
        showValues();
        showMessage(LoadText(1236), LoadText(1209), MessageKind::Notice);
        return false;
    }
    return true;
}
