#include "program/devconfig/channel_copy_dlg.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>

#include "program/controls/group_checks.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"

CChannelCopyDlg::CChannelCopyDlg(const QStringList& names, int current, QWidget* button)
    : QDialog(button),
      count(int(names.size())),
      current(current),
      group(new QGroupBox),
      all(new QCheckBox(LoadText(1171)))
{
    constexpr int columns = 2, widestName = 260;
    setWindowTitle(LoadText(880));
    auto grid = new QGridLayout(group);
    const int rows = (count + columns - 1) / columns;
    for (int i = 0; i < count; ++i) {
        const QString name = fontMetrics().elidedText(names[i], Qt::ElideMiddle, widestName);
        auto box = new QCheckBox(QString(name).replace(u'&', QStringLiteral("&&")));
        if (name != names[i])
            box->setToolTip(names[i]);
        grid->addWidget(box, i % rows, i / rows);
        connect(box, &QCheckBox::clicked, this, [this] { all->setChecked(areAllChosen()); });
    }
    ShowGroupChecks(group, 1, count, current + 1);
    all->setChecked(areAllChosen());
    connect(all, &QCheckBox::clicked, this,
            [this](bool checked) { CheckGroupButtons(group, checked, this->current + 1); });

    auto buttons = new QDialogButtonBox;
    QPushButton* ok = buttons->addButton(LoadText(893), QDialogButtonBox::AcceptRole);
    buttons->addButton(LoadText(894), QDialogButtonBox::RejectRole);
    Theme::setLook(ok, Theme::Look::MainButton);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    // A device may have hundreds of alarm inputs.
    const QRect free = button->screen()->availableGeometry();
    auto scroll = new QScrollArea;
    scroll->setWidget(group);
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    const QSize whole = group->sizeHint();
    scroll->setMinimumSize(whole.width() + scroll->verticalScrollBar()->sizeHint().width(),
                           std::min(whole.height(), free.height() * 2 / 3));

    auto layout = new QVBoxLayout(this);
    layout->addWidget(all);
    layout->addWidget(scroll);
    layout->addWidget(buttons);

    adjustSize();
    const QPoint below = button->mapToGlobal(QPoint(0, button->height()));
    move(std::clamp(below.x(), free.left(), std::max(free.left(), free.right() - width())),
         std::clamp(below.y(), free.top(), std::max(free.top(), free.bottom() - height())));
}

bool CChannelCopyDlg::areAllChosen() const
{
    return int(GetGroupChecks(group).size()) == count;
}

std::vector<int> CChannelCopyDlg::chosen() const
{
    std::vector<int> indexes;
    for (const int number : GetGroupChecks(group)) {
        if (number - 1 != current)
            indexes.push_back(number - 1);
    }
    return indexes;
}
