#pragma once

#include <QBuffer>
#include <QDir>
#include <QFile>
#include <QImage>

#include "support/base/bytes.h"
#include "support/geometry/rect.h"

/// Cuts a picture into a level of a tile pyramid, as CFstreamProvider reads it.
inline void writePyramidLevel(const QString& root, int level, const QImage& picture, int tileSize,
                              const RectB& bound, const QByteArray& system,
                              const QString& dataName = QStringLiteral("tiles.dat"))
{
    const QString folder = QStringLiteral("%1/%2/").arg(root).arg(level);
    QDir().mkpath(folder);
    const int rows = (picture.height() + tileSize - 1) / tileSize,
              columns = (picture.width() + tileSize - 1) / tileSize;
    ByteWriter index, data;
    index.write(qint32(1));
    index.text(system, 128);
    index.write(quint32(rows));
    index.write(quint32(columns));
    index.write(qint32(0));
    index.write(quint16(tileSize));
    for (const double edge : {bound.minX, bound.maxX, bound.minY, bound.maxY})
        index.write(edge);
    index.write(QByteArray(32, 0));
    index.write(quint32(picture.width()));
    index.write(quint32(picture.height()));
    index.text("PNG", 4);
    index.write(QByteArray(34, 0));
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            QBuffer png;
            picture.copy(QRect(column * tileSize, row * tileSize, tileSize, tileSize) & picture.rect())
                .save(&png, "PNG");
            const qint32 offset = qint32(data.bytes().size());
            for (ByteWriter* place : {&index, &data}) {
                place->write(quint16(row));
                place->write(quint16(column));
            }
            index.write(offset);
            for (int i = 0; i < 10; ++i)
                index.write(quint16(i < dataName.size() ? dataName[i].unicode() : 0));
            data.write(qint32(png.data().size()));
            data.write(QByteArrayView(png.data()));
        }
    }
    const auto save = [](const QString& path, const QByteArray& bytes) {
        QFile file(path);
        if (file.open(QIODevice::WriteOnly))
            file.write(bytes);
    };
    save(folder + QStringLiteral("index.dat"), index.bytes());
    save(folder + dataName, data.bytes());
}
