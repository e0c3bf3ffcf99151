#include "mapengine/map/core/data_sets.h"

#include <cmath>

#include <QLocale>

static const CGeoFeildList noFeilds;

const CGeoFeildList& IVisitor::GetFeildList() const
{
    return noFeilds;
}

QString NumberText(double number)
{
    // The shortest form would choose the exponent for every round number.
    const bool isUsual = number == 0 || (std::abs(number) >= 1e-4 && std::abs(number) < 1e15);
    return QString::number(number, isUsual ? 'f' : 'g', QLocale::FloatingPointShortest);
}

void CGeoDataSets::Rewind()
{
    if (visitor)
        visitor->Rewind();
}

const CGeoFeildList& CGeoDataSets::GetFeildList() const
{
    return visitor ? visitor->GetFeildList() : noFeilds;
}

QVariant CGeoDataSets::GetFeildValue(int index) const
{
    return visitor && index >= 0 && index < int(visitor->GetFeildList().size())
               ? visitor->GetFeildValue(index)
               : QVariant();
}

qint64 CGeoDataSets::GetFeildInt(int index) const
{
    const QVariant value = GetFeildValue(index);
    bool whole = false;
    const qint64 number = value.typeId() == QMetaType::Double ? 0 : value.toLongLong(&whole);
    return whole ? number : qint64(std::clamp(value.toDouble(), -9.2e18, 9.2e18));
}

double CGeoDataSets::GetFeildDouble(int index) const
{
    return GetFeildValue(index).toDouble();
}

QString CGeoDataSets::GetFeildString(int index) const
{
    const QVariant value = GetFeildValue(index);
    return value.typeId() == QMetaType::Double ? NumberText(value.toDouble()) : value.toString();
}

std::vector<FieldAttrib> CGeoDataSets::GetFeildValues() const
{
    std::vector<FieldAttrib> values;
    const CGeoFeildList& fields = GetFeildList();
    for (int i = 0; i < int(fields.size()); ++i)
        values.push_back({fields[size_t(i)].name, fields[size_t(i)].type, GetFeildValue(i)});
    return values;
}

int CGeoDataSets::Nearest(const PointD& point)
{
    int id = -1;
    double least = std::numeric_limits<double>::infinity();
    while (const CFeature* feature = GetNext()) {
        if (feature->IsPtIn(point))
            return feature->GetGraphID();
        const auto nearest = feature->ClosestPoints(point);
        if (nearest && point.Distance2(nearest->point) < least) {
            least = point.Distance2(nearest->point);
            id = feature->GetGraphID();
        }
    }
    return id;
}
