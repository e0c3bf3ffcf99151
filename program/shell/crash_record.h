#pragma once

/// From now on a crash leaves a record of where it happened in the folder of the logs, and the program ends
/// as the system wants it to end, not as if all were well.
void InstallCrashRecord();
