#pragma once

#include "mapengine/mapwindow/map_button.h"

/// Opens and closes a panel of a map page.
class PanelButton : public CMapButton
{
    Q_OBJECT

public:
    /// Image names the pictures NAMEShown.png and NAMEHidden.png.
    PanelButton(const QString& image, quint32 text, QWidget& panel, QWidget* page);

    void Open(bool open);

signals:
    void opened(bool open);

protected:
    void changeEvent(QEvent* event) override;

private:
    void loadText();

    QString image;
    quint32 textNumber;
    QWidget& panel;
};
