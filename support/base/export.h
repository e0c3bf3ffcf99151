#pragma once

#define BASE_EXPORT __attribute__((visibility("default")))
