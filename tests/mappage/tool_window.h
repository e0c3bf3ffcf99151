#pragma once

#include <QAbstractButton>
#include <QApplication>
#include <QMouseEvent>
#include <QTest>

#include "mappage/tamsel.h"

/// A map page with every tool in a window of its own, which is used with the mouse.
class ToolWindow : public QWidget
{
public:
    ToolWindow()
    {
        resize(800, 600);
        page = GisCreateSorvan(this);
        GisRegisterCallBack(page,
                            {.areaSearched = [this](const RectB& area) { searched.push_back(area); },
                             .fenceDrawn = [this](const GIS_ENCLOSURE& fence) { fences.push_back(fence); },
                             .lineDrawn = [this](const GIS_PRELINE& line) { lines.push_back(line); },
                             .drawingsCleared = [this] { clearDrawings(); },
                             .trackEnded = [this](const DeviceId& vehicle) { ended.push_back(vehicle); },
                             .trackAlarmChosen = [this](qint64 time) { alarms.push_back(time); }});
        GisSetSorvanOpction(page, {.distance = true,
                                   .area = true,
                                   .circle = true,
                                   .rectangle = true,
                                   .polygon = true,
                                   .route = true,
                                   .clearDrawings = true,
                                   .layers = true,
                                   .searchVehicles = true,
                                   .savePicture = true});
        for (QWidget* child : findChildren<QWidget*>()) {
            if (child->inherits("CGeoSorvan"))
                map = child;
        }
        show();
    }

    /// Clicks a tool's button; see MapCommand for the names.
    void choose(const QString& tool) { QTest::mouseClick(findChild<QAbstractButton*>(tool), Qt::LeftButton); }
    void moveTo(const QPoint& place, Qt::MouseButtons held = {})
    {
        QMouseEvent move(QEvent::MouseMove, place, map->mapToGlobal(place), Qt::NoButton, held, {});
        QApplication::sendEvent(map, &move);
    }
    void click(const QPoint& place, Qt::MouseButton button = Qt::LeftButton)
    {
        moveTo(place);
        QTest::mouseClick(map, button, {}, place);
        hear();
    }
    void doubleClick(const QPoint& place)
    {
        click(place);
        QTest::mouseDClick(map, Qt::LeftButton, {}, place);
        QTest::mouseRelease(map, Qt::LeftButton, {}, place);
        hear();
    }
    void press(const QPoint& place)
    {
        moveTo(place);
        QTest::mousePress(map, Qt::LeftButton, {}, place);
    }
    void release(const QPoint& place)
    {
        moveTo(place, Qt::LeftButton);
        QTest::mouseRelease(map, Qt::LeftButton, {}, place);
        hear();
    }
    void drag(const QPoint& from, const QPoint& to)
    {
        press(from);
        release(to);
    }
    /// Clicks some places and finishes with a double click at the last one.
    void draw(std::initializer_list<QPoint> corners)
    {
        for (const QPoint* corner = corners.begin(); corner + 1 != corners.end(); ++corner)
            click(*corner);
        doubleClick(*(corners.end() - 1));
    }

    CGisMapPage* page = nullptr;
    QWidget* map = nullptr;

    // What the page has told.
    std::vector<RectB> searched;
    std::vector<GIS_ENCLOSURE> fences;
    std::vector<GIS_PRELINE> lines;
    std::vector<DeviceId> ended;
    std::vector<qint64> alarms;

protected:
    void resizeEvent(QResizeEvent*) override { GisMoveSorvan(page, rect()); }

private:
    /// The page tells what was drawn once the tool has ended.
    void hear() const { QCoreApplication::sendPostedEvents(map, QEvent::MetaCall); }
    void clearDrawings()
    {
        for (const GIS_ENCLOSURE& fence : std::exchange(fences, {}))
            GisClearEnclosure(page, fence.id);
        for (const GIS_PRELINE& line : std::exchange(lines, {}))
            GisClearPreLine(page, line.id);
    }
};
