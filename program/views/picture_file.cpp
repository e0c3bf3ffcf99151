#include "program/views/picture_file.h"

#include <QImageReader>

namespace {
QImage read(const QString& path, QSize size)
{
    QImageReader reader(path);
    const QSize whole = reader.size();
    if (!size.isEmpty() && whole.width() > size.width() && whole.height() > size.height())
        reader.setScaledSize(whole.scaled(size, Qt::KeepAspectRatioByExpanding));
    return reader.read();
}
} // namespace

void PictureFile::load(const QString& path, QSize size, std::function<void()> loaded)
{
    request.start([path, size] { return read(path, size); },
                  [this, loaded = std::move(loaded)](const QImage& image) {
                      picture = image;
                      loaded();
                  });
}

void PictureFile::clear()
{
    request.cancel();
    picture = {};
}
