#pragma once

#define DXF_EXPORT __attribute__((visibility("default")))
