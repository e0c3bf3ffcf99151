#include <QDir>
#include <QFileInfo>

#include "program/state/editions.h"
#include "program/state/remembered_users.h"
#include "program/state/sys_config.h"
#include "program/state/track_colors.h"
#include "support/base/files.h"
#include "support/base/protected_text.h"
#include "support/base/text.h"
#include "support/base/xml.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {
QString settingsFile()
{
    return Folders::settings() + "/SysConfig.xml"_L1;
}

void replaceInFile(const QString& path, const QByteArray& from, const QByteArray& to)
{
    QByteArray content = readFile(path).value_or("");
    QVERIFY2(content.contains(from), from.constData());
    QVERIFY(writeFile(path, content.replace(from, to)));
}

/// A password in the form of old versions: raised, then reversed.
QString scrambled(QByteArray bytes)
{
    std::reverse(bytes.begin(), bytes.end());
    for (char& byte : bytes)
        byte = char(byte + 10);
    return fromGbk(bytes);
}
} // namespace

class SettingsTest : public Test
{
    Q_OBJECT

private slots:
    void survivesARestart();
    void takesOverOlderSettings();
    void brokenFiles();
    void trackColours();
    void editions();
    void remembersLogins();
    void olderLogins();
    void protectedText();
};

/// Changes every setting that the operator can change.
void changeAll(SysConfig& settings)
{
    // A new setting doesn't compile until it is named here.
    auto& [clientMode, languageIndex, Capture, Record, DownRecord, DownPicture, CutRecord, ExportExcel,
           ShowCaption, RealSize, StreamType, SwitchMap, ShowBottom, FileType, PreviewVideoText, AlarmSound,
           AutoCloseVideo, AutoCloseTime] = settings;
    for (QString* folder : {&Capture, &Record, &DownRecord, &DownPicture, &CutRecord, &ExportExcel})
        *folder += u" & 录像"_s;
    for (bool* choice : {&RealSize, &ShowBottom, &PreviewVideoText, &AutoCloseVideo})
        *choice = !*choice;
    for (int* number : {&StreamType, &SwitchMap, &AlarmSound, &AutoCloseTime})
        *number += 4;
    languageIndex = 1 - languageIndex;
    FileType = FileType == RecordFileType::Avi ? RecordFileType::H264 : RecordFileType::Avi;
}

void SettingsTest::survivesARestart()
{
    // Also when the settings are older than most of what can be set.
    for (const char* before : {"", "<SysConfig><ApplicationVersion Version='1'/><Language cursel='1'/>"
                                   "<Capture>/tmp</Capture></SysConfig>"}) {
        const Home home;
        if (*before)
            writeFile(settingsFile(), before);
        SysConfig settings = ReadSysConfig();
        QCOMPARE(settings.clientMode, int(ClientMode::Ordinary));
        QVERIFY(QFileInfo(settings.DownPicture).isDir());

        changeAll(settings);
        QVERIFY(WriteSysConfig(settings));
        QVERIFY(ReadSysConfig() == settings);
        QVERIFY(QFileInfo(settings.Record).isDir());
    }
}

void SettingsTest::takesOverOlderSettings()
{
    const Home home;
    writeFile(settingsFile(), R"(<Old><ApplicationVersion Version="0.9"/><Company type="3"/>
        <Language cursel="2"/><ShowCaption>0</ShowCaption><Capture>/tmp</Capture>
        <Record>C:\Video</Record><StreamType>0</StreamType>
        <Locus><LocusColor a="1" b="1" c="5" d="6" e="255"/></Locus></Old>)");
    const SysConfig settings = ReadSysConfig();
    QCOMPARE(settings.languageIndex, 1);
    QCOMPARE(settings.Capture, u"/tmp"_s);
    QCOMPARE(settings.Record, Folders::media() + "/Record"_L1); // not a folder of this system
    QCOMPARE(settings.StreamType, 0);
    QCOMPARE(ReadTrackColors().bands[0].to, 6);
    // These belong to the version, not to the operator.
    QCOMPARE(settings.clientMode, int(ClientMode::Ordinary));
    QCOMPARE(settings.ShowCaption, true);

    // The next start finds the version of the template and changes nothing.
    const QByteArray upgraded = *readFile(settingsFile());
    ReadSysConfig();
    QCOMPARE(*readFile(settingsFile()), upgraded);
}

void SettingsTest::brokenFiles()
{
    const Home home;
    SysConfig settings = ReadSysConfig();
    settings.AutoCloseTime = 9;
    QVERIFY(WriteSysConfig(settings));

    // A broken template does no harm.
    const QString brokenTemplate = Folders::media() + "/template.xml"_L1;
    writeFile(brokenTemplate, "<SysConfig><ApplicationVersion Version=");
    QCOMPARE(ReadSysConfig(brokenTemplate).AutoCloseTime, 9);

    // A file in which something is missing is left alone.
    replaceInFile(settingsFile(), "CutRecord>", "Other>");
    const QByteArray incomplete = *readFile(settingsFile());
    QString error;
    QVERIFY(!WriteSysConfig(settings, &error));
    QVERIFY(!error.isEmpty());
    QCOMPARE(*readFile(settingsFile()), incomplete);

    // Damaged settings are put aside.
    writeFile(settingsFile(), "<SysConfig><Lang");
    QCOMPARE(ReadSysConfig().AutoCloseTime, 3);
    QVERIFY(WriteSysConfig(settings));
    QCOMPARE(*readFile(settingsFile() + ".damaged"_L1), "<SysConfig><Lang");
}

void SettingsTest::trackColours()
{
    const Home home;
    ReadSysConfig();
    GIS_TRACK_SEGMENT colors = ReadTrackColors();
    QCOMPARE(colors.bands[0].color, qRgb(0xFF, 0x80, 0x00));
    QVERIFY(!colors.bySpeed && !colors.bands[0].enabled);
    colors.bySpeed = true;
    colors.bands[5] = {true, 200, 250, qRgb(0x12, 0x34, 0x56)};
    QVERIFY(WriteTrackColors(colors));
    const GIS_TRACK_SEGMENT again = ReadTrackColors();
    QVERIFY(again.bySpeed);
    QCOMPARE(again.bands[5].to, 250);
    QCOMPARE(again.bands[5].color, qRgb(0x12, 0x34, 0x56));
}

void SettingsTest::editions()
{
    const std::vector<EditionLanguageEntry> entries = ReadFactoryConfig();
    for (const int clientMode : {ClientMode::Ordinary, ClientMode::Locks, ClientMode::SingleMap}) {
        for (const int language : {0, 1}) {
            const EditionLanguageEntry* entry = FindEdition(entries, clientMode, language);
            QVERIFY(entry);
            for (const QString& file : {entry->languageXML, entry->MapLanguageXML, entry->LoginReport,
                                        entry->ErrorReport, entry->skinFolder + "Login_Logo.png"_L1})
                QVERIFY2(QFileInfo(file).isFile(), qPrintable(file));
            QVERIFY(!entry->title.isEmpty());
        }
    }
    const EditionLanguageEntry* ordinary = FindEdition(entries, ClientMode::Ordinary, 0);
    QCOMPARE(ordinary->FindLanguageEntry(7)->addressService, 1);
    QVERIFY(!ordinary->FindLanguageEntry(99));
    QCOMPARE(ordinary->FindLanguageEntry(7)->workspace, Folders::settings() + "/maps/company.wsp"_L1);
    QCOMPARE(FindEdition(entries, ClientMode::Locks, 0)->FindLanguageEntry(7)->workspace, QString());
    QVERIFY(!FindEdition(entries, ClientMode::Ordinary, 2));
    QVERIFY(ReadFactoryConfig(u"/nowhere"_s).empty());
}

void SettingsTest::remembersLogins()
{
    const Home home;
    const QString password = u"p<>&\"密码 with more than 32 characters"_s;
    {
        RememberedUsers users;
        QVERIFY(!users.ReadUserFile());
        QVERIFY(users.remember(u"10.0.0.1"_s, 8000, u"anna"_s, u"old"_s));
        QVERIFY(users.remember(u"10.0.0.1"_s, 8001, u"anna"_s, u"a"_s));
        QVERIFY(users.remember(u"10.0.0.10"_s, 8000, u"bo"_s, u"b"_s));
        QVERIFY(users.remember(u"10.0.0.1"_s, 8000, u"anna"_s, password));
    }
    const QString file = Folders::settings() + "/user.xml"_L1;
    QVERIFY(!readFile(file)->contains("old") && !readFile(file)->contains("&quot;"));

    RememberedUsers users;
    QVERIFY(users.ReadUserFile());
    QCOMPARE(users.entries().size(), 3u);
    QCOMPARE(users.current(), &users.entries()[0]);
    QCOMPARE(users.current()->password, password.left(32));

    // Neither a damaged list nor a key that cannot be read is replaced for good.
    const QByteArray list = *readFile(file);
    writeFile(file, "<User><userInf");
    QVERIFY(!RememberedUsers().ReadUserFile());
    QCOMPARE(*readFile(file + ".damaged"_L1), "<User><userInf");
    writeFile(file, list);

    // Another user of this machine cannot read the passwords, but must not destroy them either.
    const QString key = Folders::settings() + "/user.key"_L1;
    QVERIFY(QFile::rename(key, key + "x"_L1));
    QVERIFY(users.ReadUserFile());
    QCOMPARE(users.entries()[0].password, QString());
    QVERIFY(users.remember(u"new"_s, 1, u"c"_s, u"c"_s));
    QFile::remove(key);
    QVERIFY(QDir().mkdir(key)); // there, but it cannot be read
    QVERIFY(!users.remember(u"new"_s, 1, u"c"_s, u"c"_s));
    QVERIFY(!users.remember(u"10.0.0.1"_s, 8000, u"anna"_s, password));
    QVERIFY(QDir().rmdir(key));
    QVERIFY(QFile::rename(key + "x"_L1, key));
    QVERIFY(users.ReadUserFile());
    QCOMPARE(users.entries()[0].password, password.left(32));

    QVERIFY(users.DeleteRememberedServer(u"10.0.0.1"_s));
    QVERIFY(users.DeleteRememberedUser(u"new"_s, 1, u"c"_s));
    QVERIFY(users.ReadUserFile());
    QCOMPARE(users.entries().size(), 1u);
    QCOMPARE(users.current()->server, u"10.0.0.10"_s);
}

void SettingsTest::olderLogins()
{
    const Home home;
    // Two servers and two users, told apart, in the settings of long ago.
    const QString first = scrambled("secret"), second = scrambled("12");
    XmlElement old{u"Old"_s, {}, {}, {}};
    XmlElement& users = old.add(u"User"_s);
    users.add(u"a"_s).attributes = {{u"name"_s, u"anna"_s}, {u"password"_s, first}};
    users.add(u"b"_s).attributes = {{u"name"_s, u"bo"_s}, {u"password"_s, second}};
    XmlElement& servers = old.add(u"Server"_s);
    servers.add(u"s"_s).attributes = {{u"address"_s, u"one"_s}, {u"port"_s, u"1"_s}};
    servers.add(u"s"_s).attributes = {{u"address"_s, u"two"_s}, {u"port"_s, u"2"_s}};
    writeFile(settingsFile(), writeXml(old));
    ReadSysConfig();

    RememberedUsers remembered;
    QVERIFY(remembered.ReadUserFile());
    QCOMPARE(remembered.entries().size(), 4u);
    QCOMPARE(remembered.entries()[1].server, u"one"_s);
    QCOMPARE(remembered.entries()[1].userName, u"bo"_s);
    QCOMPARE(remembered.entries()[2].password, u"secret"_s);
    QCOMPARE(remembered.current(), &remembered.entries()[0]);
    QVERIFY(!readFile(settingsFile())->contains(first.toUtf8())); // readable for everybody

    // A later form: the file of today, but with the old passwords.
    const QString file = Folders::settings() + "/user.xml"_L1;
    writeFile(file, "<User count=\"9\" cursel=\"1\"><userInfo server=\"s\" serverPort=\"5\" userName=\"u\" "
                    "passCode=\"" +
                        first.toUtf8() + "\"/></User>");
    QVERIFY(remembered.ReadUserFile());
    QCOMPARE(remembered.current()->password, u"secret"_s);
    QVERIFY(!readFile(file)->contains("passCode="));
    QVERIFY(remembered.ReadUserFile());
    QCOMPARE(remembered.current()->password, u"secret"_s);
}

void SettingsTest::protectedText()
{
    const Home home;
    const QString one = *ProtectText(u"secret"_s);
    QVERIFY(one != *ProtectText(u"secret"_s));
    QCOMPARE(UnprotectText(one), u"secret"_s);
    QCOMPARE(UnprotectText(*ProtectText({})), QString());
    const QFileInfo key(Folders::settings() + "/user.key"_L1);
    QCOMPARE(key.permissions() & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());

    QByteArray bytes = QByteArray::fromBase64(one.toLatin1());
    bytes[bytes.size() / 2] = char(bytes[bytes.size() / 2] ^ 1);
    for (const QString& damaged :
         {QString::fromLatin1(bytes.toBase64()), one.left(20), u"!"_s, QString(), QString(one + u"AAAA"_s)})
        QCOMPARE(UnprotectText(damaged), std::nullopt);
}

QTEST_GUILESS_MAIN(SettingsTest)
#include "tst_settings.moc"
