#include "program/state/preview_plans.h"

#include "program/state/gbk_xml.h"
#include "support/base/files.h"

using namespace Qt::StringLiterals;

namespace {
constexpr size_t mostWindows = 16;

QString path()
{
    return Folders::settings() + u"/TreeData.db"_s;
}

/// The editor knows no other layouts.
int splitFor(int windows)
{
    constexpr std::array known{1, 4, 6, 8, 9, 10, 16};
    constexpr int usual = 4;
    return std::ranges::count(known, windows) ? windows : usual;
}

/// Where one of the plans stands in a changed list. Names may repeat: those of one name keep their order.
std::optional<int> placeAmong(const std::vector<PreviewPlan>& changed, const std::vector<PreviewPlan>& plans,
                              std::optional<int> plan)
{
    if (!plan)
        return {};
    const QString& name = plans[size_t(*plan)].ProjectName;
    auto before = std::ranges::count(plans.begin(), plans.begin() + *plan, name, &PreviewPlan::ProjectName);
    std::optional<int> found;
    for (int place = 0; place < int(changed.size()) && before >= 0; ++place) {
        if (changed[size_t(place)].ProjectName != name)
            continue;
        found = place;
        --before;
    }
    return found;
}

PlanStep readStep(const XmlElement& element)
{
    PlanStep step;
    step.StepName = element.childText(u"StepName");
    step.nInterval = std::clamp(element.childText(u"nInterval").toInt(), PlanStep::ShortestInterval,
                                PlanStep::LongestInterval);
    step.nWndSplit = splitFor(element.childText(u"nWndSplit").toInt());
    for (const XmlElement& child : element.children) {
        if (child.name == "WndItem"_L1 && step.windows.size() < mostWindows)
            step.windows.push_back(
                {child.childText(u"DeviceID"), child.childText(u"DeviceName"), child.childText(u"PUName")});
    }
    return step;
}

XmlElement& addNumbered(XmlElement& parent, const QString& name, size_t number)
{
    XmlElement& element = parent.add(name);
    element.setAttribute(u"Id"_s, QString::number(number));
    return element;
}

XmlElement write(const std::vector<PreviewPlan>& plans)
{
    XmlElement root{u"PicStruct"_s, {}, {}, {}};
    root.setAttribute(u"command"_s, u"0"_s);
    for (size_t i = 0; i < plans.size(); ++i) {
        XmlElement& project = addNumbered(root, u"ProjectItem"_s, i);
        project.add(u"ProjectName"_s, plans[i].ProjectName);
        for (size_t j = 0; j < plans[i].steps.size(); ++j) {
            const PlanStep& step = plans[i].steps[j];
            XmlElement& item = addNumbered(project, u"StepItem"_s, j);
            item.add(u"StepName"_s, step.StepName);
            item.add(u"nInterval"_s, QString::number(step.nInterval));
            item.add(u"nWndSplit"_s, QString::number(step.nWndSplit));
            for (size_t k = 0; k < std::min(step.windows.size(), mostWindows); ++k) {
                XmlElement& window = addNumbered(item, u"WndItem"_s, k);
                window.add(u"DeviceID"_s, step.windows[k].DeviceID);
                window.add(u"DeviceName"_s, step.windows[k].DeviceName);
                window.add(u"PUName"_s, step.windows[k].PUName);
            }
        }
    }
    return root;
}
} // namespace

void PreviewPlans::read()
{
    stop();
    plans.clear();
    const auto root = readGbkXml(path());
    if (!root)
        putAside(path());
    for (const XmlElement& project : root ? root->children : std::vector<XmlElement>()) {
        if (project.name != "ProjectItem"_L1)
            continue;
        PreviewPlan plan{project.childText(u"ProjectName"), {}};
        for (const XmlElement& child : project.children) {
            if (child.name == "StepItem"_L1)
                plan.steps.push_back(readStep(child));
        }
        plans.push_back(std::move(plan));
    }
    emit changed();
}

bool PreviewPlans::save(std::vector<PreviewPlan> next, QString* error)
{
    if (!writeGbkXml(path(), write(next), error))
        return false;
    const std::optional<int> again = runningAmong(next);
    const std::optional<int> resumable = placeAmong(next, plans, halted);
    if (current)
        stop();
    halted = resumable;
    plans = std::move(next);
    emit changed();
    if (again)
        start(*again);
    return true;
}

// --- Running ---

std::optional<int> PreviewPlans::runningAmong(const std::vector<PreviewPlan>& changed) const
{
    return placeAmong(changed, plans, current);
}

void PreviewPlans::start(int plan)
{
    if (current)
        stop();
    step = halted == plan ? step + 1 : 0;
    halted.reset();
    current = plan;
    emit runningChanged();
    showStep();
}

void PreviewPlans::pause()
{
    if (!current)
        return;
    halted = std::exchange(current, std::nullopt);
    emit runningChanged();
    emit paused();
}

void PreviewPlans::stop()
{
    const bool ran = current || halted;
    current.reset();
    halted.reset();
    if (!ran)
        return;
    emit runningChanged();
    emit stopped();
}

void PreviewPlans::showNextStep()
{
    if (!current)
        return;
    ++step;
    showStep();
}

void PreviewPlans::showStep()
{
    const std::vector<PlanStep>& steps = plans[size_t(*current)].steps;
    if (step >= steps.size())
        step = 0;
    if (!steps.empty())
        emit stepBegan(steps[step]);
}
