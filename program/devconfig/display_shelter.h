#pragma once

#include "netclient/devcontrol/display_param.h"
#include "program/devconfig/item_page.h"
#include "program/devconfig/marked_picture.h"

/// The covers of a picture, at most four. A drag adds one; a click selects those below it, or no more.
class COverlayStatic : public MarkedPicture
{
    Q_OBJECT

public:
    using Areas = decltype(VxPlat_SoleVideoCover_t::areas);

    explicit COverlayStatic(CDunmarrowApp& app);

    void setAreas(const Areas& areas);
    const Areas& areas() const { return all; }
    void removeSelected();

protected:
    void drawMarks(QPainter& painter, const QRect& picture) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    static QRect placeOf(const CoverArea& area, const QRect& picture);
    void add(const QRect& place);

    Areas all{};
    std::array<bool, std::tuple_size_v<Areas>> selected{};
    std::optional<QPoint> start; ///< of the drag
    QRect band;                  ///< what it spans
};

/// Parts of a camera's picture that nobody sees.
class CDisplayShelter : public CameraPage<VideoCoverParam>
{
    Q_OBJECT

public:
    explicit CDisplayShelter(CDunmarrowApp& app);

private:
    bool valuesRead() override;
    void valuesShown() override;

    COverlayStatic* covers;
};
