#pragma once

#include <QIcon>
#include <QList>
#include <QPixmap>

/// The program's pictures by file name, drawn from assets/skin/images.txt. Plain grounds have no pictures:
/// they are colours of the theme, and its style sheet draws sliders, check boxes, menus and the like.

/// Where a picture of the skin lies; a whole path stays as it is.
QString skinPath(const QString& name);

/// A picture of the skin, at double size for screens that need it; null, with a warning in the log, when
/// there is none.
QPixmap LoadSkinImage(const QString& name);

/// The pictures of a strip, each of the given width, as icons.
QList<QIcon> LoadSkinIcons(const QString& name, int width);
