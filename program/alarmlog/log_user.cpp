/*
 * Lists platform users beside a login log, using two separate CentreLog queries. queryUsers()
 * fills the left list, and the row selected there decides whose log startQuery() asks for; the
 * rows that come back are narrowed to the chosen kind of action before addLines() gets them. The
 * base class supplies the time span, the log list and the layout, which the constructor
 * rearranges. Both discard() and ReloadTexts() stop a running user query and empty that list
 * through clearUsers().
 */
#include "program/alarmlog/log_user.h"

#include <QComboBox>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

#include "program/controls/texts.h"
#include "support/base/seam.h"

namespace {
// The values are both the positions in userType and the right sent with the query, so the entries
// must be added in this order.
enum UserRight
{
    Operators = 0,
    Administrators = 1,
    Oneself = 2
};
} // namespace

CLogUserDlg::CLogUserDlg(CDunmarrowApp& app)
    : CentreLogPage(app, 1),
      log(app.library),
      userLog(app.library),
      userGroup(new QGroupBox),
      userTypeLabel(new QLabel),
      userType(new QComboBox),
      userButton(new QPushButton),
      users(new LogList),
      typeLabel(new QLabel),
      type(new QComboBox)
{
    filters->addWidget(typeLabel);
    filters->addWidget(type);
    filters->addStretch();
    type->setSizeAdjustPolicy(QComboBox::AdjustToContents);

    auto userRow = new QHBoxLayout;
    userRow->addWidget(userTypeLabel);
    userRow->addWidget(userType, 1);
    userRow->addWidget(userButton);
    auto userColumn = new QVBoxLayout(userGroup);
    userColumn->addLayout(userRow);
    userColumn->addWidget(users, 1);
    userGroup->setFixedWidth(330);
    users->setSelectionMode(QAbstractItemView::SingleSelection);

    // The list of the base class moves to the right, with its filter, beside that of the users.
    auto right = new QVBoxLayout;
    // A Qt layout that still has a parent cannot be added to another one, so it is taken out
    // first.
    content->removeItem(filters);
    right->addLayout(filters);
    auto lists = new QHBoxLayout;
    // Done while the list is still in content: once right takes it over, indexOf() would give -1
    // and the place would be lost.
    content->insertLayout(content->indexOf(list), lists, 1);
    right->addWidget(list, 1);
    lists->addWidget(userGroup);
    lists->addLayout(right, 1);
    connect(userButton, &QPushButton::clicked, this, &CLogUserDlg::queryUsers);
    ReloadTexts();
}

void CLogUserDlg::ReloadTexts()
{
    CentreLogPage::ReloadTexts();
    clearUsers();
    list->SetHeadings(LoadText(447));
    users->SetHeadings(LoadText(448));
    userGroup->setTitle(LoadText(456));
    userTypeLabel->setText(LoadText(457));
    userButton->setText(LoadText(417));
    typeLabel->setText(LoadText(446));

    userType->clear();
    for (const quint32 text : {449, 450, 451})
        userType->addItem(LoadText(text));
    userType->setCurrentIndex(Oneself);

    type->clear();
    using Actions = QList<QVariant>; // of LOGIN_LOGS
    const std::pair<quint32, Actions> types[] = {{452, {1}}, {453, {0}}, {454, {0, 1}}, {463, {4}},
                                                 {464, {5}}, {465, {7}}, {466, {3}}};
    // Each entry carries its codes as data for startQuery(), so leaving one out shifts nothing.
    for (const auto& [text, actions] : types) {
        if (text != 466 || app.settings.clientMode == ClientMode::Locks)
            type->addItem(LoadText(text), actions);
    }
}

void CLogUserDlg::discard()
{
    CentreLogPage::discard();
    clearUsers();
}

void CLogUserDlg::clearUsers()
{
    userLog.stop();
    // queryUsers() turns the button off, and the query may be stopped here before its end handler
    // turns it on again.
    userButton->setEnabled(true);
    users->clear();
    users->setAsked(false);
}

void CLogUserDlg::queryUsers()
{
    clearUsers();
    const int right = userType->currentIndex();
    if (right != Oneself && !app.login.isAdministrator()) {
        showMessage(LoadText(1219), LoadText(1210), MessageKind::Notice);
        return;
    }
    userButton->setEnabled(false);
    userLog.start(
        {app.login.DomainID, right},
        [this, right](const std::vector<tag_user_info>& rows) {
            std::vector<LogLine> lines;
            for (const tag_user_info& row : rows) {
                if (right == Oneself && row.User != app.login.user)
                    continue;
                const QString state = row.Reserve1 == 0   ? LoadText(459)
                                      : row.Reserve1 == 1 ? LoadText(460)
                                                          : QString();
                // The numbers go on from the rows already listed: with 40 there and two taken from
                // this answer, the next is 43.
                lines.push_back({{QString::number(users->count() + int(lines.size()) + 1), row.User, state}});
            }
            users->add(std::move(lines));
        },
        [this](bool complete) {
            userButton->setEnabled(true);
            // Only a complete answer lets the empty list say that there was nothing.
            users->setAsked(complete);
            if (!complete)
                showMessage(LoadText(1220), LoadText(1209), MessageKind::Notice);
        });
}

bool CLogUserDlg::startQuery()
{
    // Column 1 holds the user name. With nothing selected value(0) gives an invalid index, and the
    // signed-in user's log is asked for.
    const QModelIndex selected = users->selectionModel()->selectedRows(1).value(0);
    const QString user = selected.isValid() ? selected.data().toString() : app.login.user;
    log.start(
        {user, span->start(), span->end()},
        [this, wanted = type->currentData().toList()](const std::vector<LOGIN_LOGS>& rows) {
            std::vector<LogLine> lines;
            for (const LOGIN_LOGS& row : rows) {
                if (wanted.contains(row.ActionType))
                    lines.push_back(loginLine(row));
            }
            addLines(std::move(lines));
        },
        [this](bool complete) { onEnded(complete); });
    return true;
}

QString CLogUserDlg::exportName() const
{
    return LoadText(458) + today();
}
