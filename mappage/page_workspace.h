#pragma once

#include <vector>

#include <QString>

#include "support/base/background.h"

class CGeoLayer;
class CGeoMap;

/// The company's own layers on a page, from a workspace: over the tiles and under the fleet, only to be
/// looked at. Everything else that a workspace says of a map is the page's affair.
class PageWorkspace
{
public:
    explicit PageWorkspace(CGeoMap& map) : map(map) {}

    /// Instead of those shown before; an empty path, or a file that isn't there, shows none.
    void Show(const QString& path);

private:
    void add(const QByteArray& file);

    CGeoMap& map;
    QString shown;
    BackgroundRequest reading;
    std::vector<CGeoLayer*> layers; ///< the map owns them
};
