#pragma once

#include <QListWidget>

#include "mappage/tamsel.h"

/// Places found by their names, each with the marker that it has on the map.
class PlaceList : public QListWidget
{
    Q_OBJECT

public:
    explicit PlaceList(QWidget* parent);

    void Show(const std::vector<PlaceResult>& places);
    /// The address of one has come.
    void SetPlace(int index, const PlaceResult& place);
    /// Says why there are none.
    void ShowNote(const QString& text);

signals:
    /// The operator wants to see the place of that index.
    void chosen(int index);
};
