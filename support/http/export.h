/*
 * Marks symbols that a shared library exports even under hidden default visibility.
 */
#pragma once

#define HTTP_EXPORT __attribute__((visibility("default")))
