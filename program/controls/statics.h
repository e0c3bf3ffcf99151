#pragma once

#include <QImage>
#include <QLabel>

/// A text in a colour of its own.
class CColorStatic : public QLabel
{
    Q_OBJECT

public:
    using QLabel::QLabel;

    void SetTextColor(const QColor& color);
    /// Fills the label's ground, which is transparent otherwise.
    void SetBkColor(const QColor& color);
};

/// Shows a picture file, or nothing but its ground where video is drawn over it.
class CShowStaic : public QWidget
{
    Q_OBJECT

public:
    explicit CShowStaic(QWidget* parent = nullptr);

    /// Fitted pictures keep their proportions and are never enlarged; others fill the whole area. False when
    /// the file holds no picture; the one before stays.
    bool SetImage(const QString& path, bool fit, const QColor& ground = QColor(31, 29, 30));
    void ShowImage(bool show);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QImage picture;
    QColor ground{31, 29, 30};
    bool fitted = true;
    bool shown = true;
};
