/*
 * Adds to the plain map widget what a ready window needs: it passes the map's notices on as
 * signals, keeps a navigation control in its corner, opens the style dialogs and handles the keys.
 * The dialogs and the question before deleting run their own event loops, so the map can change
 * while they are open.
 */
#include "mapengine/mapwindow/map_x_wnd.h"

#include <QKeyEvent>

#include "mapengine/map/editing/edit_commands.h"
#include "mapengine/mapwindow/geo_nav_ctrl.h"
#include "mapengine/mapwindow/map_text.h"
#include "mapengine/mapwindow/style_dialogs.h"
#include "support/base/seam.h"
#include "support/base/text.h"

CMapXWnd::CMapXWnd(QWidget* parent) : MapWidget(parent)
{
    // Both Tab and a click give it the focus, without which keyPressEvent gets no keys.
    setFocusPolicy(Qt::StrongFocus);
}

void CMapXWnd::OnMapChanged()
{
    emit viewChanged();
}

void CMapXWnd::OnLayerOpen(CGeoLayer& layer, const QString& error)
{
    emit layerOpened(&layer, error);
    RedrawMap();
}

// The control

void CMapXWnd::SetNavCtrl(const QPoint& offset, bool anchorLeft)
{
    // A later call changes nothing, not even the offset.
    if (control)
        return;
    controlOffset = offset;
    controlLeft = anchorLeft;
    control = new CGeoNavCtrl(*this);
    placeControl();
    control->show();
}

void CMapXWnd::placeControl()
{
    if (!control)
        return;
    // From the right, in a window 800 wide, an offset of 10 and a control 60 wide give x = 730.
    // This depends on the width, so each resize places the control anew.
    const int x = controlLeft ? controlOffset.x() : width() - controlOffset.x() - control->width();
    control->move(x, controlOffset.y());
}

void CMapXWnd::resizeEvent(QResizeEvent* event)
{
    MapWidget::resizeEvent(event);
    placeControl();
    OnMapChanged();
}

// Styles

template <typename Dialog>
static bool changeIn(SYMBOL_STYLE& style, QWidget* parent)
{
    // The dialog works on a copy; the caller's style is written only after OK.
    Dialog dialog(style, parent);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    style = dialog.GetStyle();
    return true;
}

bool CMapXWnd::UpdateSymbol(SYMBOL_STYLE& pointStyle)
{
    return changeIn<CDlgPointStyle>(pointStyle, this);
}

bool CMapXWnd::UpdateLineType(SYMBOL_STYLE& lineStyle)
{
    return changeIn<CDlgLineType>(lineStyle, this);
}

bool CMapXWnd::UpdateFillType(SYMBOL_STYLE& fillStyle)
{
    return changeIn<CDlgFillType>(fillStyle, this);
}

bool CMapXWnd::UpdateLabelStyle(SYMBOL_STYLE& style, LABEL_INFO& label)
{
    CDlgLabelStyle dialog(style, label, this);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    style = dialog.GetStyle();
    label = dialog.GetLabel();
    return true;
}

// Keys. They act when pressed: the release of the Esc that closes a dialog comes here, too.

void CMapXWnd::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Escape)
        GetCurToolObject()->Cancel();
    else if (event->key() == Qt::Key_Delete)
        RemoveSelect();
    else
        MapWidget::keyPressEvent(event);
}

void CMapXWnd::RemoveSelect()
{
    // The layer is remembered by its number, not its pointer, because it may be deleted while the
    // question is open. The check runs before the question, to ask only where deleting is
    // possible, and again after it.
    const int id = GetGeoLayerList()->GetSelectLayer();
    const auto deletable = [&]() -> CGeoVectLayer* {
        auto* layer = dynamic_cast<CGeoVectLayer*>(GetGeoLayerList()->GetLayerByID(id));
        const CGeoDataProvider* store = layer ? layer->GetDataProvider() : nullptr;
        return store && layer->editable && store->IsEditing() ? layer : nullptr;
    };
    if (!deletable() || !showMessage(MapText(112), MapText(0), MessageKind::Question))
        return;
    CGeoVectLayer* layer = deletable(); // if it is still there after the question
    if (!layer)
        return;

    QString reason;
    // The command that comes back goes to the undo manager.
    GetUnReManager().AddCmd(layer->DeleteSelected(reason));
    RedrawMap();
    // Whatever is still selected after the deletion was refused.
    if (const int refused = layer->GetSelectFeatureCount(); refused > 0)
        showMessage(fillText(MapText(113), {refused, reason}), MapText(0), MessageKind::Notice);
}
