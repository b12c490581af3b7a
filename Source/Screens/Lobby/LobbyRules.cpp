/*
 * Answers the lobby's questions from the player's record and the reset clock. Apart from the
 * stamina refill, the functions only read the record, so callers must save for themselves that an
 * offer or hero was shown.
 */
#include "Screens/Lobby/LobbyRules.h"

#include "Engine/Numbers.h"
#include "Framework/Constants.h"
#include "Protocol/GDRole.h"

constexpr int NormalGroup = static_cast<int>(EWaveGroup::Normal);
constexpr int LastNormalWave = 80;

void LobbyRules::RechargeStamina(GDRole& role) {
    if (role.items.contains(ItemType::Stamina)) role.items[ItemType::Stamina].Refill();
}

bool LobbyRules::IsRenewalDue(const GDRole& role, int productId, std::string_view lastShown) {
    if (!role.HasProduct(productId)) return false;
    DateTime now = ResetCalculator::Now();
    TimeSpan left = ResetCalculator::GetEndDate(role.GetOrNewShopProduct(productId)) - now;
    // Rounds toward zero, so with 2 days and 5 hours left this is 2, and the offer is due if
    // VipEarlyBuyDays is at least 3. Five hours after the end it is 0, and later negative.
    int64_t wholeDays = left.ticks / TimeSpan::Days(1).ticks;
    if (wholeDays + 1 > Table::ShopConfig::Get().VipEarlyBuyDays) return false;

    std::optional<int64_t> shownAt = ParseNumber<int64_t>(lastShown);
    DateTime today = now.Midnight();
    // Text that is no number counts as never shown. So does a time after today, which would
    // otherwise silence the offer until that day.
    return !shownAt || *shownAt < today.UnixSeconds() || *shownAt >= today.AddDays(1).UnixSeconds();
}

const Table::PlayerUnit* LobbyRules::NewHeroToShow(const GDRole& role) {
    if (role.GetOrNewWaveGroup(NormalGroup).bestWave < LastNormalWave) return nullptr;
    const auto& units = Table::PlayerUnit::Items();
    auto hero = std::ranges::find_if(units, &Table::PlayerUnit::IsShowHero);
    // Only the first showcase hero counts: once its key is saved, later ones are not looked at.
    return hero == units.end() || role.HasCustomData(NewHeroKey(*hero)) ? nullptr : &*hero;
}

std::string LobbyRules::NewHeroKey(const Table::PlayerUnit& unit) { return fmt::format("{}_newHero", unit.Id); }

LobbyRules::ModeSwitch LobbyRules::CheckModeSwitch(const GDRole& role) {
    bool atEnd = role.currentWaveGroup == NormalGroup && role.GetWaveGroup().bestWave == LastNormalWave;
    // Comes first, so unclaimed rewards hold back even a player who has changed the difficulty
    // before.
    if (atEnd && !role.IsWaveRoadAllRewarded(NormalGroup)) return ModeSwitch::RewardsUnclaimed;
    return atEnd || HasChangedDifficult(role) ? ModeSwitch::Open : ModeSwitch::Locked;
}

// The custom data is saved by a second request. If that failed, the player must still find the way back.
bool LobbyRules::HasChangedDifficult(const GDRole& role) {
    return role.isActiveDeror ||
           role.GetCustomData(std::string(Constants::has_changed_difficult)) == Constants::Key_true;
}
