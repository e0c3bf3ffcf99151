#pragma once

#include <functional>

#include "support/base/seam.h"

/// What becomes of changes whose page is left.
enum class Leaving
{
    Stay, ///< the page stays open; also when the question was dismissed
    Keep, ///< they are saved, or sent
    Drop
};
/// Asks that, with the words for keeping and for dropping them on the buttons.
extern Seam<Leaving(const QString& question, const QString& keep, const QString& drop)> askBeforeLeaving;

/// Changes of a page that nobody has kept yet.
struct UnsavedChanges
{
    enum class Kind
    {
        ToSave,
        ToSend ///< to a device
    };
    Kind kind = Kind::ToSave;
    QString question;            ///< what is asked when the page is left
    std::function<bool()> exist; ///< none are left when the user signed out during the question
    std::function<bool()> keep;  ///< false, and the page tells why, when that failed
};

/// Whether the page may be left, because there are no changes any more: the operator wanted them kept, and
/// they are, or dropped. Otherwise the operator goes back to the page.
bool mayLeave(const UnsavedChanges& changes);
