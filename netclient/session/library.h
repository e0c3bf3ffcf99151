#pragma once

#include "netclient/session/session.h"

/// What is behind a LibInstance.
class Library
{
};

Library& libraryOf(LibInstance& instance);
