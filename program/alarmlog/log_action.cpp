/*
 * Offers three dependent filters for the action log and turns them into one query. The trigger
 * decides whether the type box has its last entry, and the type decides which subtypes are
 * offered, each through currentIndexChanged. startQuery reads the boxes and the time span into an
 * ActionLogFilter and passes arriving rows to the base page as finished lines.
 */
#include "program/alarmlog/log_action.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>

#include "program/controls/texts.h"

namespace {
constexpr int remoteControl = 256;
}

CLogActionDlg::CLogActionDlg(CDunmarrowApp& app)
    : CentreLogPage(app, 1),
      log(app.library),
      triggerLabel(new QLabel),
      trigger(new QComboBox),
      typeLabel(new QLabel),
      type(new QComboBox),
      subtypeLabel(new QLabel),
      subtype(new QComboBox)
{
    for (QWidget* widget :
         std::initializer_list<QWidget*>{triggerLabel, trigger, typeLabel, type, subtypeLabel, subtype})
        filters->addWidget(widget);
    filters->addStretch();
    for (QComboBox* box : {trigger, type, subtype})
        box->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    connect(trigger, &QComboBox::currentIndexChanged, this, &CLogActionDlg::onTriggerChanged);
    connect(type, &QComboBox::currentIndexChanged, this, &CLogActionDlg::onTypeChanged);
    // The boxes are connected before this, because filling them relies on the handlers to add the
    // last type and set up the subtypes.
    ReloadTexts();
}

void CLogActionDlg::ReloadTexts()
{
    CentreLogPage::ReloadTexts();
    list->SetHeadings(LoadText(413));
    triggerLabel->setText(LoadText(400));
    typeLabel->setText(LoadText(404));
    subtypeLabel->setText(LoadText(416));
    type->clear();
    const std::pair<quint32, int> types[] = {{405, 0}, {406, 1},  {407, 2}, {408, 4},
                                             {409, 8}, {410, 32}, {411, 64}};
    for (const auto& [text, code] : types)
        type->addItem(LoadText(text), code);
    trigger->clear(); // adds the last type
    for (const quint32 text : {401, 402, 403})
        trigger->addItem(LoadText(text));
}

/// Alarms control no devices.
void CLogActionDlg::onTriggerChanged()
{
    const bool byCentre = trigger->currentIndex() == int(TouchType::ByCentre);
    const int remote = type->findData(remoteControl);
    // When ReloadTexts refills the box, this runs on clear() and again on the first new item, so
    // the entry is added only if absent.
    if (!byCentre && remote < 0)
        type->addItem(LoadText(412), remoteControl);
    if (byCentre) {
        // The first type is chosen before the removal, so that Qt does not pick a neighbour
        // instead. Removing index -1 does nothing.
        type->setCurrentIndex(0);
        type->removeItem(remote);
    }
}

void CLogActionDlg::onTypeChanged()
{
    subtype->clear();
    // The index of a subtype is what startQuery sends: for type 1, text 401 has index 0 and text
    // 420 index 2, so the order of the texts matters.
    const auto offer = [this](std::initializer_list<quint32> texts) {
        subtype->addItem(LoadText(401));
        for (const quint32 text : texts)
            subtype->addItem(LoadText(text));
    };
    switch (type->currentData().toInt()) {
    case 1:
        offer({419, 420, 421});
        break;
    case 2:
        offer({422, 423});
        break;
    case remoteControl:
        offer({424, 425, 426});
        break;
    default:
        break;
    }
    subtype->setVisible(subtype->count());
    subtypeLabel->setVisible(subtype->count());
}

bool CLogActionDlg::startQuery()
{
    // An empty box has index -1, which becomes 0, as for types without subtypes.
    const ActionLogFilter filter{span->start(),
                                 span->end(),
                                 {},
                                 TouchType(std::max(0, trigger->currentIndex())),
                                 type->currentData().toInt(),
                                 std::max(0, subtype->currentIndex())};
    log.start(
        {filter},
        [this](const std::vector<ACTION_LOGS>& rows) {
            std::vector<LogLine> lines;
            // Numbers run on across batches: with 200 rows listed, the next batch starts at 201.
            for (const ACTION_LOGS& row : rows)
                lines.push_back(actionLine(list->count() + int(lines.size()) + 1, row));
            addLines(std::move(lines));
        },
        [this](bool complete) { onEnded(complete); });
    return true;
}

QString CLogActionDlg::exportName() const
{
    return LoadText(475) + u'_' + today();
}
