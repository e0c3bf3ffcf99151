#pragma once

#include <QApplication>
#include <QCheckBox>
#include <QColorDialog>
#include <QLabel>
#include <QPushButton>
#include <QTimer>

/// The field of a dialog that a text stands beside, or on.
template <typename Field>
Field& field(const QDialog& dialog, QStringView text)
{
    for (const QLabel* label : dialog.findChildren<QLabel*>()) {
        QWidget* beside = label->text() == text ? label->buddy() : nullptr;
        if (auto found = qobject_cast<Field*>(beside))
            return *found;
        if (auto found = beside ? beside->findChild<Field*>() : nullptr)
            return *found;
    }
    if constexpr (std::is_same_v<Field, QCheckBox>) {
        for (QCheckBox* box : dialog.findChildren<QCheckBox*>()) {
            if (box->text() == text)
                return *box;
        }
    }
    qFatal("no such field: %s", qPrintable(text.toString()));
}

inline void pickColor(QPushButton& button, const QColor& color)
{
    QTimer::singleShot(0, &button, [color] {
        auto dialog = qobject_cast<QColorDialog*>(QApplication::activeModalWidget());
        dialog->setCurrentColor(color);
        dialog->accept();
    });
    button.click();
}
