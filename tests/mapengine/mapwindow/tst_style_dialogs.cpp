// The dialogs for styles change what was changed in them, and nothing else.

#include <QComboBox>
#include <QFontDatabase>
#include <QLineEdit>
#include <QListWidget>
#include <QRandomGenerator>
#include <QSignalSpy>
#include <QSlider>
#include <QSpinBox>

#include "mapengine/mapwindow/map_text.h"
#include "mapengine/mapwindow/style_dialogs.h"
#include "mapengine/mapwindow/style_picker.h"
#include "mapengine/render/render_manager.h"
#include "support/base/files.h"
#include "tests/mapengine/mapwindow/dialog_fields.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

struct Records
{
    SYMBOL_STYLE style{};
    LABEL_INFO label{};

    bool operator==(const Records&) const = default;
};

/// Also what no list has an entry for.
Records randomRecords()
{
    static QRandomGenerator random(23);
    const auto below = [](int end) { return random.bounded(end); };
    const QString fonts[] = {u"Arial"_s, u"Nowhere Sans"_s, u"Open Sans"_s};
    return {.style = {.LineStyle = below(2000) - 1,
                      .FillStyle = below(3000) - 1,
                      .PointStyle = below(9) - 1,
                      .LabelStyle = below(4000) - 1,
                      .PointWidth = below(80),
                      .PointHeight = below(80),
                      .PointDir = float(random.bounded(720.0) - 360),
                      .LineWidth = float(random.bounded(20.0)),
                      .FrontColor = random.generate(),
                      .BackColor = random.generate(),
                      .BoundColor = random.generate(),
                      .BoundWidth = float(random.bounded(40.0))},
            .label = {.FontName = fonts[below(3)],
                      .FontSize = uint8_t(below(256)),
                      .FontFrontColor = random.generate() | 0xff000000,
                      .FontBackColor = random.generate() | 0xff000000,
                      .FontNorth = bool(below(2)),
                      .FontOffset = below(100) - 50,
                      .FontInterval = float(random.bounded(9.0)),
                      .FontAline = bool(below(2)),
                      .LabelDup = bool(below(2)),
                      .LabelAutoAdjust = bool(below(2)),
                      .LabelLineWords = uint8_t(below(256)),
                      .LabelPos = uint8_t(below(12)),
                      .FontWeight = int16_t(below(10) * 100),
                      .FontAngle = int16_t(below(90) - 45),
                      .LabelVertical = bool(below(2)),
                      .LabelScatter = bool(below(2)),
                      .LabelOverlap = bool(below(2)),
                      .LabelRepeat = float(random.bounded(200.0)),
                      .LabelSeparator = bool(below(2))}};
}

enum class Kind
{
    Line,
    Fill,
    Point,
    Label
};

/// Opens the dialog of a kind, changes something there and clicks OK.
Records edited(Kind kind, const Records& before, const std::function<void(QDialog&)>& change)
{
    std::unique_ptr<StyleDialog> dialog;
    switch (kind) {
    case Kind::Line:
        dialog = std::make_unique<CDlgLineType>(before.style);
        break;
    case Kind::Fill:
        dialog = std::make_unique<CDlgFillType>(before.style);
        break;
    case Kind::Point:
        dialog = std::make_unique<CDlgPointStyle>(before.style);
        break;
    case Kind::Label:
        dialog = std::make_unique<CDlgLabelStyle>(before.style, before.label);
        break;
    }
    dialog->open();
    if (!QTest::qWaitForWindowActive(dialog.get()))
        qWarning("the dialog doesn't get the keys");
    change(*dialog);
    for (QPushButton* button : dialog->findChildren<QPushButton*>()) {
        if (button->text() == u"OK") {
            button->setFocus(); // as a click does
            button->click();
        }
    }
    if (dialog->result() != QDialog::Accepted)
        qWarning("the dialog is still open");
    const auto* label = qobject_cast<CDlgLabelStyle*>(dialog.get());
    return {dialog->GetStyle(), label ? label->GetLabel() : before.label};
}

void type(QWidget& field, const QString& text)
{
    field.setFocus();
    QTest::keyClick(&field, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClicks(&field, text);
}

/// Clicks a code in the open list.
void pickStyle(CStylePicker& picker, const QString& name)
{
    QTest::mouseClick(&picker, Qt::LeftButton);
    auto list = QApplication::activePopupWidget()->findChild<QListWidget*>();
    for (int row = 0; row < list->count(); ++row) {
        if (list->item(row)->toolTip() != name)
            continue;
        list->scrollToItem(list->item(row));
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {},
                          list->visualItemRect(list->item(row)).center());
        return;
    }
    qWarning("no such style in the list");
}

} // namespace

class StyleDialogsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void okAloneChangesNothing();
    void oneFieldChangesOneThing_data();
    void oneFieldChangesOneThing();
    void labelsAreOpaque();
    void sizesOutOfRangeAreRefused();
    void listTellsWhatHappened();
};

void StyleDialogsTest::initTestCase()
{
    QVERIFY(LoadMapTexts(Folders::data() + "/Language/ENG/VelmoraEng.xml"_L1));
    CRenderManager::GetRenderManager().InitRoot(Folders::data() + "/sysdata/symbol"_L1);
    QVERIFY(CRenderManager::GetRenderManager().Load(u"google"_s));
}

void StyleDialogsTest::okAloneChangesNothing()
{
    for (int i = 0; i < 25; ++i) {
        const Records before = randomRecords();
        for (const Kind kind : {Kind::Line, Kind::Fill, Kind::Point, Kind::Label})
            QVERIFY(edited(kind, before, [](QDialog&) {}) == before);
    }
}

using Change = std::function<void(QDialog&)>;
using Expect = std::function<void(Records&)>;
Q_DECLARE_METATYPE(Kind)
Q_DECLARE_METATYPE(Change)
Q_DECLARE_METATYPE(Expect)

void StyleDialogsTest::oneFieldChangesOneThing_data()
{
    QTest::addColumn<Kind>("kind");
    QTest::addColumn<Change>("change");
    QTest::addColumn<Expect>("expect");
    const auto row = [](const char* name, Kind kind, const Change& change, const Expect& expect) {
        QTest::newRow(name) << kind << change << expect;
    };
    const auto first = [](QWidget& box) { QTest::keyClick(&box, Qt::Key_Home); };

    row(
        "line type", Kind::Line, [](QDialog& d) { pickStyle(field<CStylePicker>(d, u"Style"), u"虚线"_s); },
        [](Records& r) { r.style.LineStyle = 2; });
    row(
        "line width", Kind::Line,
        [=](QDialog& d) {
            first(field<QComboBox>(d, u"Width"));
            QTest::keyClick(&field<QComboBox>(d, u"Width"), Qt::Key_Down);
        },
        [](Records& r) { r.style.LineWidth = 1; });
    row(
        "outline width", Kind::Line, [=](QDialog& d) { first(field<QComboBox>(d, u"Outline")); },
        [](Records& r) { r.style.BoundWidth = 0.5; });
    const std::tuple<const char*, Kind, QStringView, uint32_t SYMBOL_STYLE::*> colors[] = {
        {"line", Kind::Line, u"Foreground", &SYMBOL_STYLE::FrontColor},
        {"ground of a line", Kind::Line, u"Background", &SYMBOL_STYLE::BackColor},
        {"outline", Kind::Line, u"Outline", &SYMBOL_STYLE::BoundColor},
        {"fill", Kind::Fill, u"Foreground", &SYMBOL_STYLE::FrontColor},
        {"ground of a fill", Kind::Fill, u"Background", &SYMBOL_STYLE::BackColor},
    };
    for (const auto& [name, kind, text, color] : colors) {
        row(
            qPrintable(u"colour: "_s + QLatin1StringView(name)), kind,
            [text](QDialog& d) { pickColor(field<QPushButton>(d, text), 0x102030); },
            [color](Records& r) { r.style.*color = (r.style.*color & 0xff000000) | 0x102030; });
        row(
            qPrintable(u"opacity: "_s + QLatin1StringView(name)), kind,
            [text](QDialog& d) { field<QSlider>(d, text).setValue(0); },
            [color](Records& r) { r.style.*color &= 0xffffff; });
    }
    row(
        "fill type", Kind::Fill,
        [](QDialog& d) { pickStyle(field<CStylePicker>(d, u"Fill"), u"公园 Park"_s); },
        [](Records& r) { r.style.FillStyle = 2007; });
    row(
        "no point type", Kind::Point, [](QDialog& d) { pickStyle(field<CStylePicker>(d, u"Style"), {}); },
        [](Records& r) { r.style.PointStyle = -1; });
    row(
        "point size", Kind::Point, [=](QDialog& d) { first(field<QComboBox>(d, u"Size")); },
        [](Records& r) { r.style.PointWidth = r.style.PointHeight = 0; });
    row(
        "angle", Kind::Point, [](QDialog& d) { type(field<QDoubleSpinBox>(d, u"Angle"), u"-12.5"_s); },
        [](Records& r) { r.style.PointDir = -12.5; });
    row(
        "label style", Kind::Label,
        [](QDialog& d) { pickStyle(field<CStylePicker>(d, u"Style"), u"城镇 Town"_s); },
        [](Records& r) { r.style.LabelStyle = 3001; });
    row(
        "font", Kind::Label, [=](QDialog& d) { first(field<QComboBox>(d, u"Font")); },
        [](Records& r) { r.label.FontName = QFontDatabase::families().first(); });
    row(
        "typed font size", Kind::Label, [](QDialog& d) { type(field<QComboBox>(d, u"Size"), u"11"_s); },
        [](Records& r) { r.label.FontSize = 11; });
    row(
        "font colour", Kind::Label,
        [](QDialog& d) { pickColor(field<QPushButton>(d, u"Foreground"), 0x102030); },
        [](Records& r) { r.label.FontFrontColor = 0xff102030; });
    row(
        "halo", Kind::Label, [](QDialog& d) { pickColor(field<QPushButton>(d, u"Background"), 0x102030); },
        [](Records& r) { r.label.FontBackColor = 0xff102030; });
    row(
        "position", Kind::Label, [=](QDialog& d) { first(field<QComboBox>(d, u"Position")); },
        [](Records& r) { r.label.LabelPos = 0; });
    row(
        "offset", Kind::Label, [](QDialog& d) { type(field<QSpinBox>(d, u"Offset, pixels"), u"-70"_s); },
        [](Records& r) { r.label.FontOffset = -70; });
    row(
        "slant", Kind::Label, [](QDialog& d) { type(field<QSpinBox>(d, u"Slant"), u"60"_s); },
        [](Records& r) { r.label.FontAngle = 60; });
    row(
        "spacing", Kind::Label, [](QDialog& d) { type(field<QDoubleSpinBox>(d, u"Spacing"), u"12.25"_s); },
        [](Records& r) { r.label.FontInterval = 12.25; });
    row(
        "line length", Kind::Label,
        [](QDialog& d) { type(field<QSpinBox>(d, u"Characters per line"), u"7"_s); },
        [](Records& r) { r.label.LabelLineWords = 7; });
    const std::tuple<const char*, QStringView, bool LABEL_INFO::*> flags[] = {
        {"along the line", u"Along the line", &LABEL_INFO::FontAline},
        {"spread out", u"Spread out", &LABEL_INFO::LabelScatter},
        {"upright", u"Upright characters", &LABEL_INFO::FontNorth},
        {"vertical", u"Vertical", &LABEL_INFO::LabelVertical},
        {"repeated", u"Repeat texts", &LABEL_INFO::LabelDup},
        {"free places", u"Find free places", &LABEL_INFO::LabelAutoAdjust},
    };
    for (const auto& [name, text, flag] : flags)
        row(
            name, Kind::Label, [text](QDialog& d) { field<QCheckBox>(d, text).click(); },
            [flag](Records& r) { r.label.*flag = !(r.label.*flag); });
    row(
        "bold", Kind::Label, [](QDialog& d) { field<QCheckBox>(d, u"Bold").click(); },
        [](Records& r) { r.label.FontWeight = r.label.FontWeight == 700 ? 400 : 700; });
}

void StyleDialogsTest::oneFieldChangesOneThing()
{
    QFETCH(const Kind, kind);
    QFETCH(const Change, change);
    QFETCH(const Expect, expect);
    for (int i = 0; i < 3; ++i) {
        const Records before = randomRecords();
        Records expected = before;
        expect(expected);
        QVERIFY(edited(kind, before, change) == expected);
    }
}

void StyleDialogsTest::labelsAreOpaque()
{
    const Records after = edited(Kind::Label, {.label = {.FontFrontColor = 0x80123456}}, [](QDialog&) {});
    QCOMPARE(after.label.FontFrontColor, 0xff123456);
}

void StyleDialogsTest::sizesOutOfRangeAreRefused()
{
    const auto typed = [](const QString& text) {
        return edited(Kind::Label, {.label = {.FontSize = 9}},
                      [&](QDialog& d) { type(field<QComboBox>(d, u"Size"), text); })
            .label.FontSize;
    };
    QCOMPARE(typed(u"300"_s), 30); // the last 0 isn't taken
    QCOMPARE(typed(u"0"_s), 9);
    QCOMPARE(typed(u"\b"_s), 9);
}

void StyleDialogsTest::listTellsWhatHappened()
{
    CStylePicker picker(StyleKind::Line, 1);
    picker.show();
    QStringList told;
    connect(&picker, &CStylePicker::opened, [&](int code) { told << u"opened %1"_s.arg(code); });
    connect(&picker, &CStylePicker::closed, [&] { told << u"closed"_s; });
    connect(&picker, &CStylePicker::dismissed, [&] { told << u"dismissed"_s; });
    connect(&picker, &CStylePicker::codeChosen, [&](int code) { told << u"chosen %1"_s.arg(code); });
    connect(&picker, &CStylePicker::codeChanged, [&](int code) { told << u"changed %1"_s.arg(code); });

    pickStyle(picker, u"实线"_s);
    QCOMPARE(std::exchange(told, {}), QStringList({u"opened 1"_s, u"closed"_s, u"chosen 1"_s}));
    pickStyle(picker, u"虚线"_s);
    QCOMPARE(std::exchange(told, {}),
             QStringList({u"opened 1"_s, u"closed"_s, u"chosen 2"_s, u"changed 2"_s}));

    picker.showPopup();
    QTest::mouseClick(QApplication::activePopupWidget(), Qt::LeftButton, {}, {-5, -5});
    QCOMPARE(std::exchange(told, {}), QStringList({u"opened 2"_s, u"closed"_s, u"dismissed"_s}));
    QVERIFY(!QApplication::activePopupWidget());
    QCOMPARE(picker.GetCode(), 2);
}

QTEST_MAIN(StyleDialogsTest)
#include "tst_style_dialogs.moc"
