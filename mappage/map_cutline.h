#pragma once

#include <QPixmap>
#include <QWidget>

/// The legend panel of a map page.
class CMapCutline : public QWidget
{
    Q_OBJECT

public:
    explicit CMapCutline(QWidget* page);

protected:
    void paintEvent(QPaintEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    QPixmap picture; ///< drawn once for each language and resolution
};
