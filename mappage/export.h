/*
 * Marks what stays visible outside the shared library containing it.
 */
#pragma once

#define TAMSEL_EXPORT __attribute__((visibility("default")))
