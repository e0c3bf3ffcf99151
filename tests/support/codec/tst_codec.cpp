#include "support/codec/platform_message.h"
#include "support/codec/sip_message.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class CodecTest : public Test
{
    Q_OBJECT

private slots:
    void requestsAreWrittenByteForByte();
    void valuesCannotSplitAQuery();
    void messagesArriveInPieces();
    void nonsenseEndsTheStream_data();
    void nonsenseEndsTheStream();
    void sipAnswersRepeatTheRequest();
};

void CodecTest::requestsAreWrittenByteForByte()
{
    QCOMPARE(http_makeHttp("GET", 1133018123, "DeviceListReq", "User=a&AreaID=b"),
             QByteArray("GET /DeviceListReq?User=a&AreaID=b HTTP/1.0\r\nSeq:1133018123\r\n\r\n"));
    QCOMPARE(
        http_makeHttp("POST", 12, "SetELockSet", {}, "<a/>"),
        QByteArray("POST /SetELockSet HTTP/1.0\r\nAccept:*/*\r\nAccept-Language: zh-cn\r\n"
                   "Content-Type:text/xml;charset=UTF-8\r\n\t\t\t\t  Content-Length:4\r\n"
                   "User-Agent: Mozilla/4.0\r\nHost: NULL\r\nCookie: sessionId=12\r\nSeq:12\r\n\r\n<a/>"));
    TextMessageReader reader;
    reader.add(http_makeHttp("RESPONSE", 7, "TourModifyQuery", {}, "<b/>"));
    const auto answer = PlatformMessage::read(*reader.next());
    QVERIFY(answer->isAnswer);
    QCOMPARE(answer->seq, 7);
    QCOMPARE(answer->command, QByteArray("TourModifyQuery"));
    QCOMPARE(answer->body, QByteArray("<b/>"));
}

void CodecTest::valuesCannotSplitAQuery()
{
    const QString trick = u"a b&User=root#100%"_s;
    QueryText query;
    query.add("Name", trick).add("Pos", 3).addPairs(u"PUID=1&ICCardID=2"_s);
    QCOMPARE(query.text(), QByteArray("Name=a%20b%26User=root%23100%25&Pos=3&PUID=1&ICCardID=2"));
    QCOMPARE(QueryText(QueryText::Use::Form).add("Name", u"车 1"_s).text(), u"Name=车 1"_s.toUtf8());
    QVERIFY(query.isValid());
    for (const QString& broken : {u"a\rb"_s, u"a\nb"_s, u"a"_s + QChar(0)}) {
        QVERIFY(!QueryText().add("Name", broken).isValid());
        QVERIFY(!QueryText().addPairs(broken).isValid());
    }
}

void CodecTest::messagesArriveInPieces()
{
    const QByteArray stream = "HTTP/1.0 200 OK\r\ncommand : A\r\nSeq:1\r\n\t\t  content-length:3\r\n\r\nabc"
                              "POST /B?x=1 HTTP/1.0\r\nSeq:2\r\n\r\n";
    for (const qsizetype size : {qsizetype(1), qsizetype(40), stream.size()}) {
        TextMessageReader reader;
        QList<QByteArray> seen;
        for (qsizetype i = 0; i < stream.size(); i += size) {
            reader.add(QByteArrayView(stream).sliced(i, std::min(size, stream.size() - i)));
            while (const auto message = reader.next()) {
                const auto read = PlatformMessage::read(*message);
                seen << read->command + ':' + read->body;
            }
        }
        QCOMPARE(seen, QList<QByteArray>({"A:abc", "B:"}));
    }
}

void CodecTest::nonsenseEndsTheStream_data()
{
    QTest::addColumn<QByteArray>("bytes");
    QTest::newRow("no header") << QByteArray(70'000, 'x');
    QTest::newRow("no first line") << QByteArray("\r\nSeq:1\r\n\r\n");
    QTest::newRow("negative length") << QByteArray("A\r\nContent-Length:-1\r\n\r\n");
    QTest::newRow("no number") << QByteArray("A\r\nContent-Length:12x\r\n\r\n");
    QTest::newRow("too long") << QByteArray("A\r\nContent-Length:67108865\r\n\r\n");
}

void CodecTest::nonsenseEndsTheStream()
{
    QFETCH(QByteArray, bytes);
    TextMessageReader reader;
    reader.add(bytes);
    QVERIFY(!reader.next());
    QVERIFY(reader.failed());
    reader.add("HTTP/1.0 200 OK\r\n\r\n");
    QVERIFY(!reader.next());
}

void CodecTest::sipAnswersRepeatTheRequest()
{
    SipMessage invitation{"INVITE", "sip:c@m", 0, "v", "<a>;tag=1", "<b>", "call", 3, "<x/>"};
    TextMessageReader reader;
    reader.add(invitation.bytes() + invitation.answer(480).bytes());
    const auto request = SipMessage::read(*reader.next());
    QVERIFY(request->isRequest());
    QCOMPARE(request->uri, QByteArray("sip:c@m"));
    QCOMPARE(request->body, QByteArray("<x/>"));
    const auto answer = SipMessage::read(*reader.next());
    QCOMPARE(answer->status, 480);
    QCOMPARE(answer->method, QByteArray("INVITE"));
    QCOMPARE(answer->cseq, 3);
    QCOMPARE(answer->from, QByteArray("<a>;tag=1"));
    QCOMPARE(answer->callId, QByteArray("call"));
    QVERIFY(!SipMessage::read({"INVITE sip:c@m SIP/2.0", {{"CSeq", "1 BYE"}, {"Call-ID", "x"}}, {}}));
}

QTEST_GUILESS_MAIN(CodecTest)
#include "tst_codec.moc"
