/*
 * Keeps marked symbols visible outside a library that hides its symbols by default.
 */
#pragma once

#define RENDER_EXPORT __attribute__((visibility("default")))
