#pragma once

#include "mapengine/map/core/visitor.h"

/// A number as people write it: no longer than it has to be, "2000000" and not "2e+06".
MAP_EXPORT QString NumberText(double number);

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
    // Values of the current row, by position, in the form wanted. Nothing, or 0, for an empty value and at
    // position -1.
    QVariant GetFeildValue(int index) const;
    bool IsNull(int index) const { return !GetFeildValue(index).isValid(); }
    qint64 GetFeildInt(int index) const;
    double GetFeildDouble(int index) const;
    QString GetFeildString(int index) const;
    QByteArray GetFeildBin(int index) const { return GetFeildValue(index).toByteArray(); }
    /// All of them, to be written elsewhere or later.
    std::vector<FieldAttrib> GetFeildValues() const;

    /// Id of the feature nearest to a point, the first of equals; -1 when there is none.
    int Nearest(const PointD& point);

private:
    std::unique_ptr<IVisitor> visitor;
};
