#include "program/views/device_search.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QStandardItemModel>

#include "program/controls/png_button.h"
#include "program/controls/statics.h"
#include "program/controls/texts.h"
#include "program/views/device_tree_view.h"

using namespace Qt::StringLiterals;

DeviceSearch::DeviceSearch(DeviceTreeView& tree)
    : tree(tree),
      text(new QLineEdit),
      button(new CPngButton),
      nothingFound(new CColorStatic),
      matches(new QCompleter(new QStandardItemModel(this), this))
{
    button->SetPngImage(u"BtSerach.png"_s);
    Theme::setLook(nothingFound, Theme::Look::Error);
    nothingFound->SetBkColor(Theme::well);
    nothingFound->setContentsMargins(8, 4, 8, 4);
    nothingFound->hide();
    auto row = new QHBoxLayout;
    row->setContentsMargins(6, 6, 6, 6);
    row->setSpacing(4);
    row->addWidget(text);
    row->addWidget(button);
    auto column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addLayout(row);
    column->addWidget(nothingFound);

    matches->setWidget(text);
    matches->setCompletionMode(QCompleter::UnfilteredPopupCompletion);
    connect(matches, qOverload<const QModelIndex&>(&QCompleter::activated), this,
            [&tree](const QModelIndex& match) {
                tree.select(DeviceId(match.data(Qt::UserRole).toString()));
                tree.setFocus();
            });
    connect(button, &CPngButton::clicked, this, &DeviceSearch::search);
    connect(text, &QLineEdit::textChanged, nothingFound, &QWidget::hide);
    // Otherwise Enter would choose one of the matches of the text before.
    connect(text, &QLineEdit::textEdited, matches->popup(), &QWidget::hide);
    ReloadTexts();
}

void DeviceSearch::ReloadTexts()
{
    text->setPlaceholderText(LoadText(1392));
    button->setToolTip(LoadText(260));
    nothingFound->setText(LoadText(1410));
}

void DeviceSearch::ResetContent()
{
    text->clear();
    nothingFound->hide();
    static_cast<QStandardItemModel*>(matches->model())->clear();
}

bool DeviceSearch::onEnter()
{
    if (!text->hasFocus())
        return false;
    search();
    return true;
}

void DeviceSearch::search()
{
    const QString wanted = text->text().trimmed();
    if (wanted.isEmpty())
        return;
    constexpr int mostMatches = 200;
    DeviceModel& model = tree.devices();
    const QModelIndexList found = model.search(wanted, mostMatches);
    nothingFound->setVisible(found.isEmpty());
    if (found.isEmpty())
        return;
    tree.setCurrentIndex(found.first());
    if (found.size() == 1)
        return;

    auto list = static_cast<QStandardItemModel*>(matches->model());
    list->clear();
    for (const QModelIndex& index : found) {
        const auto node = model.node(index);
        const bool isChannel = node && node->kind == DeviceNodeKind::Channel;
        auto item = new QStandardItem(isChannel ? node->device.PUName + u' ' + node->device.GUName
                                                : index.data().toString());
        item->setData(model.id(index).text(), Qt::UserRole);
        list->appendRow(item);
    }
    matches->complete();
}
