#include "program/devconfig/system_general.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

#include "program/controls/texts.h"
#include "program/controls/time_field.h"
#include "support/base/seam.h"

using namespace Qt::StringLiterals;

namespace {
QStringList texts(quint32 first, quint32 last)
{
    QStringList all;
    for (quint32 number = first; number <= last; ++number)
        all += LoadText(number);
    return all;
}

/// Lists other texts; the position chosen stays.
void relabel(QComboBox* box, const QStringList& entries)
{
    const int chosen = std::max(0, box->currentIndex());
    const QSignalBlocker quiet(box);
    box->clear();
    box->addItems(entries);
    box->setCurrentIndex(chosen);
}
} // namespace

CSystemGeneral::CSystemGeneral()
    : CCuDialog(nullptr, Place::Page),
      timeLabel(new QLabel),
      date(makeDate()),
      time(makeTime()),
      now(new QPushButton),
      dateFormat(new QComboBox),
      timeFormat(new QComboBox),
      summerTime(new QCheckBox),
      mode(new QComboBox),
      useServer(new QCheckBox),
      serverLabel(new QLabel),
      server(new QComboBox),
      zoneLabel(new QLabel),
      zone(new QComboBox)
{
    constexpr int earliestZone = -12, latestZone = 14;
    server->setEditable(true);
    for (int hours = earliestZone; hours <= latestZone; ++hours)
        zone->addItem(u"UTC%1%2"_s.arg(hours < 0 ? u""_s : u"+"_s).arg(hours));
    zone->setCurrentIndex(8 - earliestZone);

    auto grid = new QGridLayout;
    grid->setSpacing(8);
    const auto addRow = [grid](std::initializer_list<QWidget*> controls) {
        const int row = grid->rowCount();
        int column = 0;
        for (QWidget* control : controls)
            grid->addWidget(control, row, column++);
    };
    addRow({timeLabel, date, time, now});
    addRow({new QLabel, dateFormat, timeFormat});
    addRow({summerTime, mode});
    for (int end = 0; end < 2; ++end) {
        auto weekday = new QComboBox;
        weekdays.push_back(weekday);
        const std::initializer_list<QWidget*> row{makeCount(12), makeCount(5), weekday, makeTime()};
        byWeek.insert(byWeek.end(), row);
        addRow(row);
    }
    for (int end = 0; end < 2; ++end) {
        const std::initializer_list<QWidget*> row{makeDate(), makeTime()};
        byDate.insert(byDate.end(), row);
        addRow(row);
    }
    addRow({useServer});
    addRow({serverLabel, server, zoneLabel, zone});
    auto layout = new QVBoxLayout(this);
    layout->addLayout(grid);
    layout->addStretch();

    connect(now, &QPushButton::clicked, this, [this] {
        date->setDate(QDate::currentDate());
        time->setTime(QTime::currentTime());
    });
    connect(dateFormat, &QComboBox::currentIndexChanged, this, &CSystemGeneral::showFormats);
    connect(timeFormat, &QComboBox::currentIndexChanged, this, &CSystemGeneral::showFormats);
    connect(summerTime, &QCheckBox::toggled, this, &CSystemGeneral::enableRows);
    connect(mode, &QComboBox::currentIndexChanged, this, &CSystemGeneral::enableRows);
    ReloadTexts();
    enableRows();
}

/// Devices know no year after 2036.
QDateEdit* CSystemGeneral::makeDate()
{
    auto edit = new TimeField<QDateEdit>(u"yyyy-MM-dd"_s);
    edit->setDate(QDate::currentDate());
    connect(edit, &QDateEdit::dateChanged, this, [edit](const QDate& chosen) {
        constexpr int lastYear = 2036;
        if (chosen.year() <= lastYear)
            return;
        edit->setDate(chosen.addYears(lastYear - chosen.year()));
        showMessage(LoadText(868), LoadText(25), MessageKind::Notice);
    });
    return edit;
}

QTimeEdit* CSystemGeneral::makeTime()
{
    auto edit = new TimeField<QTimeEdit>(u"HH:mm:ss"_s);
    edit->setTime(QTime::currentTime());
    return edit;
}

QComboBox* CSystemGeneral::makeCount(int last)
{
    auto box = new QComboBox;
    for (int number = 1; number <= last; ++number)
        box->addItem(QString::number(number));
    return box;
}

void CSystemGeneral::showFormats()
{
    const QString dates[] = {u"MM/dd/yyyy"_s, u"yyyy-MM-dd"_s, u"dd/MM/yyyy"_s};
    date->setDisplayFormat(dates[std::max(0, dateFormat->currentIndex())]);
    time->setDisplayFormat(timeFormat->currentIndex() == 1 ? u"hh:mm:ss AP"_s : u"HH:mm:ss"_s);
}

void CSystemGeneral::enableRows()
{
    const bool on = summerTime->isChecked(), weeks = mode->currentIndex() == 0;
    mode->setEnabled(on);
    for (QWidget* control : byWeek)
        control->setEnabled(on && weeks);
    for (QWidget* control : byDate)
        control->setEnabled(on && !weeks);
}

void CSystemGeneral::ReloadTexts()
{
    timeLabel->setText(LoadText(813));
    now->setText(LoadText(800));
    summerTime->setText(LoadText(777));
    useServer->setText(LoadText(825));
    serverLabel->setText(LoadText(826));
    zoneLabel->setText(LoadText(827));
    relabel(dateFormat, texts(784, 786));
    relabel(timeFormat, texts(787, 788));
    relabel(mode, texts(789, 790));
    for (QComboBox* weekday : weekdays)
        relabel(weekday, texts(817, 823));
    showFormats();
}
