/*
 * Marks what other programs may use of this shared library.
 */
#pragma once

#define MAP_EXPORT __attribute__((visibility("default")))
