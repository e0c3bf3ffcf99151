#include "program/controls/skin.h"

#include <QDir>
#include <QGuiApplication>

#include "support/base/files.h"

using namespace Qt::StringLiterals;

QString skinPath(const QString& name)
{
    return QDir(Folders::data() + "/Skin/pubic"_L1).filePath(name);
}

QPixmap LoadSkinImage(const QString& name)
{
    const QString path = skinPath(name);
    if (qApp->devicePixelRatio() > 1) {
        QString large = path;
        large.insert(large.lastIndexOf(u'.'), "@2x"_L1);
        if (const QPixmap image(large); !image.isNull())
            return image; // its name sets the pixel ratio
    }
    const QPixmap image(path);
    if (image.isNull())
        qWarning("No skin image %s", qPrintable(path));
    return image;
}

QList<QIcon> LoadSkinIcons(const QString& name, int width)
{
    const QPixmap strip = LoadSkinImage(name);
    const int cell = int(width * strip.devicePixelRatio());
    QList<QIcon> icons;
    for (int x = 0; x < strip.width(); x += cell) {
        const QPixmap image = strip.copy(x, 0, cell, strip.height());
        QIcon icon(image);
        icon.addPixmap(image, QIcon::Selected); // rows don't tint it
        icons.append(icon);
    }
    return icons;
}
