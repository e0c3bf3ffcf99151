#pragma once

#include "program/controls/cu_dialog.h"

class QComboBox;
class QLabel;
class QPushButton;

/// Buttons that page through a long list, and the size of its pages. What a page is, the list's owner knows.
class CRecordCtrl : public CCuDialog
{
    Q_OBJECT

public:
    enum Move : int
    {
        First = 1,
        Previous = 2,
        Next = 4,
        Last = 8
    };

    CRecordCtrl();

    /// Enables the buttons of these moves, as bits, and disables the others.
    void EnableButtons(int moves);
    int pageSize() const;

    void ReloadTexts() override;

signals:
    void pressed(CRecordCtrl::Move move);

private:
    std::vector<std::pair<Move, QPushButton*>> buttons;
    QLabel* sizeLabel;
    QComboBox* size;
};
