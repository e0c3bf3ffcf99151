#include "mapengine/stores/ogr/dbase_table.h"

#include <algorithm>

#include <QtEndian>

#include "mapengine/stores/engine/dataset.h"

using namespace Qt::StringLiterals;

// In the head of the file
constexpr int rowCountAt = 4, rowsBeginAt = 8, rowSizeAt = 10, headSize = 32;
// In what it says of a column
constexpr int kindAt = 11, widthAt = 16, columnSize = 32;

DbaseTable::DbaseTable(const QString& name, QIODevice::OpenMode mode) : file(name)
{
    const bool isOpen = !name.isEmpty() && file.open(mode);
    const QByteArray head = isOpen ? file.read(headSize) : QByteArray();
    if (head.size() < headSize)
        return;
    rowCount = qFromLittleEndian<quint32>(head.data() + rowCountAt);
    rowsBegin = qFromLittleEndian<quint16>(head.data() + rowsBeginAt);
    rowSize = qFromLittleEndian<quint16>(head.data() + rowSizeAt);
    const QByteArray columns = file.read(std::max<qint64>(rowsBegin - headSize, 0));
    constexpr char end = '\r'; // some programs write more behind it
    for (qsizetype at = 0; at + widthAt < columns.size() && columns[at] != end; at += columnSize) {
        kinds += columns[at + kindAt];
        places.push_back(places.back() + uchar(columns[at + widthAt]));
    }
}

qint64 DbaseTable::RowCount() const
{
    return file.size() < rowsBegin + rowCount * rowSize ? -1 : rowCount;
}

bool DbaseTable::CanGrow(qsizetype bytesMore) const
{
    constexpr qint64 largestRow = 0xFFFF;
    return rowSize + bytesMore <= largestRow && RowCount() >= 0;
}

bool DbaseTable::HasOnlyUtf8()
{
    for (qint64 row = 0; !Row(row).isEmpty(); ++row) {
        if (bytes.isValidUtf8())
            continue;
        for (int i = 0; i < kinds.size(); ++i) {
            const QByteArrayView value = Value(row, i);
            if (kinds[i] == 'C' && !value.first(qstrnlen(value.data(), value.size())).isValidUtf8())
                return false;
        }
    }
    return true;
}

const QByteArray& DbaseTable::Row(qint64 row)
{
    if (row == current)
        return bytes;
    const qint64 place = rowsBegin + row * rowSize;
    const bool isThere = row < rowCount && (file.pos() == place || file.seek(place)); // to seek takes long
    bytes = isThere ? file.read(rowSize) : QByteArray();
    current = row;
    return bytes;
}

QByteArrayView DbaseTable::Value(qint64 row, int column)
{
    Row(row);
    const size_t next = size_t(column) + 1;
    if (next >= places.size() || places[next] > bytes.size())
        return {};
    return QByteArrayView(bytes).first(places[next]).sliced(places[next - 1]);
}

QByteArray DbaseTable::Replace(qint64 row, int column, const QByteArray& value)
{
    const QByteArray before = Value(row, column).toByteArray();
    current = -1;
    if (before.isEmpty() || value.size() > before.size() ||
        !file.seek(rowsBegin + row * rowSize + places[size_t(column)]) ||
        file.write(value.leftJustified(before.size())) != before.size() || !file.flush())
        throw StoreError{file.fileName() + u" cannot be written"_s};
    return before;
}

void DbaseTable::RemoveLastRow()
{
    QByteArray count(4, '\0');
    qToLittleEndian(quint32(--rowCount), count.data());
    const qint64 end = rowsBegin + rowCount * rowSize;
    if (rowCount < 0 || !file.resize(end) || !file.seek(end) || file.write("\x1A") != 1 ||
        !file.seek(rowCountAt) || file.write(count) != count.size() || !file.flush())
        throw StoreError{file.fileName() + u" cannot be written"_s};
}
