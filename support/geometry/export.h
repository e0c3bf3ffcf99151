/*
 * Marks symbols that a shared library exports even under hidden default visibility.
 */
#pragma once

#define BREVIKA_EXPORT __attribute__((visibility("default")))
