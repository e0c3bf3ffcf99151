#pragma once

#include <QLabel>

class QAbstractItemView;

/// Tells over the last row of a list how it goes while the rows are loaded anew. An empty list says it by its
/// EmptyNote.
class FootNote : public QLabel
{
    Q_OBJECT

public:
    explicit FootNote(QAbstractItemView* list);

    /// Empty: there is nothing to tell.
    void tell(const QString& news);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void place();

    QAbstractItemView* list;
};
