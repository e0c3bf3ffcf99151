/*
 * Marks functions as visible outside the shared library that defines them.
 */
#pragma once

#define VOD_EXPORT __attribute__((visibility("default")))
