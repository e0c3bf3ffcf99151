#pragma once

#include "mapengine/map/core/feature.h"
#include "mapengine/map/core/feild_list.h"

/// Walks the rows that a query found, in the store's order. It begins before the first row and belongs to one
/// thread. When it goes, the store stops looking for more.
class MAP_EXPORT IVisitor
{
public:
    virtual ~IVisitor() = default;

    /// Whether the next step, and all that is asked about the current row, is answered at once. A store that
    /// has to wait for a disk or a network reads on a thread of its own, hands the rows over in batches, and
    /// says false until the next batch has come. Who does not ask first waits for it, 2 s at most.
    virtual bool IsReady() const { return true; }

    /// Steps to the next row and gives its feature; null after the last one. The feature is the cursor's and
    /// is gone at the next step, or when the store changes: clone what you keep.
    virtual const CFeature* GetNext() = 0;
    /// The same without making a feature; false after the last row.
    virtual bool FetchNext() = 0;
    /// Why the rows ended too early; empty when all went well.
    virtual QString GetError() const { return {}; }
    /// Back to before the first row.
    virtual void Rewind() = 0;

    // The current row: null, -1 or nothing when there is none.
    virtual const CFeature* GetCur() = 0;
    virtual int GetFeatureId() const = 0;

    /// The attributes that the rows have. Known once the cursor is ready.
    virtual const CGeoFeildList& GetFeildList() const;
    /// The value of one of them in the current row, as in FieldAttrib.
    virtual QVariant GetFeildValue(int /*index*/) const { return {}; }
};
