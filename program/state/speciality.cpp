#include "program/state/speciality.h"

#include <unordered_set>

namespace {
void LoadSpecialityInfo(LibInstance& library, SpecialityKind kind, SpecialityList& list)
{
    std::vector<QString> branches{QString()}; // the user's own
    std::unordered_set<QString> visited;
    for (size_t i = 0; i < branches.size() && IsLoggedIn(library); ++i) {
        const QString id = branches[i];
        Answer<SpecialityInfo> answer = QueryGPSSpecialityInfo(library, kind, id, !id.isEmpty());
        if (!answer)
            continue;
        std::ranges::move(answer.value.enclosures, std::back_inserter(list.enclosures));
        std::ranges::move(answer.value.preLines, std::back_inserter(list.preLines));
        for (const QString& area : answer.value.areas) {
            if (visited.insert(area).second)
                branches.push_back(area);
        }
    }
}
} // namespace

SpecialityList LoadEnclosuresAndPreLines(LibInstance& library)
{
    SpecialityList list;
    LoadSpecialityInfo(library, SpecialityKind::Enclosures, list);
    LoadSpecialityInfo(library, SpecialityKind::PreLines, list);
    return list;
}
