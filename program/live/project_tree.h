#pragma once

#include <QTreeWidget>

#include "program/state/dunmarrow_app.h"

class EmptyNote;

/// The preview plans, to be run, paused and stopped.
class CProjectTree : public QTreeWidget
{
    Q_OBJECT

public:
    explicit CProjectTree(CDunmarrowApp& app);

    void ReloadTexts();

signals:
    /// The operator is about to start a plan, and wants to see it.
    void starting();

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void fill();
    void showRunning();
    void start(int plan);
    /// The place of a plan; -1 for none.
    int planOf(const QTreeWidgetItem* item) const;

    CDunmarrowApp& app;
    const QList<QIcon> images;
    EmptyNote* emptyNote;
};
