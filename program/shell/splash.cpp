#include "program/shell/splash.h"

#include <QCloseEvent>
#include <QPainter>

#include "program/controls/png_button.h"
#include "program/controls/skin.h"
#include "program/controls/texts.h"
#include "support/base/files.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr int margin = 40; ///< of the words
constexpr int mostDots = 10;

QFont fontOf(int height, bool bold)
{
    QFont font;
    font.setPixelSize(height);
    font.setBold(bold);
    return font;
}
} // namespace

CSplashDlg::CSplashDlg(const QString& title, bool mayLeave)
    : QWidget(nullptr, Qt::Window | Qt::FramelessWindowHint),
      title(title),
      picture(LoadSkinImage(Folders::data() + "/splash.png"_L1))
{
    setAttribute(Qt::WA_TranslucentBackground);
    setWindowTitle(title);
    setWindowIcon(QIcon(Folders::data() + "/App.ico"_L1));
    setFixedSize(picture.deviceIndependentSize().toSize());

    if (mayLeave) {
        auto leave = new CPngButton(this);
        leave->SetPngImage(u"Login_Btn_Close.png"_s);
        leave->setToolTip(LoadText(38));
        leave->setFocusPolicy(Qt::NoFocus); // Esc does the same
        leave->move(width() - leave->width() - 8, 8);
        connect(leave, &CPngButton::clicked, this, &CSplashDlg::left);
    } else {
        // Messages belong to the active window, and would go with this one before anybody has read them.
        setWindowFlag(Qt::WindowDoesNotAcceptFocus);
    }

    connect(&beat, &QTimer::timeout, this, [this] {
        dots = dots % mostDots + 1;
        update();
    });
    beat.start(100ms);
}

void CSplashDlg::SetText(const QString& text)
{
    status = text;
    update();
}

void CSplashDlg::SetTrouble(const QString& text)
{
    trouble = text;
    update();
}

void CSplashDlg::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.drawPixmap(0, 0, picture);
    painter.setFont(fontOf(15, false));
    painter.setPen(Theme::secondText);
    painter.drawText(margin, 130, title);

    const QRect line(margin, height() - margin, width() - 2 * margin, margin);
    painter.setFont(fontOf(16, true));
    painter.setPen(Theme::strongText);
    painter.drawText(line, Qt::AlignTop, status + QString(dots, u'.'));
    painter.setFont(fontOf(13, false));
    painter.setPen(Theme::warning);
    painter.drawText(line.adjusted(0, -margin, 0, -margin - 6), Qt::AlignBottom | Qt::TextWordWrap, trouble);
}

void CSplashDlg::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Escape)
        emit left();
}

void CSplashDlg::closeEvent(QCloseEvent* event)
{
    event->ignore(); // its owner ends it
    emit left();
}
