#pragma once

#include "mapengine/stores/sql/connection_text.h"
#include "mapengine/stores/sql/sql_dialect.h"
#include "support/base/seam.h"

/// Gives tests the place of a database that isn't there; null leaves it to the stores.
extern Seam<std::shared_ptr<const SqlDialect>(const ConnectionText& text)> standIn;
