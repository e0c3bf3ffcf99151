// Map data may come from anywhere. Whatever a file contains and names, opening it only reads.

#include <numeric>

#include <fcntl.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QImage>
#include <QTcpServer>
#include <QTemporaryDir>

#include "mapengine/map/core/raster_provider.h"
#include "mapengine/projection/coord_convert.h"
#include "mapengine/stores/sqlite/sqlite_connection.h"
#include "support/base/files.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class OnlyReadTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void filesNameOthers_data();
    void filesNameOthers();
    void picturesNameOthers();
    void onlyFilesAreOpened();
    void systemsNameAddresses();
    void systemsNamePipes();
    void serversOfOracle();
    void functionsOnlyCalculate();
    void damagedShapes();
    void viewsOfOthers_data();
    void viewsOfOthers();
    void journalsOfOthers();
    void endlessDrawings_data();
    void endlessDrawings();
    void cutDrawings();

private:
    QString path(const QString& name) const { return folder.filePath(name); }

    QTemporaryDir folder;
    QTcpServer server; ///< that nobody should ask
    QString address;
};

void OnlyReadTest::initTestCase()
{
    qputenv("PROJ_NETWORK", "ON");
    QVERIFY(server.listen(QHostAddress::LocalHost));
    address = u"http://127.0.0.1:%1/"_s.arg(server.serverPort());
    for (const QString& name : {u"pipe"_s, u"pipe.db"_s})
        QCOMPARE(mkfifo(path(name).toUtf8().data(), 0600), 0);
    SqliteConnection(path(u"small.sqlite"_s), SqliteConnection::Mode::Create).Execute(u"CREATE TABLE a(b)"_s);
}

void OnlyReadTest::filesNameOthers_data()
{
    QTest::addColumn<QString>("name");
    QTest::addColumn<QString>("content");
    QTest::addColumn<int>("features"); // -1: it isn't opened
    const QString places = uR"({"type":"FeatureCollection","crs":{"type":"link","properties":{"href":"%1"}},)"
                           uR"("features":[{"type":"Feature","properties":{},)"
                           uR"("geometry":{"type":"Point","coordinates":[1,1]}}]})"_s;
    const QString gml = uR"(<?xml version="1.0" encoding="%1"?>%2<c xmlns:gml="http://www.opengis.net/gml">)"
                        uR"(<gml:featureMember><t><p><gml:Point><gml:coordinates>1,2</gml:coordinates>)"
                        uR"(</gml:Point></p></t></gml:featureMember></c>)"_s;
    QTest::newRow("a query") << u"query.geojson"_s
                             << uR"(<OGRVRTDataSource><OGRVRTLayer name="a"><SrcDataSource>%2/small.sqlite)"
                                uR"(</SrcDataSource><SrcSQL>VACUUM INTO '%2/written'</SrcSQL>)"
                                uR"(</OGRVRTLayer></OGRVRTDataSource>)"_s
                             << -1;
    QTest::newRow("a system") << u"linked.geojson"_s << places << 1;
    QTest::newRow("Chinese GML") << u"plain.gml"_s << gml.arg(u"GB2312"_s, QString()) << 1;
    QTest::newRow("Chinese GML with a DTD")
        << u"dtd.gml"_s << gml.arg(u"GB2312"_s, u"<!DOCTYPE c SYSTEM \"%1\">"_s) << -1;
    QTest::newRow("Chinese GML with a DTD on the disk")
        << u"disk.gml"_s << gml.arg(u"GB2312"_s, u"<!DOCTYPE c SYSTEM \"/dev/null\">"_s) << -1;
}

void OnlyReadTest::filesNameOthers()
{
    QFETCH(const QString, name);
    QFETCH(QString, content);
    QFETCH(const int, features);
    content.replace(u"%1"_s, address).replace(u"%2"_s, folder.path());
    QVERIFY(writeFile(path(name), content.toUtf8()));
    const QStringList before = QDir(folder.path()).entryList();
    const auto opened = openDataset(path(name), {});
    QCOMPARE(opened ? opened->GetFeatureCount() : -1, features);
    QVERIFY(!server.waitForNewConnection(100));
    QCOMPARE(QDir(folder.path()).entryList(), before);
}

/// Beside a picture lie smaller ones, or what says where they are.
void OnlyReadTest::picturesNameOthers()
{
    QImage picture(64, 64, QImage::Format_Grayscale8);
    picture.fill(Qt::white);
    for (const QString& smaller : {u"/vsicurl/"_s + address, path(u"pipe"_s)}) {
        QVERIFY(picture.save(path(u"town.png"_s)));
        QVERIFY(writeFile(path(u"town.png.aux.xml"_s),
                          u"<PAMDataset><Metadata domain=\"OVERVIEWS\"><MDI key=\"OVERVIEW_FILE\">%1</MDI>"
                          "</Metadata></PAMDataset>"_s.arg(smaller)
                              .toUtf8()));
        QString error;
        const auto grid = CRasterDataProvider::Open(path(u"town.png"_s), error);
        QVERIFY2(grid, qPrintable(error));
        const std::atomic<bool> unwanted = false;
        QCOMPARE(grid->ReadColors({0, 0, 64, 64}, 8, unwanted).samples.at(0), QColor(Qt::white).rgb());
    }
    QVERIFY(!server.waitForNewConnection(100));
}

void OnlyReadTest::onlyFilesAreOpened()
{
    for (const QString& name :
         {u"/vsicurl/"_s + address, path(u"pipe"_s), folder.path(), u"ODBC:DRIVER=/nowhere.so"_s,
          u"PG:host=127.0.0.1 port=%1"_s.arg(server.serverPort()),
          u"<OGRVRTDataSource><OGRVRTLayer name=\"a\"/></OGRVRTDataSource>"_s, path(u"pipe.db"_s),
          u"file:"_s + path(u"small.sqlite"_s) + u"?vfs=unix-none&as=.db"_s}) {
        QString error;
        QVERIFY2(!CGeoDataProvider::OpenDataset(name, {}, 0, error), qPrintable(name));
        QVERIFY2(!CRasterDataProvider::Open(name, error), qPrintable(name));
    }
    QVERIFY(!server.waitForNewConnection(100));
    // Names of databases in memory are no addresses either.
    const QString other = path(u"memory"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(u"memory:%1?vfs=unix&a="_s.arg(other), u"a"_s, {}, {},
                                             FeatureType::Point),
             QString());
    QVERIFY(!QFile::exists(other));
}

/// Of files with grids.
void OnlyReadTest::systemsNameAddresses()
{
    const auto system =
        CProjection::CreateProjection(u"+proj=longlat +ellps=WGS84 +nadgrids=%1grid.tif"_s.arg(address));
    QVERIFY(system);
    CCoordConvert::Create(*system, *CProjection::CreateProjection(4326));
    QVERIFY(!server.waitForNewConnection(100));
}

/// Also of files with grids: who reads one might wait for ever. This one is full, and would miss what is
/// read.
void OnlyReadTest::systemsNamePipes()
{
    const QString pipe = path(u"north=up"_s);
    QCOMPARE(mkfifo(pipe.toUtf8().data(), 0600), 0);
    const int end = open(pipe.toUtf8().data(), O_RDWR | O_NONBLOCK);
    const QByteArray bytes(60'000, 'a');
    QCOMPARE(write(end, bytes.data(), size_t(bytes.size())), bytes.size());
    if (const auto system = CProjection::CreateProjection(u"+proj=longlat +ellps=bessel +nadgrids="_s + pipe))
        CCoordConvert::Create(*system, *CProjection::CreateProjection(4326));
    // GDAL asks PROJ by itself.
    const QString places =
        uR"({"type":"FeatureCollection","crs":{"type":"name","properties":{"name":)"
        uR"("GEOGCS[\"a\",DATUM[\"b\",SPHEROID[\"c\",6378137,298.25],)"
        uR"(EXTENSION[\"PROJ4_GRIDS\",\"%1\"]],PRIMEM[\"d\",0],UNIT[\"degree\",0.0174]]"}},)"
        uR"("features":[{"type":"Feature","properties":{},)"
        uR"("geometry":{"type":"Point","coordinates":[1,1]}}]})"_s;
    QVERIFY(writeFile(path(u"grid.geojson"_s), places.arg(pipe).toUtf8()));
    const auto opened = openDataset(path(u"grid.geojson"_s), {});
    QCOMPARE(opened ? opened->GetFeatureCount() : -1, 1);
    int left = 0;
    ioctl(end, FIONREAD, &left);
    close(end);
    QCOMPARE(left, bytes.size());
}

void OnlyReadTest::serversOfOracle()
{
    for (const auto& [server, isName] :
         {std::pair(u"db-1.example.com:1521/ORCL"_s, true), std::pair(u"车队_2"_s, true),
          std::pair(QString(), true),
          std::pair(u"(DESCRIPTION=(ADDRESS=(PROTOCOL=BEQ)(PROGRAM=/bin/true)))"_s, false),
          std::pair(u"{"_s, false), std::pair(u"a b"_s, false), std::pair(u"a\n"_s + u"b"_s, false)}) {
        QString error;
        QVERIFY(!CGeoDataProvider::OpenDataset(u"NetData=Oracle;Server="_s + server, u"a"_s, 0, error));
        QVERIFY2(error.contains(u"is no name of a server"_s) != isName, qPrintable(error));
    }
}

void OnlyReadTest::functionsOnlyCalculate()
{
    SqliteConnection database(u"memory:functions"_s, SqliteConnection::Mode::Create);
    database.Execute(u"SELECT InitSpatialMetadata(1)"_s);
    for (const auto& [call, result] :
         {std::pair(u"X(Centroid(GeomFromText('LINESTRING(3 3,3 5)')))"_s, u"3"_s),
          std::pair(u"ST_AsText(ST_Envelope(ST_GeomFromText('LINESTRING(0 0,1 1)')))"_s,
                    u"POLYGON((0 0, 1 0, 1 1, 0 1, 0 0))"_s),
          std::pair(u"round(log10(1000))"_s, u"3"_s),
          std::pair(u"(SELECT group_concat(value) FROM json_each('[1,2]'))"_s, u"1,2"_s),
          std::pair(u"ST_Length(MakeLine(ST_Point(1,2),MakePoint(1,4)))"_s, u"2"_s),
          std::pair(u"ST_Distance(MakePoint(1,2),MakePoint(1,4))"_s, u"2"_s),
          std::pair(u"ST_Intersects(BuildMbr(0,0,3,3),MakePoint(1,2))"_s, u"1"_s),
          std::pair(u"GeometryType(CastToMulti(CastToXY(MakePointZ(1,2,3))))"_s, u"MULTIPOINT"_s),
          std::pair(u"round(X(Transform(MakePoint(9,0,4326),3857)))"_s, u"1001875"_s),
          // A place that is none, and a text that is too long.
          std::pair(u"ST_Distance(MakePoint(9e999,1),MakePoint(1,2))"_s, QString()),
          std::pair(u"GeomFromText('MULTIPOINT(1 1'||replace(hex(zeroblob(500000)),'00',',1 1')||')')"_s,
                    QString()),
          // Triggers of older files call it with dimensions.
          std::pair(u"GeometryConstraints(MakePoint(1,2),'POINT',0,'XY')"_s, u"1"_s),
          std::pair(u"GeometryConstraints(MakePoint(1,2),'POINT',0,'XYZ')"_s, u"0"_s),
          std::pair(u"GeometryConstraints(MakePoint(1,2),'LINESTRING',0,'XY')"_s, u"0"_s),
          std::pair(u"GeometryConstraints(MakePoint(1,2),'POINT',0,NULL)"_s, u"0"_s),
          std::pair(u"GeometryConstraints(NULL,'POINT',0,'XY')"_s, u"1"_s)})
        QCOMPARE(database.GetValue(u"SELECT "_s + call).toString(), result);
    database.Execute(u"CREATE TABLE ways AS SELECT 0 AS Id,x'69c003' AS NetworkData"_s);
    for (const QString& statement :
         {u"SELECT Pause()"_s, u"SELECT Buffer(MakePoint(1,2),3)"_s,
          u"CREATE VIRTUAL TABLE a USING VirtualRouting(ways)"_s,
          u"SELECT SqlProc_Execute(SqlProc_FromText('SELECT 1'))"_s,
          u"SELECT XB_Create(x'00',1,'%1')"_s.arg(address), u"SELECT fts3_tokenizer('simple')"_s,
          u"SELECT load_extension('other')"_s, u"ATTACH '%1' AS other"_s.arg(path(u"attached"_s)),
          u"VACUUM INTO '%1'"_s.arg(path(u"attached"_s)),
          u"CREATE VIRTUAL TABLE a USING VirtualText('%1','UTF-8')"_s.arg(path(u"small.sqlite"_s)),
          u"CREATE VIRTUAL TABLE a USING VirtualFDO(ways)"_s,
          u"SELECT "_s +
              QStringList(9, u"zeroblob(260000000)||''"_s).join(u',')}) // more than the memory holds
        QVERIFY_THROWS_EXCEPTION(StoreError, database.Execute(statement));
    SqliteConnection wide(u"memory:wide"_s, SqliteConnection::Mode::Create);
    wide.Execute(u"PRAGMA encoding='UTF-16'"_s);
    wide.Execute(u"CREATE TABLE a(b)"_s);
    QVERIFY_THROWS_EXCEPTION(StoreError, wide.Execute(u"SELECT RegisterDataLicense('mine','here')"_s));
    QVERIFY(!QFile::exists(path(u"attached"_s)));
}

/// One that announces more than it has is none, in every function; the others are shown.
void OnlyReadTest::damagedShapes()
{
    const QString dataset = path(u"damaged.db"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(dataset, {}, {}, {}, FeatureType::None), QString());
    SqliteConnection database(dataset, SqliteConnection::Mode::Write);
    const QString area = u"GeomFromText('POLYGON((0 0,4 0,4 4,0 0))',999999)"_s,
                  insert = u"INSERT INTO maindata(the_geom) VALUES(%1)"_s;
    const QByteArray whole = database.GetValue(u"SELECT "_s + area).toByteArray();
    database.Execute(insert.arg(area));
    database.Execute(u"DROP TRIGGER ggi_maindata_the_geom"_s);
    constexpr int rings = 43, points = 47;
    for (const int place : {rings, points}) {
        QByteArray damaged = whole;
        damaged[place + 3] = 0x7f;
        database.Execute(insert.arg(u"x'%1'"_s.arg(QString::fromLatin1(damaged.toHex()))));
        QVERIFY(!database
                     .GetValue(u"SELECT Area(GeomFromWKB(x'01%1'))"_s.arg(
                         QString::fromLatin1(damaged.sliced(39).toHex())))
                     .isValid());
    }
    // Its parts have heights, which it says it lacks.
    QByteArray mixed =
        database.GetValue(u"SELECT GeomFromText('MULTIPOLYGONZ(((0 0 1,4 0 1,4 4 1,0 0 1)))')"_s)
            .toByteArray();
    constexpr int kind = 39;
    mixed.replace(kind, 2, QByteArray("\6\0", 2));
    QVERIFY(!database.GetValue(u"SELECT Area(x'%1')"_s.arg(QString::fromLatin1(mixed.toHex()))).isValid());
    const auto opened = openDataset(dataset, {});
    QVERIFY(opened);
    CGeoDataSets rows = opened->FetchAll();
    QVERIFY(rows.GetNext());
    QVERIFY(!rows.GetNext());
    QCOMPARE(database.GetValue(u"SELECT sum(Area(the_geom)) FROM maindata"_s).toDouble(), 8);
}

void OnlyReadTest::viewsOfOthers_data()
{
    QTest::addColumn<QString>("ending");
    QTest::newRow("a dataset of ours") << u".db"_s;
    QTest::newRow("of others") << u".sqlite"_s;
}

/// They call what their connection knows, whatever the file says of that.
void OnlyReadTest::viewsOfOthers()
{
    QFETCH(const QString, ending);
    for (const auto& [call, isHarmless] :
         {std::pair(u"X(Centroid(GeomFromText('POINT(5 6)')))"_s, true),
          std::pair(u"XB_Create(x'00',1,'%1')"_s.arg(address), false),
          std::pair(u"DiscardGeometryColumn('maindata','the_geom')"_s, false)}) {
        const QString made = path(u"made.db"_s), file = path(u"calls"_s + ending);
        QFile::remove(made);
        QFile::remove(file);
        QCOMPARE(CGeoDataProvider::CreateDataset(made, {}, {}, {}, FeatureType::Point), QString());
        {
            SqliteConnection database(made, SqliteConnection::Mode::Write);
            database.Execute(u"DROP TABLE maindata"_s);
            database.Execute(u"CREATE TABLE pragma_function_list(name,builtin,type,enc,narg,flags)"_s);
            database.Execute(
                u"CREATE VIEW maindata AS SELECT 1 AS gid,MakePoint(1,2,999999) AS the_geom,%1 AS n"_s.arg(
                    call));
        }
        QVERIFY(QFile::copy(made, file));
        QString error;
        const auto opened = CGeoDataProvider::OpenDataset(file, {}, 0, error);
        CGeoDataSets rows = opened ? opened->FetchAll() : CGeoDataSets();
        QCOMPARE(rows.GetNext() != nullptr, isHarmless);
        if (isHarmless)
            QCOMPARE(rows.GetFeildDouble(rows.GetFeildIndex(u"n")), 5);
        QVERIFY(!server.waitForNewConnection(100));
    }
}

/// SQLite deletes the file that a journal beside a dataset names.
void OnlyReadTest::journalsOfOthers()
{
    const QString dataset = path(u"left.db"_s), other = path(u"other.txt"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(dataset, {}, {}, {}, FeatureType::Point), QString());
    const QByteArray begin = QByteArray::fromHex("d9d505f920a163d7"), name = other.toUtf8();
    const auto number = [](int value) {
        return QByteArray::fromHex(QByteArray::number(value, 16).rightJustified(8, '0'));
    };
    const int sum = std::accumulate(name.begin(), name.end(), 0);
    constexpr int page = 4096, sector = 512;
    const QByteArray head = begin + number(0) + number(1) + number(int(QFileInfo(dataset).size()) / page) +
                            number(sector) + number(page);
    QVERIFY(writeFile(other, "kept") &&
            writeFile(dataset + u"-journal"_s, head.leftJustified(sector, '\0') + number(0) + name +
                                                   number(int(name.size())) + number(sum) + begin));
    openDataset(dataset, {});
    QVERIFY(QFile::exists(other));
    QVERIFY(openDataset(dataset, {}));
    QCOMPARE(mkfifo((dataset + u"-journal"_s).toUtf8().data(), 0600), 0);
    QVERIFY(!openDataset(dataset, {}));
}

// Parts of a drawing.

static QByteArray block(const QByteArray& name, const QByteArray& content, const QByteArray& number = {})
{
    return "0\nBLOCK\n" + number + "2\n" + name + '\n' + content + "0\nENDBLK\n";
}

static QByteArray inserted(const QByteArray& block, int rows)
{
    const QByteArray count = QByteArray::number(rows) + '\n';
    return "0\nINSERT\n2\n" + block + "\n70\n" + count + "71\n" + count + "44\n1\n45\n1\n";
}

void OnlyReadTest::endlessDrawings_data()
{
    QTest::addColumn<QByteArray>("blocks"); // beside one with ten thousand points
    QTest::addColumn<QByteArray>("drawn");
    QTest::addColumn<bool>("opens");
    const QByteArray named = "0\nDIMENSION\n2\nmany\n", styled = "0\nLEADER\n3\nmany\n",
                     linked = "0\nMULTILEADER\n342\nAB\n", none;
    QTest::newRow("a few") << none << inserted("point", 30) + named + styled + linked << true;
    QTest::newRow("rows and columns") << none << inserted("point", 2300) << false;
    QTest::newRow("blocks in blocks") << none << inserted("many", 30) << false;
    QTest::newRow("nothing in blocks")
        << block("none", none) + block("more", inserted("none", 100)) << inserted("more", 30) << false;
    QTest::newRow("blocks in themselves")
        << block("self", inserted("self", 9)) + block("one", inserted("other", 9)) +
               block("other", inserted("one", 9))
        << inserted("self", 1) + inserted("one", 1) << true;
    QTest::newRow("leaders of a city") << none << QByteArray("0\nLEADER\n3\nplain\n").repeated(600) << true;
    QTest::newRow("many lines") << none << linked + QByteArray("304\nLEADER_LINE{\n").repeated(600) << false;
    QTest::newRow("as nobody writes")
        << none << inserted("many", 30).replace("INSERT", "Insert").replace('\n', '\r') << false;
    QTest::newRow("by name") << none << named.repeated(600) << false;
    QTest::newRow("by style") << none << styled.repeated(600) << false;
    QTest::newRow("by number") << none << linked.repeated(600) << false;
    QTest::newRow("before anything is drawn") << block("all", named.repeated(600)) << none << false;
    QTest::newRow("rows that nobody draws") << block("all", inserted("point", 2300)) << none << false;
    QTest::newRow("texts at each") << none
                                   << inserted("point", 700) + "66\n1\n" +
                                          QByteArray("0\nATTRIB\n2\nA\n1\nB\n").repeated(20) + "0\nSEQEND\n"
                                   << false;
    QTest::newRow("long lines") << block("line",
                                         "0\nLWPOLYLINE\n" + QByteArray("10\n1\n20\n2\n").repeated(10000))
                                << inserted("line", 130) << false;
    QTest::newRow("circles") << block("ring", "0\nCIRCLE\n10\n1\n20\n2\n40\n3\n") << inserted("ring", 1400)
                             << false;
    QTest::newRow("bows") << block("bow",
                                   "0\nLWPOLYLINE\n" + QByteArray("10\n1\n20\n2\n42\n1\n").repeated(1000))
                          << inserted("bow", 75) << false;
    const QByteArray text = "1\n" + QByteArray(200, 'x') + '\n',
                     data = "1000\n" + QByteArray(200, 'x') + '\n';
    QTest::newRow("solids, and data of other programs")
        << block("tree", "0\n3DSOLID\n" + text.repeated(100) + "0\nPOINT\n" + data.repeated(100))
        << inserted("tree", 300) << true;
}

/// GDAL makes all the shapes, and can't be stopped.
void OnlyReadTest::endlessDrawings()
{
    QFETCH(const QByteArray, blocks);
    QFETCH(const QByteArray, drawn);
    QFETCH(const bool, opens);
    const auto section = [](const QByteArray& name, const QByteArray& content) {
        return "0\nSECTION\n2\n" + name + '\n' + content + "0\nENDSEC\n";
    };
    const QByteArray style = "0\nDIMSTYLE\n2\nmany\n341\nAB\n";
    QVERIFY(writeFile(path(u"drawing.dxf"_s),
                      section("HEADER", {}) +
                          section("TABLES", "0\nTABLE\n2\nDIMSTYLE\n" + style + "0\nENDTAB\n") +
                          section("BLOCKS", block("point", "0\nPOINT\n10\n1\n20\n2\n") +
                                                block("many", inserted("point", 100), "330\nAB\n") + blocks) +
                          section("ENTITIES", drawn) + "0\nEOF\n"));
    QCOMPARE(openDataset(path(u"drawing.dxf"_s), {}) != nullptr, opens);
}

/// By a full disk, say, or a crash that left zeros behind.
void OnlyReadTest::cutDrawings()
{
    const QByteArray cut = "0\r\nSECTION\r\n2\r\nENTITIES\r\n0\r\nPOINT\r\n10\r\n1\r";
    const QByteArray whole = cut + "\n0\r\nENDSEC\r\n0\r\nSECTION\r\n2\r\nOBJECTS\r";
    for (const QByteArray& rest : {QByteArray(), QByteArray(1000, '\0')}) {
        QVERIFY(writeFile(path(u"cut.dxf"_s), cut + rest));
        QVERIFY(!openDataset(path(u"cut.dxf"_s), {}));
        QVERIFY(writeFile(path(u"cut.dxf"_s), whole + rest)); // but for what GDAL doesn't read
        QVERIFY(openDataset(path(u"cut.dxf"_s), {}));
    }
    QVERIFY(writeFile(path(u"cut.dxf"_s), "0\rSECTION\r2\rHEADER\r0\rENDSEC\r0\rEOF\r"));
    QVERIFY(!openDataset(path(u"cut.dxf"_s), {}));
}

QTEST_MAIN(OnlyReadTest)
#include "tst_only_read.moc"
