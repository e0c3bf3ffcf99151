#include "netclient/session/session.h"

#include "netclient/session/library.h"

LibInstance::LibInstance() : library(std::make_unique<Library>()) {}

LibInstance::~LibInstance() = default;

Library& libraryOf(LibInstance& instance)
{
    return *instance.library;
}

std::unique_ptr<LibInstance> InitilLibInstance()
{
    return std::make_unique<LibInstance>();
}
