// Statistics of the round-trip times of contract calls, in milliseconds. A sample goes to analytics. For diagnostics, a
// running mean and standard deviation can be kept in the device's preferences.
#pragma once

#include <string_view>

class StatsCalculator {
  public:
    static void SendRTT(float rtt);  // Reports it with the chance UserConfig::RTTDataSendingChance.

    static void CalculateRTT(float rtt);  // Adds it to the saved statistics.
    static int Count();
    static float Mean();
    static float StdDev();  // The sample standard deviation.
    static void ResetRpcData();
    static void PrintRTTData(bool isSend, std::string_view taskName = {});
};
