#pragma once

#define RECORDS_EXPORT __attribute__((visibility("default")))
