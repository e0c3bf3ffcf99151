#pragma once

#define MORWICK_EXPORT __attribute__((visibility("default")))
