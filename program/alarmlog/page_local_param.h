/*
 * Extends SettingsWindow by a title that ReloadTexts() sets again.
 */
#pragma once

#include "program/views/settings_window.h"

/// The administration window.
class CPageLocalParam : public SettingsWindow
{
    Q_OBJECT

public:
    explicit CPageLocalParam(QWidget* parent);

    void ReloadTexts() override;
};
