#pragma once

#define NET_EXPORT __attribute__((visibility("default")))
