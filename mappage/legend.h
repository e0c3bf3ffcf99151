#pragma once

#include <functional>

#include <QSize>
#include <QString>

class QPainter;

/// Explains the pins: the states of a vehicle, its engine and its seal.
constexpr QSize legendSize(156, 202);

/// Fills a rectangle of that size at the origin. The symbols of the map are loaded; text gives the interface
/// text of a number.
void drawLegend(QPainter& painter, const std::function<QString(quint32 number)>& text);
