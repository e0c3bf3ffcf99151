/*
 * Settles on which side of a line a point lies where plain arithmetic cannot. Each product of the
 * area is split without loss into two doubles, which go into a sum that rounds only when it is
 * read.
 */
#include "mapengine/topology/plane/orientation.h"

namespace {
/// A sum without rounding: its terms, smallest first, have no bits in common.
class ExactSum
{
public:
    void add(double value)
    {
        // Terms are rewritten in place: kept never runs ahead of i, so nothing unread is
        // overwritten.
        int kept = 0;
        for (int i = 0; i < count; ++i) {
            const double sum = value + terms[i];
            const double part = sum - value;
            const double lost = (value - (sum - part)) + (terms[i] - part);
            if (lost != 0)
                terms[kept++] = lost;
            value = sum;
        }
        if (value != 0)
            terms[kept++] = value;
        count = kept;
    }

    void addProduct(double a, double b)
    {
        const double product = a * b;
        add(std::fma(a, b, -product));
        add(product);
    }

    double value() const
    {
        double total = 0;
        for (int i = 0; i < count; ++i)
            total += terms[i];
        return total;
    }

private:
    // Six products bring two terms each, and an add leaves at most one term more.
    double terms[12] = {};
    int count = 0;
};
} // namespace

double exactOrientation(const PointD& a, const PointD& b, const PointD& c)
{
    ExactSum area;
    area.addProduct(a.x, b.y);
    area.addProduct(-a.x, c.y);
    area.addProduct(-c.x, b.y);
    area.addProduct(-a.y, b.x);
    area.addProduct(a.y, c.x);
    area.addProduct(c.y, b.x);
    return area.value();
}
