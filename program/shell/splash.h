#pragma once

#include <QPixmap>
#include <QTimer>
#include <QWidget>

class CPngButton;

/// The picture that tells what the program waits for: between the login and the main window, and while a
/// session ends.
class CSplashDlg : public QWidget
{
    Q_OBJECT

public:
    /// Without a way to leave it takes no keys, either.
    explicit CSplashDlg(const QString& title, bool mayLeave = true);

    /// What is being done; dots after it show that it goes on.
    void SetText(const QString& text);
    /// Why it takes longer; empty when all is well.
    void SetTrouble(const QString& text);

signals:
    /// The operator wants back to the login window.
    void left();

protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    const QString title;
    QPixmap picture;
    QString status;
    QString trouble;
    int dots = 0;
    QTimer beat;
};
