#include "program/shell/about.h"

#include <QFile>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

#include "program/controls/skin.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "program/shell/program_version.h"
#include "program/state/editions.h"
#include "support/base/seam.h"

using namespace Qt::StringLiterals;

CAboutDlg::CAboutDlg(const EditionLanguageEntry& edition, QWidget* parent) : QDialog(parent)
{
    setWindowTitle(LoadText(43));
    auto icon = new QLabel;
    if (const QString path = edition.skinFolder + "App.ico"_L1; QFile::exists(path))
        icon->setPixmap(QIcon(path).pixmap(64, 64));

    const QString year = GetBuildTime().left(4);
    const QString lines[] = {u"%1: %2"_s.arg(LoadText(45), edition.title),
                             u"%1: %2"_s.arg(LoadText(1382), GetFileVersionText()),
                             u"%1: %2"_s.arg(LoadText(46), GetBuildTime()),
                             u"%1 %2 %3"_s.arg(LoadText(44), year, edition.copyrightHolder)};
    auto words = new QVBoxLayout;
    words->setSpacing(8);
    for (const QString& line : lines) {
        auto label = new QLabel(line);
        label->setTextInteractionFlags(Qt::TextSelectableByMouse);
        words->addWidget(label);
    }
    words->addStretch();
    if (!edition.webAddress.isEmpty()) {
        auto web = new QPushButton(edition.webAddress);
        web->setFlat(true);
        connect(web, &QPushButton::clicked, this, [address = edition.webAddress] {
            if (!openOnDesktop(address))
                showMessage(LoadText(1416) + address, LoadText(1209), MessageKind::Notice);
        });
        words->addWidget(web, 0, Qt::AlignLeft);
    }
    auto ok = new QPushButton(LoadText(893));
    ok->setStyleSheet(u"min-width: 66px"_s);
    ok->setDefault(true);
    Theme::setLook(ok, Theme::Look::MainButton);
    connect(ok, &QPushButton::clicked, this, &QDialog::accept);

    auto layout = new QGridLayout(this);
    layout->setContentsMargins(24, 24, 24, 12);
    layout->setHorizontalSpacing(24);
    layout->setVerticalSpacing(24);
    layout->addWidget(icon, 0, 0, Qt::AlignTop);
    layout->addLayout(words, 0, 1);
    layout->addWidget(ok, 1, 0, 1, 2, Qt::AlignRight);
    layout->setSizeConstraint(QLayout::SetFixedSize);
}
