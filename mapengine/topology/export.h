/*
 * Keeps marked types visible outside the library, even under hidden default visibility.
 */
#pragma once

#define QUILLON_EXPORT __attribute__((visibility("default")))
