#pragma once

#include <vector>

#include <QFile>

/// The values of a shapefile, as they stand in its table: GDAL rounds numbers, and writes whole rows. The
/// first row and the first column are 0. Nobody else may have the file open while it is changed; what fails
/// then throws a StoreError.
class DbaseTable
{
public:
    /// Without columns where there is no such file.
    explicit DbaseTable(const QString& name, QIODevice::OpenMode mode = QIODevice::ReadOnly);

    /// A letter for each column, such as 'C' for texts.
    const QByteArray& Kinds() const { return kinds; }
    /// -1 where the file is shorter than it says.
    qint64 RowCount() const;
    /// Whether a column can become so much wider.
    bool CanGrow(qsizetype bytesMore) const;
    /// Whether all texts are of UTF-8, as plain ones are: soon told of large tables, too.
    bool HasOnlyUtf8();
    /// With all its values; empty where there is none.
    const QByteArray& Row(qint64 row);
    QByteArrayView Value(qint64 row, int column);

    /// Puts a value in place of another one, which it returns.
    QByteArray Replace(qint64 row, int column, const QByteArray& value);
    void RemoveLastRow();

private:
    QFile file;
    qint64 rowCount = 0, rowsBegin = 0, rowSize = 0;
    QByteArray kinds;
    std::vector<qsizetype> places = {1}; ///< of the columns in a row, and its end
    qint64 current = -1;                 ///< the row that was read last
    QByteArray bytes;                    ///< its own
};
