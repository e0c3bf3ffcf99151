#pragma once

#include <QDialog>

#include "mapengine/mapwindow/export.h"
#include "mapengine/render/style_records.h"

class QBoxLayout;

/// What the dialogs below have in common: they change a copy of a style, which is to be taken after OK. Only
/// what somebody changes in a field is written, so that nothing is lost that the field can't show.
class MAPWINDOW_EXPORT StyleDialog : public QDialog
{
    Q_OBJECT

public:
    const SYMBOL_STYLE& GetStyle() const { return style; }

protected:
    /// The title is a text of the map's windows.
    StyleDialog(quint32 title, const SYMBOL_STYLE& style, QWidget* parent);

    SYMBOL_STYLE style;
    QBoxLayout* fields; ///< above the buttons
};

class MAPWINDOW_EXPORT CDlgLineType : public StyleDialog
{
    Q_OBJECT

public:
    explicit CDlgLineType(const SYMBOL_STYLE& style, QWidget* parent = nullptr);
};

class MAPWINDOW_EXPORT CDlgFillType : public StyleDialog
{
    Q_OBJECT

public:
    explicit CDlgFillType(const SYMBOL_STYLE& style, QWidget* parent = nullptr);
};

class MAPWINDOW_EXPORT CDlgPointStyle : public StyleDialog
{
    Q_OBJECT

public:
    explicit CDlgPointStyle(const SYMBOL_STYLE& style, QWidget* parent = nullptr);
};

/// Its font colours are always opaque.
class MAPWINDOW_EXPORT CDlgLabelStyle : public StyleDialog
{
    Q_OBJECT

public:
    CDlgLabelStyle(const SYMBOL_STYLE& style, const LABEL_INFO& label, QWidget* parent = nullptr);

    const LABEL_INFO& GetLabel() const { return label; }

private:
    LABEL_INFO label;
};
