/*
 * Keeps marked names visible outside a library built with hidden symbols.
 */
#pragma once

#define RAVELUN_EXPORT __attribute__((visibility("default")))
