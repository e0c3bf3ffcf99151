/*
 * Pins a label to the lower edge of a list, as high as its wrapped text needs, and follows the
 * list's size. tell() alone decides whether it shows, so rows that come or go later change nothing
 * until the next call.
 */
#include "program/controls/foot_note.h"

#include <QAbstractItemView>
#include <QEvent>

#include "program/controls/theme.h"

FootNote::FootNote(QAbstractItemView* list) : QLabel(list), list(list)
{
    setAutoFillBackground(true);
    setPalette(QColor(Theme::well));
    setContentsMargins(8, 4, 8, 4);
    setWordWrap(true);
    list->installEventFilter(this);
    tell({});
}

void FootNote::tell(const QString& news)
{
    setText(news);
    setVisible(!news.isEmpty() && list->model()->rowCount() > 0);
    place();
}

void FootNote::place()
{
    const int height = heightForWidth(list->width());
    setGeometry(0, list->height() - height, list->width(), height);
}

bool FootNote::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Resize)
        place();
    return QLabel::eventFilter(watched, event);
}
