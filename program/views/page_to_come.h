#pragma once

#include "program/views/page.h"

class QLabel;

/// Stands in for a page that the program does not have yet, and says so.
class PageToCome : public CPage
{
    Q_OBJECT

public:
    /// The number of the text that names the page.
    explicit PageToCome(quint32 name);

    void ReloadTexts() override;

private:
    const quint32 name;
    QLabel* title;
    QLabel* note;
};
