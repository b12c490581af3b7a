/*
 * Handles round-trip samples in two independent ways: SendRTT passes a random share of them to the
 * event logger, and CalculateRTT folds a sample into three saved numbers. The samples themselves
 * aren't stored, so the count, mean and deviation must be changed and deleted together.
 */
#include "OutGame/StatsCalculator.h"

#include <cmath>

#include "Engine/Preferences.h"
#include "Engine/Random.h"
#include "Framework/GameLog.h"
#include "OutGame/EventLogger.h"

constexpr std::string_view CountKey = "Count", MeanKey = "Mean", StdDevKey = "StdDev";

void StatsCalculator::SendRTT(float rtt) {
    if (Service<Random>().Range(0.0f, 1.0f) <= Table::UserConfig::Get().RTTDataSendingChance)
        EventLogger::SendRpcData(rtt);
}

int StatsCalculator::Count() { return Service<Preferences>().GetInt(CountKey); }
float StatsCalculator::Mean() { return Service<Preferences>().GetFloat(MeanKey); }
float StatsCalculator::StdDev() { return Service<Preferences>().GetFloat(StdDevKey); }

void StatsCalculator::CalculateRTT(float rtt) {  // Welford's update.
    float count = static_cast<float>(Count()), mean = Mean(), deviation = StdDev();
    float newMean = (count * mean + rtt) / (count + 1);
    // The last term rebuilds the old sum of squares from the saved deviation. After 10, a sample
    // of 20 gives mean 15 and squares 10 * 5 + 0 = 50.
    float squares = (rtt - mean) * (rtt - newMean) + deviation * deviation * (count - 1);
    auto& preferences = Service<Preferences>();
    preferences.SetInt(CountKey, Count() + 1);
    preferences.SetFloat(MeanKey, newMean);
    // The old count is the new count less one, the divisor of a sample deviation: sqrt(50 / 1) is
    // about 7.07. A first sample has no spread and would divide by zero.
    preferences.SetFloat(StdDevKey, count > 0 ? std::sqrt(squares / count) : 0);
}

void StatsCalculator::ResetRpcData() {
    for (std::string_view key : {CountKey, MeanKey, StdDevKey}) Service<Preferences>().Delete(key);
}

void StatsCalculator::PrintRTTData(bool isSend, std::string_view taskName) {
    constexpr GameLog Logger{"PrintRTTData"};
    if (Count() == 0) return Logger.Log("以前积累 RTT 没有数据");
    if (isSend) Logger.Log("rpc_stat 事件日志传输");
    if (!taskName.empty()) Logger.Log("Task Name : {}", taskName);
    Logger.Log("RTT Count : {} | RTT Mean : {} | RTT StdDev : {}", Count(), Mean(), StdDev());
}
