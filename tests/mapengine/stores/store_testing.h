#pragma once

#include <QTest>

#include "mapengine/map/core/data_provider.h"

/// Waits for an answer that comes later.
template <typename Ask>
QString answerTo(Ask ask)
{
    std::optional<QString> answer;
    ask([&](const QString& error) { answer = error; });
    [&] { QTRY_VERIFY_WITH_TIMEOUT(answer, 60000); }();
    return answer.value_or(QStringLiteral("no answer"));
}

/// Ends an edit, and says why it could not be saved.
inline QString save(CGeoDataProvider& store)
{
    return answerTo([&store](auto done) { store.CommitEdit(done); });
}

/// Copies every feature, and waits for it.
inline ImportResult copy(CGeoDataProvider& source, CGeoDataProvider& target)
{
    std::optional<ImportResult> result;
    target.Import(source, {}, [&](const ImportResult& copied) { result = copied; });
    [&] { QTRY_VERIFY_WITH_TIMEOUT(result, 60000); }();
    return result.value_or(ImportResult());
}

inline std::shared_ptr<CGeoDataProvider> openDataset(const QString& path, const QString& name)
{
    QString error;
    auto provider = CGeoDataProvider::OpenDataset(path, name, 0, error);
    if (!provider)
        qInfo() << error;
    return provider;
}

/// Runs statements as another program would, beside a table "any".
inline void run(const QString& path, const QStringList& statements)
{
    const QString name = QStringLiteral("any");
    QCOMPARE(CGeoDataProvider::CreateDataset(path, name, {}, {}, FeatureType::Point), QString());
    const auto any = openDataset(path, name);
    for (const QString& statement : statements)
        QVERIFY2(any->ExecSql(statement), qPrintable(statement + QStringLiteral(": ") + any->GetError()));
}

inline CFeildDef makeFeild(const QString& name, FeildType type, int length = 0)
{
    CFeildDef field;
    field.name = name;
    field.type = type;
    field.declaredLength = length;
    return field;
}

/// A column of every type.
inline CGeoFeildList everyFeild()
{
    const auto name = [](const char* text) { return QString::fromLatin1(text); };
    return {makeFeild(name("name"), FeildType::Char, 40),    makeFeild(name("name2"), FeildType::Char, 40),
            makeFeild(name("open"), FeildType::Bool),        makeFeild(name("floors"), FeildType::TinyInt),
            makeFeild(name("year"), FeildType::SmallInt),    makeFeild(name("people"), FeildType::Integer),
            makeFeild(name("serial"), FeildType::BigInt),    makeFeild(name("height"), FeildType::Float),
            makeFeild(name("order"), FeildType::Double),     makeFeild(name("built"), FeildType::DateTime),
            makeFeild(name("picture"), FeildType::Blob, 100)};
}

inline std::vector<FieldAttrib> everyValue(const QString& first, const QString& second)
{
    std::vector<QVariant> values = {first,
                                    second.isEmpty() ? QVariant() : second,
                                    qint64(1),
                                    qint64(12),
                                    qint64(1987),
                                    qint64(-70000),
                                    qint64(9007199254740993),
                                    2.5,
                                    3.14159265358979,
                                    QStringLiteral("1987-03-01 08:15:00"),
                                    QByteArray("\0\1\2\377", 4)};
    std::vector<FieldAttrib> all;
    const CGeoFeildList fields = everyFeild();
    for (size_t i = 0; i < fields.size(); ++i)
        all.push_back({fields[i].name, fields[i].type, values[i]});
    return all;
}
