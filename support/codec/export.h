#pragma once

#define PARCELO_EXPORT __attribute__((visibility("default")))
