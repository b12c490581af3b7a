/*
 * Tops up refilling items for the time gone by and tells when a frame has run out.
 */
#include "Protocol/Collection.h"

#include "Data/ResetCalculator.h"
#include "Data/Tables/Items.h"
#include "Engine/Numbers.h"

void GDItem::Refill() {
    const auto* charge = Table::ChargeItem::Get(id);
    if (!charge || quantity >= charge->MaxCount) return;
    int steps = ResetCalculator::GetResetCount(ResetCalculator::LastReset(*this), charge->Cooltime);
    if (steps < 1) return;
    quantity = std::min<int64_t>(charge->MaxCount, quantity + int64_t{steps} * charge->ChargeCount);
    // Advances by whole intervals: with a Cooltime of 600 and 2 steps, by 1200, keeping the
    // remainder.
    lastResetTime += ToWhole<int64_t>(static_cast<double>(charge->Cooltime) * steps);
}

bool GDFrameItem::IsExpired() const { return expireTime > 0 && ResetCalculator::Now().UnixSeconds() >= expireTime; }
