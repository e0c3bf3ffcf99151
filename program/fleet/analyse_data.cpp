#include "program/fleet/analyse_data.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

#include "program/controls/texts.h"
#include "program/state/dunmarrow_app.h"
#include "program/views/record_form.h"
#include "support/base/seam.h"

using namespace Qt::StringLiterals;

namespace {
/// A word behind a mark of its colour.
QString legend(QChar mark, const QColor& colour, const QString& text)
{
    return u"<span style=\"color:%1\">%2</span> %3"_s.arg(colour.name(), mark, text.toHtmlEscaped());
}
constexpr QChar dot = u'●', bar = u'■';

LogTimeSpan* makeDay()
{
    auto day = new LogTimeSpan(LogTimeSpan::Calendar::Platform, 0, 0);
    day->setWholeDays();
    return day;
}
} // namespace

CAnalyseDataDlg::CAnalyseDataDlg(CDunmarrowApp& app, QWidget* parent)
    : CCuDialog(parent),
      app(app),
      analysis(app.library, app.devices),
      form(new RecordForm(app, makeDay(), true)),
      queryButton(new QPushButton),
      vehicleLegend(new QLabel),
      dataLegend(new QLabel),
      status(new QLabel),
      rows(new CGpsInfoTimeCtrl([this](const DeviceId& vehicle, qint64 from, qint64 to, qint64 gap) {
          return analysis.GetSamples(vehicle, from, to, gap);
      })),
      previousButton(new QPushButton),
      pageList(new QComboBox),
      nextButton(new QPushButton)
{
    resize(1080, 720);
    Theme::setLook(queryButton, Theme::Look::MainButton);
    Theme::setLook(status, Theme::Look::Error);
    form->addButton(queryButton);
    for (QLabel* colours : {vehicleLegend, dataLegend})
        colours->setTextFormat(Qt::RichText);
    auto legends = new QHBoxLayout;
    legends->addWidget(vehicleLegend);
    legends->addSpacing(30);
    legends->addWidget(dataLegend);
    legends->addStretch();
    auto pages = new QHBoxLayout;
    pages->addWidget(status, 1);
    for (QWidget* widget : std::initializer_list<QWidget*>{previousButton, pageList, nextButton})
        pages->addWidget(widget);
    auto column = new QVBoxLayout(this);
    column->addWidget(form);
    column->addLayout(legends);
    column->addWidget(rows, 1);
    column->addLayout(pages);

    connect(queryButton, &QPushButton::clicked, this, [this] {
        if (analysis.isRunning())
            analysis.stop(); // what was found stays
        else
            query();
        updateButtons();
    });
    connect(&analysis, &RecordAnalysis::analysed, this,
            [this](const DeviceId& vehicle, State state, quint32 reason) {
                rows->SetDeviceState(vehicle, state);
                showCounts();
                if (form->isAll() || state == State::HasPositions)
                    return;
                constexpr quint32 nothingRecorded = 1217, noPositions = 1857;
                status->setText(LoadText(state == State::NothingRecorded ? nothingRecorded
                                         : reason                        ? reason
                                                                         : noPositions));
            });
    connect(&analysis, &RecordAnalysis::ended, this, &CAnalyseDataDlg::updateButtons);
    connect(rows, &CGpsInfoTimeCtrl::pageChanged, this, &CAnalyseDataDlg::showPages);
    connect(previousButton, &QPushButton::clicked, rows, &CGpsInfoTimeCtrl::PrevPage);
    connect(nextButton, &QPushButton::clicked, rows, &CGpsInfoTimeCtrl::NextPage);
    connect(pageList, &QComboBox::activated, rows, &CGpsInfoTimeCtrl::SetPage);
    showPages();
    ReloadTexts();
}

void CAnalyseDataDlg::ReloadTexts()
{
    setWindowTitle(LoadText(683));
    form->ReloadTexts();
    rows->ReloadTexts();
    previousButton->setText(LoadText(1361));
    nextButton->setText(LoadText(1362));
    dataLegend->setText(LoadText(1372) + u":  "_s +
                        legend(bar, CGpsInfoTimeCtrl::FixColor(true), LoadText(1369)) + u"   "_s +
                        legend(bar, CGpsInfoTimeCtrl::FixColor(false), LoadText(1370)));
    showCounts();
    updateButtons();
}

void CAnalyseDataDlg::updateButtons()
{
    queryButton->setText(LoadText(analysis.isRunning() ? 38 : 417));
    form->setFieldsEnabled(!analysis.isRunning());
}

void CAnalyseDataDlg::showCounts()
{
    const std::array<int, 4> counts = rows->GetStateCounts();
    QString text = LoadText(1371) + u':';
    const std::pair<State, quint32> states[] = {{State::NotAnalysed, 1365},
                                                {State::Failed, 1366},
                                                {State::NothingRecorded, 1367},
                                                {State::HasPositions, 1368}};
    for (const auto& [state, name] : states)
        text += u"   "_s + legend(dot, CGpsInfoTimeCtrl::StateColor(state),
                                  LoadText(name) + u": %1"_s.arg(counts[size_t(state)]));
    vehicleLegend->setText(text);
}

void CAnalyseDataDlg::showPages()
{
    const int count = std::max(1, rows->pageCount());
    while (pageList->count() > count)
        pageList->removeItem(pageList->count() - 1);
    while (pageList->count() < count)
        pageList->addItem(QString::number(pageList->count() + 1));
    pageList->setCurrentIndex(rows->page());
    pageList->setEnabled(count > 1);
    previousButton->setEnabled(rows->page() > 0);
    nextButton->setEnabled(rows->page() < count - 1);
}

void CAnalyseDataDlg::query()
{
    const std::vector<VideoRequest> vehicles = form->vehicles();
    if (vehicles.empty()) {
        showMessage(LoadText(276), LoadText(1209), MessageKind::Notice);
        return;
    }
    clear();
    std::vector<CGpsInfoTimeCtrl::GpsDeviceRow> list;
    for (const VideoRequest& vehicle : vehicles) {
        const auto node = app.devices.GetDeviceNode(vehicle.PUID);
        list.push_back({vehicle.PUID, node ? node->AreaName : QString(), vehicle.PUName});
    }
    form->span().endNow();
    const QDateTime from = form->span().start(), to = form->span().end();
    rows->SetTimeRange(from.date(), to.date());
    rows->SetRows(std::move(list));
    showCounts();
    analysis.start(vehicles, {form->fromStorage(), form->place()}, from, to);
}

void CAnalyseDataDlg::clear()
{
    analysis.clear();
    rows->SetRows({});
    status->clear();
    showCounts();
    updateButtons();
}

void CAnalyseDataDlg::closeEvent(QCloseEvent* event)
{
    clear();
    form->span().reset();
    CCuDialog::closeEvent(event);
}
