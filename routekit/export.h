#pragma once

#define TROV_EXPORT __attribute__((visibility("default")))
