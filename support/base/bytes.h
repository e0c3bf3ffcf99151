#pragma once

#include <bit>
#include <concepts>
#include <cstring>

#include <QByteArray>

static_assert(std::endian::native == std::endian::little, "Files and messages are little-endian.");

/// Reads little-endian values from bytes that come from outside. Reading past the end gives zeros and makes
/// the reader fail for good, so one look at ok() after a record is enough.
class ByteReader
{
public:
    explicit ByteReader(QByteArrayView bytes) : bytes(bytes) {}

    bool ok() const { return !failed; }
    /// For content that makes no sense: nothing more is read.
    void fail() { failed = true; }
    bool atEnd() const { return position == bytes.size(); }
    qsizetype remaining() const { return bytes.size() - position; }

    template <typename Number>
    requires std::is_arithmetic_v<Number> Number read()
    {
        Number value{};
        if (const QByteArrayView taken = take(sizeof value); !taken.isEmpty())
            std::memcpy(&value, taken.data(), sizeof value);
        return value;
    }

    /// The next bytes, without a copy; empty when there are fewer.
    QByteArrayView take(qsizetype count)
    {
        if (failed || count < 0 || count > remaining()) {
            failed = true;
            return {};
        }
        position += count;
        return bytes.sliced(position - count, count);
    }
    void skip(qsizetype count) { take(count); }

    /// A text field of fixed size, up to its first zero byte.
    QByteArrayView text(qsizetype size)
    {
        const QByteArrayView field = take(size);
        const qsizetype end = field.indexOf('\0');
        return end < 0 ? field : field.first(end);
    }

private:
    QByteArrayView bytes;
    qsizetype position = 0;
    bool failed = false;
};

/// Builds little-endian records.
class ByteWriter
{
public:
    template <typename Number>
    requires std::is_arithmetic_v<Number>
    void write(Number value) { written.append(reinterpret_cast<const char*>(&value), sizeof value); }
    void write(QByteArrayView data) { written.append(data); }
    /// A text field of fixed size: cut to leave one zero byte, and filled up with zeros.
    void text(QByteArrayView value, qsizetype size)
    {
        const QByteArrayView kept = value.first(qMin(value.size(), size - 1));
        written.append(kept);
        written.append(size - kept.size(), '\0');
    }

    const QByteArray& bytes() const { return written; }

private:
    QByteArray written;
};
