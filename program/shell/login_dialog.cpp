#include "program/shell/login_dialog.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QIntValidator>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QPointer>
#include <QPushButton>
#include <QWindow>

#include "program/controls/cu_dialog.h"
#include "program/controls/png_button.h"
#include "program/controls/skin.h"
#include "program/controls/texts.h"
#include "program/controls/window_messages.h"
#include "program/shell/program_version.h"
#include "program/state/helpers.h"
#include "support/base/seam.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int titleHeight = 34;
constexpr int dragHeight = 55; ///< the upper part by which the window is moved
constexpr int longestText = 32;

QString linkTo(const QString& text)
{
    return u"<a href=\"#\" style=\"color:%1;text-decoration:none\">%2</a>"_s.arg(
        QColor(Theme::accentText).name(), text.toHtmlEscaped());
}
} // namespace

CLoginDlg::CLoginDlg(CDunmarrowApp& app, const Words& reason) : app(app), attempt(app)
{
    setWindowFlags(Qt::Window | Qt::FramelessWindowHint);
    setAttribute(Qt::WA_TranslucentBackground);
    layOut();

    for (const EditionLanguageEntry& entry : app.languages())
        language->addItem(entry.LanguageType, entry.sequence - 1);
    users.ReadUserFile();
    fillServers();
    ReloadTexts();
    ShowStatus(reason);
    password->setFocus();
    layout()->activate();
    move(screen()->availableGeometry().center() - rect().center());

    connect(language, &QComboBox::activated, this,
            [this] { this->app.LoadLanguage(language->currentData().toInt()); });
    connect(server, &QComboBox::activated, this, &CLoginDlg::onServerChosen);
    connect(user, &QComboBox::activated, this, &CLoginDlg::onUserChosen);
    connect(deleteServerLink, &QLabel::linkActivated, this, &CLoginDlg::deleteServer);
    connect(deleteUserLink, &QLabel::linkActivated, this, &CLoginDlg::deleteUser);
    connect(loginButton, &QPushButton::clicked, this, &CLoginDlg::logIn);
    connect(help, &CPngButton::clicked, this, &CLoginDlg::showHelp);
    connect(close, &CPngButton::clicked, this, &QDialog::reject);
    connect(&attempt, &LoginAttempt::statusChanged, this, &CLoginDlg::ShowStatus);
    connect(&attempt, &LoginAttempt::heldElsewhere, this, &CLoginDlg::onHeldElsewhere);
    connect(&attempt, &LoginAttempt::finished, this, &CLoginDlg::onFinished);
    connect(&app.failures, &Failures::told, this, &CLoginDlg::showFailures);
}

void CLoginDlg::layOut()
{
    title = new QLabel;
    help = new CPngButton;
    help->SetPngImage(u"Login_Btn_Help.png"_s);
    close = new CPngButton;
    close->SetPngImage(u"Login_Btn_Close.png"_s);
    auto titleRow = new QHBoxLayout;
    titleRow->addWidget(title, 1);
    titleRow->addWidget(help);
    titleRow->addWidget(close);

    auto logo = new QLabel;
    if (const QString path = app.edition().skinFolder + "Login_Logo.png"_L1; QFile::exists(path))
        logo->setPixmap(LoadSkinImage(path));
    version = new QLabel;
    Theme::setLook(version, Theme::Look::Note);
    auto logoRow = new QHBoxLayout;
    logoRow->addWidget(logo);
    logoRow->addWidget(version, 1, Qt::AlignBottom);

    language = new QComboBox;
    server = new QComboBox;
    port = new QLineEdit;
    user = new QComboBox;
    password = new QLineEdit;
    for (QComboBox* box : {server, user}) {
        box->setEditable(true);
        box->setInsertPolicy(QComboBox::NoInsert);
        box->setCompleter(nullptr); // it would turn 10.0.0.1 into 10.0.0.10
    }
    user->lineEdit()->setMaxLength(longestText);
    port->setMaxLength(5);
    port->setValidator(new QIntValidator(0, 65535, port));
    password->setMaxLength(longestText);
    password->setEchoMode(QLineEdit::Password);
    deleteServerLink = new QLabel;
    deleteUserLink = new QLabel;
    for (QLabel* link : {deleteServerLink, deleteUserLink}) {
        link->setTextFormat(Qt::RichText);
        link->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    }

    auto form = new QGridLayout;
    form->setColumnMinimumWidth(0, 98);
    form->setColumnMinimumWidth(2, 46);
    form->setVerticalSpacing(6);
    QWidget* const fields[] = {language, server, port, user, password};
    for (int row = 0; row < 5; ++row) {
        fields[row]->setFixedWidth(164);
        labels[row] = new QLabel;
        form->addWidget(labels[row], row, 0, Qt::AlignRight);
        form->addWidget(fields[row], row, 1);
    }
    form->addWidget(deleteServerLink, 1, 2);
    form->addWidget(deleteUserLink, 3, 2);
    save = new QCheckBox;
    save->setChecked(true);
    form->addWidget(save, 5, 1);
    loginButton = new QPushButton;
    loginButton->setDefault(true);
    loginButton->setFixedHeight(32);
    Theme::setLook(loginButton, Theme::Look::MainButton);
    form->setRowMinimumHeight(6, 4);
    form->addWidget(loginButton, 7, 1);

    failures = new QLabel;
    status = new QLabel;
    for (QLabel* label : {failures, status}) {
        label->setWordWrap(true);
        label->setMargin(6);
        label->setTextFormat(Qt::PlainText);
        // The form decides how wide the window is.
        QSizePolicy policy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        policy.setRetainSizeWhenHidden(label == status);
        label->setSizePolicy(policy);
        label->setStyleSheet(
            u"color:%1;background:%2"_s.arg(QColor(Theme::loginStatus).name(), QColor(Theme::well).name()));
    }
    status->setAlignment(Qt::AlignCenter);

    auto layout = new QVBoxLayout(this);
    layout->setContentsMargins(5, 0, 5, 18);
    layout->setSpacing(14);
    titleRow->setContentsMargins(5, 5, 2, 5);
    logoRow->setContentsMargins(10, 0, 10, 0);
    form->setContentsMargins(0, 0, 0, 0);
    layout->addLayout(titleRow);
    layout->addLayout(logoRow);
    layout->addLayout(form);
    layout->addWidget(failures);
    layout->addWidget(status);
    layout->setSizeConstraint(QLayout::SetFixedSize);
}

void CLoginDlg::ReloadTexts()
{
    const EditionLanguageEntry& edition = app.edition();
    setWindowTitle(edition.title);
    setWindowIcon(QIcon(edition.skinFolder + "App.ico"_L1));
    title->setText(edition.title);
    help->setToolTip(LoadText(5));
    close->setToolTip(LoadText(1051));
    version->setText(LoadText(11) + GetFileVersionText());
    language->setCurrentIndex(language->findData(app.settings.languageIndex));

    constexpr quint32 names[] = {7, 8, 9, 0, 1};
    for (int row = 0; row < 5; ++row)
        labels[row]->setText(LoadText(names[row]));
    deleteServerLink->setText(linkTo(LoadText(10)));
    deleteUserLink->setText(linkTo(LoadText(2)));
    save->setText(LoadText(3));
    loginButton->setText(LoadText(4));
    showFailures();
    ShowStatus(statusText);
}

/// As high as its words need in this window, which is as wide as its form.
void CLoginDlg::write(QLabel* label, const QString& words, int leastHeight)
{
    constexpr int margins = 10;
    label->setText(words);
    label->setMinimumHeight(0);
    label->setFixedHeight(
        std::max(leastHeight, label->heightForWidth(layout()->sizeHint().width() - margins)));
    label->setVisible(!words.isEmpty());
}

void CLoginDlg::ShowStatus(const Words& text)
{
    constexpr int twoLines = 50;
    statusText = text;
    write(status, text(), twoLines);
}

void CLoginDlg::showFailures()
{
    write(failures, inShort(app.failures.unread()), 0);
}

void CLoginDlg::fillServers()
{
    for (const USER_INFO& entry : users.entries()) {
        if (server->findText(entry.server, Qt::MatchFixedString) < 0)
            server->addItem(entry.server);
    }
    server->model()->sort(0);
    const USER_INFO* current = users.current();
    server->setCurrentIndex(current ? server->findText(current->server, Qt::MatchFixedString) : 0);
    if (current)
        server->setEditText(current->server); // the list may spell it differently
    onServerChosen();
    if (current) {
        user->setCurrentIndex(user->findData(int(current - users.entries().data())));
        onUserChosen();
    }
}

void CLoginDlg::fillUsers()
{
    user->clear();
    for (int i = 0; i < int(users.entries().size()); ++i) {
        const USER_INFO& entry = users.entries()[size_t(i)];
        if (entry.server == server->currentText() && !entry.userName.isEmpty())
            user->addItem(entry.userName, i);
    }
    user->model()->sort(0);
}

void CLoginDlg::onServerChosen()
{
    fillUsers();
    user->setCurrentIndex(0);
    onUserChosen();
}

void CLoginDlg::onUserChosen()
{
    const QVariant index = user->currentData();
    const USER_INFO chosen = index.isValid() ? users.entries()[size_t(index.toInt())] : USER_INFO();
    port->setText(chosen.port ? QString::number(chosen.port) : QString());
    password->setText(chosen.password);
}

void CLoginDlg::deleteServer()
{
    const QString address = server->currentText();
    if (address.isEmpty())
        return;
    if (!users.DeleteRememberedServer(address))
        ShowStatus(1404);
    forgetServer(address);
    onServerChosen();
}

void CLoginDlg::deleteUser()
{
    const QString address = server->currentText(), name = user->currentText();
    if (name.isEmpty())
        return;
    if (!users.DeleteRememberedUser(address, port->text().toInt(), name))
        ShowStatus(1404);
    fillUsers();
    if (user->count() == 0) {
        forgetServer(address);
        port->clear();
    }
    user->setCurrentIndex(-1);
    password->clear();
}

void CLoginDlg::forgetServer(const QString& address)
{
    server->removeItem(server->findText(address, Qt::MatchFixedString));
    server->setCurrentIndex(-1);
}

void CLoginDlg::logIn()
{
    const std::tuple<QString, QWidget*, quint32> needed[] = {{user->currentText(), user, 12},
                                                             {password->text(), password, 13},
                                                             {server->currentText(), server, 15},
                                                             {port->text(), port, 16}};
    for (const auto& [text, field, missing] : needed) {
        if (text.isEmpty()) {
            ShowStatus(missing);
            field->setFocus();
            return;
        }
    }
    loginButton->setEnabled(false);
    typed = {server->currentText(), port->text().toInt(), user->currentText(), password->text(), {}};
    attempt.start(typed.server, quint16(typed.port), typed.userName, typed.password);
}

void CLoginDlg::onHeldElsewhere(const QString& address)
{
    const QPointer<CLoginDlg> self(this);
    const bool takeOver = showMessage(LoadText(18) + address, LoadText(14), MessageKind::Question);
    if (!self)
        return; // closed meanwhile
    if (takeOver) {
        attempt.takeOver();
    } else {
        ShowStatus({});
        attempt.giveUp();
    }
}

void CLoginDlg::onFinished(bool signedIn)
{
    loginButton->setEnabled(true);
    if (!signedIn) {
        password->setFocus();
        password->selectAll(); // the next one takes its place
        return;
    }
    app.failures.markRead(app.failures.unread().size());
    if (save->isChecked() && !users.remember(typed.server, typed.port, typed.userName, typed.password)) {
        const QPointer<CLoginDlg> self(this);
        showMessage(LoadText(1404), LoadText(1209), MessageKind::Notice);
        if (!self || !isVisible())
            return; // the session ended meanwhile
    }
    accept();
}

void CLoginDlg::reject()
{
    constexpr auto end = Deliveries::End::Program; // an export may have outlasted its session
    if (app.deliveries.names(end).isEmpty() ||
        showMessage(app.deliveries.question(end, 26), LoadText(25), MessageKind::Question))
        QDialog::reject();
}

void CLoginDlg::showHelp()
{
    if (app.settings.languageIndex != 0 || !ShowHelpManual())
        ShowStatus(1405);
}

bool CLoginDlg::event(QEvent* event)
{
    if (event->type() == ReloadTextsMessage)
        ReloadTexts();
    return QDialog::event(event);
}

void CLoginDlg::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton && event->position().y() < dragHeight)
        windowHandle()->startSystemMove();
}

void CLoginDlg::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QPainterPath card;
    card.addRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 6, 6);
    painter.fillPath(card, QColor(Theme::ground));
    painter.setClipPath(card);
    painter.fillRect(0, 0, width(), titleHeight, QColor(Theme::well));
    painter.setClipping(false);
    painter.setPen(QColor(Theme::line));
    painter.drawPath(card);
}
