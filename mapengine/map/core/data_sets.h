#pragma once

#include "mapengine/map/core/visitor.h"

/// The result of a query: its cursor, or none when the store could not answer. Without a cursor it behaves
/// like a result without rows.
class MAP_EXPORT CGeoDataSets
{
public:
    CGeoDataSets() = default;
    explicit CGeoDataSets(std::unique_ptr<IVisitor> visitor) : visitor(std::move(visitor)) {}
    explicit operator bool() const { return visitor != nullptr; }

    // As the cursor does (see IVisitor).
    bool IsReady() const { return !visitor || visitor->IsReady(); }
    const CFeature* GetNext() { return visitor ? visitor->GetNext() : nullptr; }
    bool FetchNext() { return visitor && visitor->FetchNext(); }
    QString GetError() const { return visitor ? visitor->GetError() : QString(); }
    void Rewind();
    const CFeature* GetCur() { return visitor ? visitor->GetCur() : nullptr; }
    int GetFeatureId() const { return visitor ? visitor->GetFeatureId() : -1; }
    const CGeoFeildList& GetFeildList() const;

    /// Position of an attribute by name; -1 when there is none.
    int GetFeildIndex(QStringView name) const { return ::GetFeildIndex(GetFeildList(), name); }
    // Values of the current row, by position; nothing, or 0, at position -1.
    bool IsNull(int index) const { return !has(index) || visitor->IsNull(index); }
    int GetFeildInt(int index) const { return has(index) ? visitor->GetFeildInt(index) : 0; }
    double GetFeildDouble(int index) const { return has(index) ? visitor->GetFeildDouble(index) : 0; }
    QString GetFeildString(int index) const
    {
        return has(index) ? visitor->GetFeildString(index) : QString();
    }
    QByteArray GetFeildBin(int index) const
    {
        return has(index) ? visitor->GetFeildBin(index) : QByteArray();
    }

    /// Id of the feature nearest to a point, the first of equals; -1 when there is none.
    int Nearest(const PointD& point);

private:
    bool has(int index) const { return visitor && index >= 0; }

    std::unique_ptr<IVisitor> visitor;
};
