#include "mappage/legend.h"

#include <QPainter>

#include "mapengine/render/point_picture.h"
#include "mapengine/render/render_manager.h"

namespace {

/// In two narrow lines when it is too long for one.
void drawCaption(QPainter& painter, QRect box, const QString& text)
{
    const qsizetype space = text.lastIndexOf(u' ');
    if (space < 0 || painter.fontMetrics().horizontalAdvance(text) <= box.width()) {
        painter.drawText(box, Qt::AlignVCenter, text);
    } else {
        constexpr int half = 7;
        painter.drawText(box.translated(0, -half), Qt::AlignVCenter, text.left(space));
        painter.drawText(box.translated(0, half), Qt::AlignVCenter, text.mid(space + 1));
    }
}

} // namespace

void drawLegend(QPainter& painter, const std::function<QString(quint32 number)>& text)
{
    struct Entry
    {
        QPoint middle; ///< of its symbol
        uint32_t pointType;
        quint32 text;
        QRect caption;
        int fontSize;
    };
    constexpr int pinShift = 6; // pins lie that far left of their point
    const auto vehicle = [](int row, uint32_t pointType, quint32 text) {
        const int y = 19 + 31 * row;
        return Entry{{24 + pinShift, y}, pointType, text, {50, y - 15, 104, 30}, 13};
    };
    const auto mark = [](int x, int y, uint32_t pointType, quint32 text) {
        return Entry{{x, y}, pointType, text, {x + 15, y - 15, 48, 30}, 12};
    };
    const Entry entries[] = {
        vehicle(0, 9920020, 50),     vehicle(1, 9900002, 51),     vehicle(2, 9903002, 52),
        vehicle(3, 9902002, 49),     mark(19, 148, 9920002, 102), mark(91, 148, 9920001, 101),
        mark(17, 181, 9920012, 104), mark(91, 181, 9920011, 103),
    };

    painter.save();
    const QRect panel({}, legendSize);
    painter.fillRect(panel, QColor(0xFF8D9EAE));
    painter.fillRect(panel.adjusted(1, 1, -1, -1), QColor(0xFFF3F4F5));
    painter.fillRect(8, 129, 140, 1, QColor(0xFFC3CCD3));
    painter.setPen(QColor(0xFF2D3E50));
    QFont font = painter.font();
    const double zoom = CRenderManager::m_RenderContex.dpiX / 96.0;
    for (const Entry& entry : entries) {
        PointPicture picture(entry.pointType);
        picture.image.setDevicePixelRatio(zoom);
        painter.drawImage(entry.middle + QPointF(picture.corner) / zoom, picture.image);
        font.setPixelSize(entry.fontSize);
        painter.setFont(font);
        drawCaption(painter, entry.caption, text(entry.text));
    }
    painter.restore();
}
