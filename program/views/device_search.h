#pragma once

#include "program/views/tree_search.h"

class DeviceTreeView;

/// The search above a device tree.
class DeviceSearch : public TreeSearch
{
    Q_OBJECT

public:
    explicit DeviceSearch(DeviceTreeView& tree);
};
