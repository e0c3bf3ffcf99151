#pragma once

#include <QComboBox>
#include <QFrame>

#include "mapengine/mapwindow/export.h"

class QListWidget;

enum class StyleKind
{
    Line,
    Fill,
    Point,
    Label
};

/// Shows a style of the symbol library by its code, and lets one be chosen from all of its kind.
class MAPWINDOW_EXPORT CStylePicker : public QComboBox
{
    Q_OBJECT

public:
    static constexpr int none = -1;

    explicit CStylePicker(StyleKind kind, int code = none, QWidget* parent = nullptr);

    int GetCode() const { return code; }
    void SetCode(int code);

    void showPopup() override;

signals:
    void opened(int code);
    void closed();
    void dismissed();
    /// Also when it is the one that was there before.
    void codeChosen(int code);
    void codeChanged(int code);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    void choose(int chosen);

    const StyleKind kind;
    int code;
};

/// The open list of a picker.
class CStylePopup : public QFrame
{
    Q_OBJECT

public:
    CStylePopup(StyleKind kind, int code, QWidget* parent);

signals:
    void codeChosen(int code);
    void dismissed();

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    void choose(int code);

    QListWidget* list;
    bool isChosen = false;
};
