#pragma once

#include <QAbstractItemView>
#include <QScrollBar>

/// A table whose columns stay where the operator scrolled them when a row is chosen, by any cell.
template <class View>
class SteadyColumns : public View
{
public:
    using View::View;

    void scrollTo(const QModelIndex& index,
                  QAbstractItemView::ScrollHint hint = QAbstractItemView::EnsureVisible) override
    {
        const int place = this->horizontalScrollBar()->value();
        View::scrollTo(index, hint);
        this->horizontalScrollBar()->setValue(place);
    }
};
