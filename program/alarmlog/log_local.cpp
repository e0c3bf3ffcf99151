/*
 * Shows a log from the local database one page at a time. query() fixes a filter from the time
 * span and the type, and move() reads the page that a pager button leads to through
 * BackgroundRequest. The answer goes to show(), which fills the list and decides which pager
 * buttons work next. LogPages carries the position from one move to the next, so ClearList()
 * resets it together with the rows and cancels a read still under way.
 */
#include "program/alarmlog/log_local.h"

#include <QComboBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "program/controls/texts.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

CLogLocalDlg::CLogLocalDlg(CDunmarrowApp&)
    : span(new LogTimeSpan(LogTimeSpan::Calendar::Local, 5, 1)),
      typeLabel(new QLabel),
      type(new QComboBox),
      queryButton(new QPushButton),
      pager(new CRecordCtrl),
      list(new LogList),
      status(new QLabel)
{
    type->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    Theme::setLook(queryButton, Theme::Look::MainButton);
    auto top = new QHBoxLayout;
    top->addWidget(span);
    top->addWidget(typeLabel);
    top->addWidget(type);
    top->addStretch();
    top->addWidget(queryButton);
    auto foot = new QHBoxLayout;
    foot->addWidget(status, 1);
    foot->addWidget(pager);
    auto layout = new QVBoxLayout(this);
    layout->addLayout(top);
    layout->addWidget(list, 1);
    layout->addLayout(foot);

    connect(queryButton, &QPushButton::clicked, this, &CLogLocalDlg::query);
    connect(pager, &CRecordCtrl::pressed, this, &CLogLocalDlg::move);
    connect(type, &QComboBox::currentIndexChanged, this, &CLogLocalDlg::ClearList);
    // The rows shown belong to the old span; only a new query leads on.
    connect(span, &LogTimeSpan::changed, this, [this] { pager->EnableButtons(0); });
    ReloadTexts();
}

void CLogLocalDlg::ReloadTexts()
{
    span->ReloadTexts();
    typeLabel->setText(LoadText(404));
    queryButton->setText(LoadText(417));
    list->SetHeadings(LoadText(439));
    type->clear();
    for (quint32 text = 434; text <= 438; ++text)
        type->addItem(LoadText(text));
    ClearList();
}

void CLogLocalDlg::load()
{
    span->reset();
}

void CLogLocalDlg::ClearList()
{
    reading.cancel();
    pages = {};
    pager->EnableButtons(0);
    list->clear();
    list->setAsked(false);
    status->clear();
}

void CLogLocalDlg::query()
{
    ClearList();
    span->endNow();
    const QString format = u"yyyy-MM-dd HH:mm:ss"_s;
    filter.begin = span->start().toString(format);
    filter.end = span->end().toString(format);
    // Type n is entry n of the box, so the order of texts 434 to 438 counts. Without a choice the
    // index is -1, which becomes 0.
    filter.LogType = std::max(0, type->currentIndex());
    move(CRecordCtrl::First);
}

void CLogLocalDlg::move(CRecordCtrl::Move where)
{
    struct Page
    {
        std::optional<int> total;
        std::optional<std::vector<LOG_INFO>> rows;
    };
    const int size = pager->pageSize(), start = pages.target(where, size);
    // Only First counts the rows again; the other moves keep the total found then.
    const std::optional<int> known = where == CRecordCtrl::First ? std::nullopt : std::optional(pages.total);
    reading.start(
        [filter = filter, size, start, known] {
            CDBConnection database;
            Page page{known ? known : database.QueryLogCount(filter), {}};
            // A total of 0 is still a value, so an empty log gives an empty page and no error.
            if (page.total)
                page.rows = database.QueryLogPage(filter, start, size);
            return page;
        },
        [this, start](const Page& page) {
            Theme::setLook(status, page.rows ? Theme::Look::Note : Theme::Look::Error);
            status->setText(page.rows ? fillText(LoadText(433), {*page.total}) : LoadText(1576));
            if (!page.rows)
                return; // what is shown stays
            // show() asks pages.moves(), which needs the new total first.
            pages.total = *page.total;
            show(start, *page.rows);
        });
}

void CLogLocalDlg::show(int start, const std::vector<LOG_INFO>& rows)
{
    pages.start = start;
    pages.shown = int(rows.size());
    pager->EnableButtons(pages.moves());

    constexpr int toSeconds = 19, lastType = 4;
    std::vector<LogLine> lines;
    // Read from the back, so the highest number comes on top: with start 20 and three rows the
    // numbers are 23, 22, 21.
    for (size_t i = rows.size(); i > 0; --i) {
        const LOG_INFO& row = rows[i - 1];
        const QString kind = row.LogType > 0 && row.LogType <= lastType ? LoadText(quint32(434 + row.LogType))
                                                                        : QString::number(row.LogType);
        lines.push_back({{QString::number(start + int(i)), row.LogTime.left(toSeconds), kind, row.UserName,
                          row.MsgSrc, row.MsgContent}});
    }
    // ClearList() would not do here: it also resets pages and status, which have just been set.
    list->clear();
    list->setAsked(true);
    list->add(std::move(lines));
    list->scrollToTop();
}
