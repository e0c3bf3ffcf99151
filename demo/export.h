#pragma once

#define DEMO_EXPORT __attribute__((visibility("default")))
