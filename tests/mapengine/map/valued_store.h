#pragma once

#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/mem_data_provider.h"
#include "mapengine/map/core/wrapping_visitors.h"

/// A store whose features have their label as the attribute "value".
class ValuedStore : public CGeoMemDataProvider
{
public:
    CGeoDataSets QueryDataByBound(const RectB& box, const std::optional<QStringList>& fields,
                                  const QString& condition) override
    {
        return withValues(CGeoMemDataProvider::QueryDataByBound(box, fields, condition));
    }
    CGeoDataSets GetFeatureById(const std::vector<int>& ids) override
    {
        return withValues(CGeoMemDataProvider::GetFeatureById(ids));
    }
    CopySource copySource(const std::optional<QStringList>& fields = {}) override
    {
        return [source = CGeoMemDataProvider::copySource(fields)](QString& error) {
            return withValues(source(error));
        };
    }

    CGeoFeildList GetFeildList() const override { return {{.name = QStringLiteral("value")}}; }

    int add(CFeature&& feature, const QString& value)
    {
        feature.SetLabel(value);
        InsertElement(feature);
        return feature.GetGraphID();
    }
    int addSquare(double x, double y, const QString& value)
    {
        return add(CGeoPolygon::CreateRectangle({x - 20, y - 20, x + 20, y + 20}), value);
    }

private:
    class Rows : public CWrappingVisitor
    {
    public:
        explicit Rows(CGeoDataSets rows) : CWrappingVisitor(std::move(rows)) {}
        const CFeature* GetNext() override { return current = inner.GetNext(); }
        const CGeoFeildList& GetFeildList() const override
        {
            static const CGeoFeildList fields{{.name = QStringLiteral("value")}};
            return fields;
        }
        QVariant GetFeildValue(int) const override
        {
            return current && !current->GetLabel().isEmpty() ? current->GetLabel() : QVariant();
        }

    private:
        const CFeature* current = nullptr;
    };
    static CGeoDataSets withValues(CGeoDataSets rows)
    {
        return CGeoDataSets(std::make_unique<Rows>(std::move(rows)));
    }
};
