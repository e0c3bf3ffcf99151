#pragma once

#include <QImage>

#include "support/base/background.h"

/// A picture that is read from its file in the background.
class PictureFile
{
public:
    /// The one before stays until this one is there. Larger pictures are read smaller, so that they just
    /// cover the size; an empty size reads them whole. A file that is no picture gives an empty one.
    void load(const QString& path, QSize size, std::function<void()> loaded);
    void clear();

    const QImage& image() const { return picture; }

private:
    QImage picture;
    BackgroundRequest request;
};
