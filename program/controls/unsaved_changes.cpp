#include "program/controls/unsaved_changes.h"

#include "program/controls/texts.h"

Seam<Leaving(const QString&, const QString&, const QString&)> askBeforeLeaving;

bool mayLeave(const UnsavedChanges& changes)
{
    if (!changes.exist())
        return true;
    const bool isSent = changes.kind == UnsavedChanges::Kind::ToSend;
    const Leaving answer =
        askBeforeLeaving(changes.question, LoadText(isSent ? 1052 : 3), LoadText(isSent ? 2611 : 2610));
    return answer == Leaving::Drop || !changes.exist() || (answer == Leaving::Keep && changes.keep());
}
