// Every control in every state, in both languages, saved as pictures to look at:
// build/test/pictures/controls-*.png.

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QFormLayout>
#include <QGroupBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QMenu>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>
#include <QSpinBox>
#include <QTabBar>
#include <QTimer>
#include <QToolTip>

#include "mapengine/mapwindow/check_tree.h"
#include "program/controls/cu_dialog.h"
#include "program/controls/empty_note.h"
#include "program/controls/file_dialog.h"
#include "program/controls/message_box.h"
#include "program/controls/png_button.h"
#include "program/controls/skin.h"
#include "program/controls/sort_list.h"
#include "program/controls/texts.h"
#include "support/base/files.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class GalleryTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void controls_data();
    void controls();
    void namesAreNoHtml();
    void headingsEndWhereTheirNumbersDo();

private:
    QString say(const char16_t* chinese, const char16_t* english) const
    {
        return QString::fromUtf16(inChinese ? chinese : english);
    }
    QLabel* label(const char16_t* chinese, const char16_t* english) const
    {
        return new QLabel(say(chinese, english));
    }
    template <typename Button>
    Button* named(const char16_t* chinese, const char16_t* english) const
    {
        return new Button(say(chinese, english));
    }

    QWidget* parameterPage() const;
    QWidget* buttonStates() const;
    QWidget* alarmLog() const;
    QWidget* emptyList() const;
    void save(const QPixmap& picture, const QString& name) const;

    bool inChinese = true;
};

void GalleryTest::initTestCase()
{
    Theme::apply();
}

void GalleryTest::save(const QPixmap& picture, const QString& name) const
{
    const QDir folder(QCoreApplication::applicationDirPath() + "/../pictures"_L1);
    folder.mkpath(u"."_s);
    const QString file = u"controls-%1-%2-%3.png"_s.arg(name, inChinese ? u"zh"_s : u"en"_s)
                             .arg(qRound(picture.devicePixelRatio() * 100));
    QVERIFY(picture.save(folder.filePath(file)));
}

QWidget* GalleryTest::parameterPage() const
{
    auto page = new CCuDialog(nullptr, CCuDialog::Place::Page);
    auto tree = new CMutiTreeCtrl;
    const auto icons = LoadSkinIcons(u"ImageList.bmp"_s, 18);
    auto fleet = new QTreeWidgetItem({say(u"朝阳车队 [1/2]", u"East fleet [1/2]")});
    fleet->setIcon(0, icons[1]);
    const auto vehicle = [&](const QString& plate, int icon) {
        auto item = new QTreeWidgetItem(fleet, {plate});
        item->setIcon(0, icons[icon]);
        item->setCheckState(0, Qt::Unchecked);
        for (const QString& channel : {say(u"前视", u"Front"), say(u"驾驶室", u"Cab")}) {
            auto camera = new QTreeWidgetItem(item, {channel});
            camera->setIcon(0, icons[icon == 12 ? 15 : 14]);
            camera->setCheckState(0, Qt::Unchecked);
        }
        return item;
    };
    fleet->setCheckState(0, Qt::Unchecked);
    tree->addTopLevelItem(fleet);
    auto first = vehicle(u"京A·12345"_s, 11);
    vehicle(u"京A·31906"_s, 13);
    vehicle(say(u"京N·8K216 离线", u"京N·8K216 offline"), 12)->setForeground(0, QColor(Theme::offLine));
    tree->expandAll();
    tree->SetItemState(first->child(1), Qt::Checked, true);
    tree->setCurrentItem(first->child(1));
    tree->setFixedWidth(210);

    auto title = label(u"主码流", u"Main stream");
    Theme::setLook(title, Theme::Look::PageTitle);

    auto form = new QFormLayout;
    auto channel = new QComboBox;
    channel->addItem(say(u"1 前视", u"1 Front"));
    form->addRow(label(u"通道", u"Channel"), channel);
    auto rate = new QSpinBox;
    rate->setValue(25);
    form->addRow(label(u"帧率", u"Frame rate"), rate);
    auto constant = named<QRadioButton>(u"固定", u"Constant");
    constant->setChecked(true);
    auto control = new QHBoxLayout;
    control->addWidget(constant);
    control->addWidget(named<QRadioButton>(u"可变", u"Variable"));
    form->addRow(label(u"码率类型", u"Rate control"), control);
    auto quality = new QComboBox;
    quality->addItem(say(u"较好", u"Good"));
    auto qualityLabel = label(u"图像质量", u"Quality");
    quality->setEnabled(false);
    qualityLabel->setEnabled(false);
    form->addRow(qualityLabel, quality);
    auto volume = new QSlider(Qt::Horizontal);
    volume->setRange(0, 100);
    volume->setValue(70);
    form->addRow(label(u"音量", u"Volume"), volume);
    auto server = new QLineEdit(u"192.168.1.300"_s);
    Theme::setLook(server, Theme::Look::Error);
    form->addRow(label(u"服务器地址", u"Server address"), server);
    auto wrong = label(u"地址无效：每段应为 0 至 255", u"Each part must be 0 to 255");
    Theme::setLook(wrong, Theme::Look::Error);
    form->addRow(nullptr, wrong);
    auto remark = new QLineEdit;
    remark->setPlaceholderText(say(u"最多 32 个字符", u"At most 32 characters"));
    form->addRow(label(u"备注", u"Remark"), remark);
    auto number = new QLineEdit(u"VX3100-0082-4417"_s);
    number->setReadOnly(true);
    form->addRow(label(u"设备编号", u"Device number"), number);

    auto overlay = named<QGroupBox>(u"画面叠加", u"Overlay");
    auto boxes = new QVBoxLayout(overlay);
    auto all = named<QCheckBox>(u"全部", u"All");
    all->setTristate(true);
    all->setCheckState(Qt::PartiallyChecked);
    boxes->addWidget(all);
    auto date = named<QCheckBox>(u"日期和时间", u"Date and time");
    date->setChecked(true);
    boxes->addWidget(date);
    boxes->addWidget(named<QCheckBox>(u"行驶速度", u"Speed"));
    auto position = named<QCheckBox>(u"经纬度（未定位）", u"Position (no fix)");
    position->setChecked(true);
    position->setEnabled(false);
    boxes->addWidget(position);
    boxes->addStretch();

    auto status = label(u"查询 主码流 完成", u"Query Main stream done");
    Theme::setLook(status, Theme::Look::Status);
    auto set = named<QPushButton>(u"设置", u"Set");
    Theme::setLook(set, Theme::Look::MainButton);
    auto buttons = new QHBoxLayout;
    buttons->addWidget(status, 1);
    buttons->addWidget(named<QPushButton>(u"查询", u"Query"));
    buttons->addWidget(set);

    auto layout = new QGridLayout(page);
    layout->addWidget(tree, 0, 0, 3, 1);
    layout->addWidget(title, 0, 1, 1, 2);
    layout->addLayout(form, 1, 1);
    layout->addWidget(overlay, 1, 2);
    layout->addLayout(buttons, 2, 1, 1, 2);
    layout->setRowStretch(1, 1);
    layout->setColumnStretch(2, 1);
    return page;
}

QWidget* GalleryTest::buttonStates() const
{
    auto page = new CCuDialog(nullptr, CCuDialog::Place::Page);
    auto layout = new QGridLayout(page);
    const auto inState = [](QAbstractButton* button, int state) {
        button->setProperty("hovered", state == 1);
        button->setDown(state == 2);
        button->setEnabled(state != 3);
        return button;
    };
    const QString images[][6] = {
        {u"PlayBack_Capture.png"_s, u"PlayBack_Max.png"_s, u"PlayBack_Sound.png"_s},
        {u"Preview_Pause.png"_s, u"Preview_Zoom.png"_s, u"Preview_Record.png"_s, u"Preview_Capture.png"_s,
         u"Preview_Close.png"_s},
        {u"WndNum_08.png"_s, u"WndNum_13_1.png"_s},
    };
    for (int state = 0; state < 4; ++state) {
        auto main = named<QPushButton>(u"设置", u"Set");
        Theme::setLook(main, Theme::Look::MainButton);
        layout->addWidget(inState(main, state), 0, state);
        layout->addWidget(inState(named<QPushButton>(u"查询", u"Query"), state), 1, state);
        auto tool = new CPngButton;
        tool->SetPngImage(u"ToolBar_PlayBack.png"_s);
        tool->SetCaptionStyle({15, Theme::strongText, 38, Qt::AlignLeft | Qt::AlignVCenter});
        tool->setText(say(u"回放", u"Playback"));
        tool->SetSelected(state == 2);
        layout->addWidget(inState(tool, state), 2, state);
        auto tab = new CPngButton;
        tab->SetPngImage(u"PageTabBtn.png"_s);
        tab->SetCaptionStyle({12});
        tab->setText(say(u"视频与地图", u"Video and map"));
        tab->SetSelected(state == 2);
        layout->addWidget(inState(tab, state), 3, state);
        for (int row = 0; row < 3; ++row) {
            auto group = new QHBoxLayout;
            for (const QString& image : images[row]) {
                if (image.isEmpty())
                    continue;
                auto button = new CPngButton;
                button->SetPngImage(image);
                group->addWidget(inState(button, state));
            }
            group->addStretch();
            layout->addLayout(group, 4 + row, state);
        }
    }
    return page;
}

QWidget* GalleryTest::alarmLog() const
{
    auto page = new CCuDialog(nullptr, CCuDialog::Place::Page);
    auto list = new CSortListCtrl;
    list->SetHeadings(say(u"序号,50;车牌号,90;报警类型,120;开始时间,140;处理人,100;",
                          u"No.,50;Vehicle,90;Alarm,120;Start,140;Handled by,100;"));
    const QString rows[][5] = {
        {u"1"_s, u"京A·31906"_s, say(u"超速报警", u"Speeding"), u"2024-03-18 09:41:05"_s},
        {u"2"_s, u"京B·07731"_s, say(u"疲劳驾驶", u"Fatigue driving"), u"2024-03-18 09:36:52"_s, u"王敏"_s},
        {u"3"_s, u"京A·55218"_s, say(u"视频丢失", u"Video loss"), u"2024-03-18 09:22:17"_s, u"刘洋"_s},
        {u"4"_s, u"京C·66102"_s, say(u"停车超时", u"Parked too long"), u"2024-03-18 08:58:40"_s, u"刘洋"_s},
    };
    for (const auto& row : rows)
        list->InsertItem(list->topLevelItemCount(), {std::begin(row), std::end(row)});
    for (int column = 0; column < 5; ++column)
        list->topLevelItem(0)->setForeground(column, QColor(Theme::alarmText));
    list->SortColumn(3, false);
    list->topLevelItem(2)->setSelected(true);

    auto failure =
        label(u"导出失败：没有写入文件夹“报警记录”的权限。请在系统设置中选择其他目录。",
              u"Export failed: no right to write to the folder Alarms. Choose another folder in Settings.");
    Theme::setLook(failure, Theme::Look::Error);
    auto tabs = new QTabBar;
    tabs->addTab(say(u"车辆定位", u"Positions"));
    tabs->addTab(say(u"报警信息", u"Alarms"));
    tabs->setExpanding(false);
    auto layout = new QVBoxLayout(page);
    layout->addWidget(tabs);
    layout->addWidget(list);
    layout->addWidget(failure);
    return page;
}

QWidget* GalleryTest::emptyList() const
{
    auto page = new CCuDialog(nullptr, CCuDialog::Place::Page);
    auto list = new CSortListCtrl;
    list->SetHeadings(say(u"序号,50;通道,110;开始时间,140;", u"No.,50;Channel,110;Start,140;"));
    auto note = new EmptyNote(list, u"Empty_Record.png"_s);
    note->setTexts(
        say(u"2024-03-17 没有录像", u"No recordings on 2024-03-17"),
        say(u"该车辆当天离线。请选择其他日期。", u"The vehicle was offline that day. Choose another date."));
    auto progress = new QProgressBar;
    progress->setTextVisible(false);
    progress->setValue(38);
    auto layout = new QGridLayout(page);
    layout->addWidget(list, 0, 0, 1, 2);
    layout->addWidget(progress, 1, 0);
    layout->addWidget(named<QPushButton>(u"取消", u"Cancel"), 1, 1);
    return page;
}

void GalleryTest::controls_data()
{
    QTest::addColumn<bool>("chinese");
    QTest::newRow("Chinese") << true;
    QTest::newRow("English") << false;
}

void GalleryTest::controls()
{
    QFETCH(bool, chinese);
    inChinese = chinese;
    QVERIFY(setLanguageFile(Folders::data() +
                            (chinese ? "/Language/CHS/CHS.xml"_L1 : "/Language/ENG/ENG.xml"_L1)));

    CCuDialog window;
    auto layout = new QGridLayout(&window);
    layout->addWidget(parameterPage(), 0, 0);
    layout->addWidget(alarmLog(), 0, 1);
    layout->addWidget(buttonStates(), 1, 0);
    layout->addWidget(emptyList(), 1, 1);
    window.resize(1400, 860);
    window.show();
    QVERIFY(QTest::qWaitForWindowExposed(&window));
    for (auto button : window.findChildren<QAbstractButton*>()) {
        if (!button->property("hovered").toBool())
            continue;
        button->setAttribute(Qt::WA_UnderMouse);
        const QPointF middle = button->rect().center(), onScreen = button->mapToGlobal(middle);
        QHoverEvent hover(QEvent::HoverEnter, middle, onScreen, {-1, -1});
        QMouseEvent move(QEvent::MouseMove, middle, onScreen, Qt::NoButton, Qt::NoButton, Qt::NoModifier);
        QCoreApplication::sendEvent(button, &hover);
        QCoreApplication::sendEvent(button, &move);
    }
    save(window.grab(), u"all"_s);

    QMenu menu(&window);
    for (const QString& entry :
         {say(u"流畅优先", u"Smooth play"), say(u"抓图", u"Snapshot"), say(u"云台控制", u"PTZ control")})
        menu.addAction(entry)->setCheckable(true);
    menu.actions()[0]->setChecked(true);
    menu.actions()[2]->setEnabled(false);
    menu.addSeparator();
    menu.addAction(say(u"关闭", u"Close"));
    menu.setActiveAction(menu.actions()[1]);
    menu.popup({0, 0});
    save(menu.grab(), u"menu"_s);
    menu.close();

    CFileDialogExtend files(&window);
    files.setAcceptMode(QFileDialog::AcceptSave);
    files.setNameFilter(u"Excel (*.xlsx)"_s);
    files.setDirectory(Folders::data());
    files.show();
    QVERIFY(QTest::qWaitForWindowExposed(&files));
    save(files.grab(), u"files"_s);
    files.close();

    for (const MessageKind kind : {MessageKind::Notice, MessageKind::Question}) {
        QTimer::singleShot(0, [&] {
            QWidget* box = QApplication::activeModalWidget();
            QVERIFY(QTest::qWaitForWindowActive(box));
            save(box->grab(), kind == MessageKind::Notice ? u"notice"_s : u"question"_s);
            box->close();
        });
        QVERIFY(!MyMessageBox(
            say(u"抓图保存失败：磁盘已满。\n请清理图片目录后重试。",
                u"The picture was not saved: the disk is full.\nFree some space and try again."),
            say(u"提示", u"Notice"), kind));
    }
}

/// They are those that people gave to vehicles and cameras.
void GalleryTest::namesAreNoHtml()
{
    const QString name = u"<b>A</b>"_s;
    QLabel label(name);
    label.ensurePolished();
    QCOMPARE(label.textFormat(), Qt::PlainText);
    QToolTip::showText({1, 1}, name);
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto tip =
        std::ranges::find_if(windows, [](QWidget* window) { return window->inherits("QTipLabel"); });
    QVERIFY(tip != windows.end());
    QCOMPARE(qobject_cast<QLabel*>(*tip)->textFormat(), Qt::PlainText);
    QToolTip::hideText();
}

void GalleryTest::headingsEndWhereTheirNumbersDo()
{
    CSortListCtrl list;
    list.setNumberColumns({0, 1});
    list.SetHeadings(u"88,60;88,100;88,100;"_s);
    list.InsertItem(0, {u"88"_s, u"88"_s, u"88"_s});
    list.show();
    const auto wordsIn = [](QWidget* widget, const QRect& place) {
        const QImage picture = widget->grab(place).toImage();
        int first = place.width(), last = 0;
        for (int x = 0; x < picture.width(); ++x) {
            for (int y = 0; y < picture.height(); ++y) {
                if (picture.pixelColor(x, y).lightness() > 110) {
                    first = std::min(first, x);
                    last = x;
                }
            }
        }
        return std::pair(first, last);
    };
    for (int column = 0; column < 3; ++column) {
        const QRect cell = list.visualItemRect(list.topLevelItem(0));
        const int left = list.columnViewportPosition(column), width = list.columnWidth(column);
        const auto heading = wordsIn(list.header(), {left, 0, width, list.header()->height()});
        const auto number = wordsIn(list.viewport(), {left, cell.top(), width, cell.height()});
        QVERIFY(heading.first < heading.second);
        QVERIFY(std::abs(heading.first - number.first) <= 1);
        QVERIFY(std::abs(heading.second - number.second) <= 1);
    }
}

QTEST_MAIN(GalleryTest)
#include "tst_gallery.moc"
