#include "Protocol/GDRole.h"

#include "Data/ResetCalculator.h"

// ---- counters ----------------------------------------------------------------------------------------------------------

static int64_t CountSince(const GDRole& role, const std::string& key, ResetPeriod period) {
    const int64_t* stamp = role.statisticsTime.Get(key);
    return stamp && period.IsOver(DateTime::FromUnixSeconds(*stamp).ToLocal()) ? 0 : role.GetStatistics(key);
}

static void CountNow(GDRole& role, const std::string& key, int64_t value) {
    role.statistics[key] = value;
    role.statisticsTime[key] = ResetCalculator::Now().UnixSeconds();
}

int64_t GDRole::GetStatistics(const std::string& key) const {
    const int64_t* value = statistics.Get(key);
    return value ? *value : 0;
}
int64_t GDRole::GetStatisticsByToday(const std::string& key) const { return CountSince(*this, key, ResetPeriod::Daily()); }
int64_t GDRole::GetStatisticsByWeek(const std::string& key) const { return CountSince(*this, key, ResetPeriod::Weekly(1)); }

void GDRole::IncStatistics(const std::string& key, int64_t by) { statistics[key] += by; }
void GDRole::IncStatisticsToday(const std::string& key, int64_t by) { CountNow(*this, key, GetStatisticsByToday(key) + by); }
void GDRole::IncStatisticsWeek(const std::string& key, int64_t by) { CountNow(*this, key, GetStatisticsByWeek(key) + by); }
