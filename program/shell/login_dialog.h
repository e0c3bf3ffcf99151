#pragma once

#include <QComboBox>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>

#include "program/shell/login_attempt.h"
#include "program/state/remembered_users.h"

class CPngButton;
class QCheckBox;
class QPushButton;

/// Asks for language, server and user and signs in; accepted once that is done.
class CLoginDlg : public QDialog
{
    Q_OBJECT

public:
    /// The reason tells why the operator has to sign in again; empty when they know.
    CLoginDlg(CDunmarrowApp& app, const Words& reason);

    void reject() override;

protected:
    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void layOut();
    void ReloadTexts();
    void write(QLabel* label, const QString& words, int leastHeight);
    void ShowStatus(const Words& text);
    void showFailures();

    void fillServers();
    void fillUsers();
    void onServerChosen();
    void onUserChosen();
    void deleteServer();
    void deleteUser();
    void forgetServer(const QString& address);

    void logIn();
    void onHeldElsewhere(const QString& address);
    void onFinished(bool signedIn);
    void showHelp();

    CDunmarrowApp& app;
    LoginAttempt attempt;
    USER_INFO typed; ///< what the attempt was started with
    RememberedUsers users;

    QLabel* title;
    CPngButton* help;
    CPngButton* close;
    QLabel* version;
    QLabel* labels[5];
    QComboBox* language;
    QComboBox* server;
    QLineEdit* port;
    QComboBox* user;
    QLineEdit* password;
    QLabel* deleteServerLink;
    QLabel* deleteUserLink;
    QCheckBox* save;
    QPushButton* loginButton;
    QLabel* failures; ///< of the last session, that nobody has read yet
    QLabel* status;
    Words statusText;
};
