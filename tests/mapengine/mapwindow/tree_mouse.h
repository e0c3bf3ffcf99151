#pragma once

#include <QGuiApplication>
#include <QTest>
#include <QTimer>
#include <QTreeWidget>
#include <QWindow>

/// Windows without a screen have no drag and drop: such tests run on a virtual display.
inline bool canDrag()
{
    return QGuiApplication::platformName() != u"offscreen";
}

/// Drags items of a tree with the mouse.
class TreeMouse
{
public:
    explicit TreeMouse(QTreeWidget& tree) : tree(tree)
    {
        if (!QTest::qWaitForWindowExposed(tree.window()))
            qWarning("the tree's window does not show");
    }

    QPoint at(const QTreeWidgetItem* item) const
    {
        const QRect row = tree.visualItemRect(item);
        return {row.left() + 30, row.center().y()};
    }

    void doubleClick(const QTreeWidgetItem* item) const
    {
        QTest::mouseDClick(tree.window()->windowHandle(), Qt::LeftButton, {},
                           tree.viewport()->mapTo(tree.window(), at(item)));
    }

    void drag(const QTreeWidgetItem* item, const QTreeWidgetItem* target) const
    {
        drag(item, tree, at(target));
    }
    void drag(const QTreeWidgetItem* item, const QTreeWidget& to, const QPoint& place) const
    {
        // The drag takes over until its end: what follows the first movement is done by timers.
        QWindow* window = tree.window()->windowHandle();
        const QPoint from = tree.viewport()->mapTo(tree.window(), at(item));
        const QPoint end = tree.window()->mapFromGlobal(to.viewport()->mapToGlobal(place));
        const auto later = [window](int milliseconds, const QPoint& point, bool release) {
            QTimer::singleShot(milliseconds, window, [=] {
                QTest::mouseMove(window, point);
                if (release)
                    QTest::mouseRelease(window, Qt::LeftButton, {}, point);
            });
        };
        QTest::mousePress(window, Qt::LeftButton, {}, from);
        later(100, end - QPoint(2, 0), false);
        later(250, end, false);
        later(400, end, true);
        for (int x = 5; x <= 20; x += 5)
            QTest::mouseMove(window, from + QPoint(x, 0));
        QTest::qWait(600);
    }

private:
    QTreeWidget& tree;
};
