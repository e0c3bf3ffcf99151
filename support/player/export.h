#pragma once

#define VXPLAY_EXPORT __attribute__((visibility("default")))
