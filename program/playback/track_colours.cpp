#include "program/playback/track_colours.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

#include "program/controls/texts.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

CDlgLocus::CDlgLocus(QWidget* parent)
    : CCuDialog(parent), bySpeed(new QCheckBox), others(new QLabel), message(new QLabel), ok(new QPushButton)
{
    auto grid = new QGridLayout;
    grid->setHorizontalSpacing(8);
    grid->addWidget(bySpeed, 0, 0, 1, 6);
    for (size_t i = 0; i < swatches.size(); ++i) {
        swatches[i] = new QPushButton;
        swatches[i]->setFixedWidth(56);
        connect(swatches[i], &QPushButton::clicked, this, [this, i] { chooseColor(i); });
        grid->addWidget(swatches[i], int(i) + 1, 5);
    }
    for (size_t i = 0; i < bandCount; ++i) {
        Band& band = bands[i];
        band = {new QCheckBox, new QComboBox, new QComboBox};
        for (QComboBox* end : {band.from, band.to}) {
            for (int speed = 0; speed <= 200; speed += 10)
                end->addItem(QString::number(speed), speed);
            connect(end, &QComboBox::activated, this,
                    [this, i, isHigh = end == band.to] { testRange(i, isHigh); });
        }
        connect(band.enabled, &QCheckBox::clicked, this, [this](bool on) {
            if (on)
                bySpeed->setChecked(true);
        });
        const int row = int(i) + 1;
        grid->addWidget(band.enabled, row, 0);
        grid->addWidget(band.from, row, 1);
        grid->addWidget(new QLabel(u"–"_s), row, 2);
        grid->addWidget(band.to, row, 3);
        grid->addWidget(new QLabel(u"km/h"_s), row, 4);
    }
    grid->addWidget(others, int(bandCount) + 1, 0, 1, 5);
    connect(bySpeed, &QCheckBox::clicked, this, [this](bool on) {
        for (const Band& band : bands)
            band.enabled->setChecked(on);
    });

    Theme::setLook(message, Theme::Look::Error);
    message->setMinimumHeight(message->sizeHint().height());
    messageTime.setSingleShot(true);
    connect(&messageTime, &QTimer::timeout, message, &QLabel::clear);
    Theme::setLook(ok, Theme::Look::MainButton);
    connect(ok, &QPushButton::clicked, this, [this] {
        hide();
        emit confirmed(SaveColorSettings());
    });

    auto column = new QVBoxLayout(this);
    column->setSpacing(12);
    column->addLayout(grid);
    column->addWidget(message);
    column->addWidget(ok, 0, Qt::AlignRight);
    column->setSizeConstraint(QLayout::SetFixedSize);
    ReloadTexts();
}

void CDlgLocus::ReloadTexts()
{
    setWindowTitle(LoadText(328));
    bySpeed->setText(LoadText(324));
    for (size_t i = 0; i < bandCount; ++i)
        bands[i].enabled->setText(LoadText(325) + QString::number(i + 1));
    others->setText(LoadText(326));
    ok->setText(LoadText(327));
}

void CDlgLocus::LoadColorSettings(const GIS_TRACK_SEGMENT& segment)
{
    bySpeed->setChecked(segment.bySpeed);
    for (size_t i = 0; i < swatches.size(); ++i) {
        const GIS_TRACK_SEGMENT::Band& its = segment.bands[i];
        colors[i] = its.color;
        showColor(i);
        if (i == bandCount)
            break;
        bands[i].enabled->setChecked(its.enabled);
        bands[i].from->setCurrentIndex(std::max(0, bands[i].from->findData(its.from)));
        bands[i].to->setCurrentIndex(std::max(0, bands[i].to->findData(its.to)));
    }
    message->clear();
}

GIS_TRACK_SEGMENT CDlgLocus::SaveColorSettings() const
{
    GIS_TRACK_SEGMENT segment;
    segment.bySpeed = bySpeed->isChecked();
    for (size_t i = 0; i < bandCount; ++i)
        segment.bands[i] = {bands[i].enabled->isChecked(), bands[i].from->currentData().toInt(),
                            bands[i].to->currentData().toInt(), colors[i]};
    segment.bands.back() = {false, 0, 0, colors.back()};
    return segment;
}

/// A band that was given a wrong range is switched off. One whose high end is 0 has no range yet.
void CDlgLocus::testRange(size_t changed, bool isHigh)
{
    constexpr quint32 endsBelowBegin = 329, overlaps = 330;
    const Band& band = bands[changed];
    const int from = band.from->currentIndex(), to = band.to->currentIndex();
    if (to == 0 && !isHigh)
        return;
    const bool isShared = std::ranges::any_of(bands, [&](const Band& other) {
        return &other != &band &&
               std::max(from, other.from->currentIndex()) < std::min(to, other.to->currentIndex());
    });
    const quint32 fault = to < from ? endsBelowBegin : isShared ? overlaps : 0;
    if (!fault)
        return;
    band.from->setCurrentIndex(0);
    band.to->setCurrentIndex(0);
    band.enabled->setChecked(false);
    message->setText(LoadText(fault));
    messageTime.start(5s);
}

void CDlgLocus::chooseColor(size_t band)
{
    const QColor chosen = QColorDialog::getColor(QColor(colors[band]), this);
    if (!chosen.isValid())
        return;
    colors[band] = chosen.rgb();
    showColor(band);
}

void CDlgLocus::showColor(size_t band)
{
    swatches[band]->setStyleSheet(u"background: %1"_s.arg(QColor(colors[band]).name()));
}
