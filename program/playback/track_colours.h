#pragma once

#include <QTimer>

#include "mappage/tamsel.h"
#include "program/controls/cu_dialog.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QPushButton;

/// The colours of tracks by speed: five bands of their own, and one colour for all other speeds.
class CDlgLocus : public CCuDialog
{
    Q_OBJECT

public:
    explicit CDlgLocus(QWidget* parent);

    void LoadColorSettings(const GIS_TRACK_SEGMENT& colors);
    GIS_TRACK_SEGMENT SaveColorSettings() const;

    void ReloadTexts() override;

signals:
    void confirmed(const GIS_TRACK_SEGMENT& colors);

private:
    static constexpr size_t bandCount = 5;
    struct Band
    {
        QCheckBox* enabled = nullptr;
        QComboBox* from = nullptr;
        QComboBox* to = nullptr;
    };
    void testRange(size_t band, bool isHigh);
    void chooseColor(size_t band);
    void showColor(size_t band);

    QCheckBox* bySpeed;
    std::array<Band, bandCount> bands;
    std::array<QPushButton*, bandCount + 1> swatches{}; ///< the last one for other speeds
    std::array<QRgb, bandCount + 1> colors{};
    QLabel* others;
    QLabel* message;
    QPushButton* ok;
    QTimer messageTime;
};
