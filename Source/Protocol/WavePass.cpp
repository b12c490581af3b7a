/*
 * Tracks which wave pass levels are claimed and when a season ends, by checking the player's
 * claimed list against the level table. IsWavePassRewarded is the central rule; the scroll
 * position, early reset and per-level checks build on it.
 */
#include "Protocol/WavePass.h"

#include "Data/Tables/Progress.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"

const Table::WavePass* GDWavePassItem::TableData() const {
    const auto* row = Table::WavePass::Get(configId);
    if (!row) Log::Once(LogLevel::Error, fmt::format("Table.WavePass.Get({}) == null", configId));
    return row;
}
const Table::WavePass* GDWavePassItem::Prev() const {
    // Without the TableData test, the id just past the last level would find that level as its
    // predecessor.
    return TableData() ? Table::WavePass::Get(configId - 1) : nullptr;
}
const Table::WavePass* GDWavePassItem::Next() const {
    return TableData() ? Table::WavePass::Get(configId + 1) : nullptr;
}
bool GDWavePassItem::IsCompleted(const GDWavePass& pass) const { return pass.IsWavePassRewarded(configId); }

bool GDWavePass::IsWavePassRewarded(int level) const {
    const auto* item = GetWavePassItem(level);
    // The paid reward counts only with a paid pass. Buying the pass therefore reopens levels where
    // just the free reward was claimed.
    return item && item->isFreeRewarded && (item->isPaidRewarded || !isPaidWavePass);
}

int GDWavePass::LastWavePassForcusIndex() const {
    for (const auto& row : Table::WavePass::Items()) {
        // Takes the first level not fully claimed: level 5 gives 3, level 1 gives -1 and level 0
        // gives 0.
        if (!IsWavePassRewarded(row.Level)) return row.Level == 0 ? 0 : row.Level - 2;
    }
    return 0;
}

bool GDWavePass::CheckEarlyReset() const {
    auto isRewarded = [this](const Table::WavePass& row) { return IsWavePassRewarded(row.Level); };
    return isPaidWavePass && std::ranges::all_of(Table::WavePass::Items(), isRewarded);
}

ResetPeriod GDWavePass::Period() const {
    return ResetPeriod::Cooltime(Table::WavePassConfig::Get().WavePassResetCooltime);
}

void GDWavePass::OnReset() {
    isPaidWavePass = false;
    // A new season starts at level 1, although the field's default is 0. boostTimes is kept.
    wavePassLevel = 1;
    wavePassPoint = 0;
    wavePassRewarded.clear();
    // The sum is made in 64 bits, so at the largest int it is clamped instead of overflowing.
    resetCount = Saturate<int>(int64_t{resetCount} + 1);
}
