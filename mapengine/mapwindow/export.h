/*
 * Keeps a marked class visible to code outside its shared library.
 */
#pragma once

#define MAPWINDOW_EXPORT __attribute__((visibility("default")))
