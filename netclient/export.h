#pragma once

#define KESTRILO_EXPORT __attribute__((visibility("default")))
