// Collection commands: units, relics, skins and recruiting.
#include <ranges>

#include "Data/RecruitRoll.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Units.h"
#include "Server/GameServer.h"
#include "Server/Modules.h"

using enum EErrorCode;

namespace {

// An entry at level 0 does not count as owned, so finding it in the map is not enough.
GDUnit& OwnedUnit(Player& player, int id) {
    GDUnit* unit = player.role.units.Get(id);
    Demand(unit && unit->level > 0, UNIT_NOT_FOUND);
    return *unit;
}

void UpgradeUnit(Player& player, const Unit_Upgrade& command) {
    GDUnit& unit = OwnedUnit(player, command.configId);
    EUnitGradeType grade = Demand(Table::PlayerUnit::Get(unit.id)).Grade;
    Demand(unit.level < Table::UnitConfig::GetMaxLevel(grade), UNIT_MAXLEVEL);
    // Both prices belong to the level the unit leaves: going from 3 to 4 costs the values for 3.
    // ResetMyth counts on this.
    int cards = Table::UnitConfig::GetNeedCount(grade, unit.level),
        gold = Table::UnitConfig::GetNeedGoldCost(grade, unit.level);
    if (grade == EUnitGradeType::Mythical) {
        player.Pay(ItemType::MythPoint, cards);
    } else {
        Demand(unit.quantity >= cards, UNIT_NOT_ENOUGH_UPGRADE_COUNT);
        unit.quantity -= cards;
    }
    player.Pay(ItemType::Gold, gold);
    ++unit.level;
    player.Count(EQuest::UpgradeUnit);
    player.CountLevels();
    if (grade == EUnitGradeType::Mythical) {
        // The offer depends on whether the list contains the level just reached, so this has to
        // follow the increase.
        auto level = static_cast<float>(unit.level);
        player.Offer(EShopTriggerType::MythUpgrade, [=](const auto& levels) { return Has(levels, level); });
    }
}

void UpgradeRelic(Player& player, const Relic_Upgrade& command) {
    GDRelic* relic = player.role.relics.Get(command.configId);
    Demand(relic && relic->level > 0, RELIC_NOT_FOUND);
    Demand(relic->level < Table::RelicConfig::GetMaxLevel(), RELIC_MAXLEVEL);
    int copies = Table::RelicConfig::GetNeedCount(relic->level);
    Demand(relic->quantity >= copies, RELIC_NOT_ENOUGH_UPGRADE_COUNT);
    relic->quantity -= copies;
    // The gold price also reads the current level, so the increase has to come after this line.
    player.Pay(ItemType::Gold, Table::RelicConfig::GetNeedGoldCost(relic->level));
    ++relic->level;
    player.Count(EQuest::UpgradeRelic);
    player.CountLevels();
}

void BuyMyth(Player& player, const Unit_Buy& command) {
    const auto& unit = Demand(Table::PlayerUnit::Get(command.configId), UNIT_NOT_FOUND);
    // This also makes sure that Mythical is set before its Price is read below.
    Demand(unit.Mythical && unit.IsOwnable, UNIT_NOT_MYTHICAL);
    Demand(!player.role.IsUnitOwned(unit.Id), UNIT_OWNED_MYTHICAL);
    Demand(player.role.IsUnitUnlocked(unit.Id), UNIT_NOT_FOUND);
    player.Pay(ItemType::Diamond, unit.Mythical->Price);
    player.Give({.ItemType = ItemType::Unit, .ItemId = unit.Id, .Count = 1});
}

// Resets a myth unit to level 1 and refunds its upgrades.
void ResetMyth(Player& player, const Unit_ResetMyth& command) {
    GDUnit& unit = OwnedUnit(player, command.configId);
    EUnitGradeType grade = Demand(Table::PlayerUnit::Get(unit.id)).Grade;
    Demand(grade == EUnitGradeType::Mythical, UNIT_RESET_ONLY_MYTH);
    Demand(unit.level > 1, UNIT_NON_RESET_LEVEL);
    player.Pay(ItemType::MythReset, 1);
    // Lowering the level first makes each step refund the price of that same upgrade: from level 4
    // it gives back the prices for 3, 2 and 1, then stops at level 1. The amounts come from the
    // present tables, not from a record of what was paid.
    while (unit.level > 1) {
        --unit.level;
        player.role.AddItem(ItemType::MythPoint, Table::UnitConfig::GetNeedCount(grade, unit.level));
        player.role.AddItem(ItemType::Gold, Table::UnitConfig::GetNeedGoldCost(grade, unit.level));
    }
    player.CountLevels();
}

void ToggleFavorite(Player& player, const Unit_SetFavorite& command) {
    // Called for its check alone, which refuses a unit the player does not own.
    OwnedUnit(player, command.configId);
    Demand(player.role.ToggleFavoriteUnit(command.configId), UNIT_MAX_FAVORITE_COUNT);
}

void BuySkin(Player& player, const Unit_BuySkin& command) {
    const auto& skin = Demand(Table::UnitSkin::Get(command.skinId));
    Demand(skin.PayType == ESkinPayType::DIAMOND || skin.PayType == ESkinPayType::FREE, SHOP_NOT_EXISTS_DBDATA);
    // OwnedUnit refuses a skin whose unit the player lacks, and the count refuses one already
    // held. Both run before the payment, and for free skins too.
    Demand(std::ranges::count(OwnedUnit(player, skin.UnitId).skins, skin.Id) == 0, SHOP_BUY_LIMIT);
    if (skin.PayType == ESkinPayType::DIAMOND) player.Pay(skin.CostId, skin.Price);
    player.Give({.ItemType = ItemType::Skin, .ItemId = skin.Id, .Count = 1});
}

void WearSkin(Player& player, const Unit_SetSkin& command) {
    GDUnit& unit = OwnedUnit(player, command.configId);
    // For unit 101, a request for skin 101 is stored as 0, which needs no owned skin.
    int skin = command.skinId == unit.id ? 0 : command.skinId;  // The unit's own id means its base look.
    Demand(skin == 0 || std::ranges::count(unit.skins, skin), UNIT_NOT_FOUND);
    unit.curSkin = skin;
}

void PayForRecruits(Player& player, int count) {
    // Checking the range first keeps a zero or negative count from turning into a payment of
    // nothing or less.
    Demand(count >= 1 && count <= 100, UNKOWN_ERROR);
    // The cost is widened before the multiplication, so the product cannot overflow an int.
    player.Pay(ItemType::Scroll, int64_t{Table::CostConfig::Get().RecruitCost} * count);
    player.Count(EQuest::TryRecruit, count);
}

// Grants the runners that arrive.
RecruitDays RunRecruit(Player& player, int32_t seed, int count) {
    PayForRecruits(player, count);
    RecruitDays days = RollRecruit(seed, count);
    bool missedMyth = false;
    for (const RecruitReward& runner : days | std::views::join) {
        // A fake runner grants nothing. It sets the flag if it is a mythical unit the player
        // lacks, and the offer after the loop is made once, however many were missed.
        if (runner.IsFake)
            missedMyth |= runner.ItemType == ItemType::Unit && Table::MythicalUnit::Has(runner.ItemId) &&
                          !player.role.IsUnitOwned(runner.ItemId);
        else
            player.Give(runner.Fixed());
    }
    if (missedMyth) player.Offer(EShopTriggerType::MythSeenInRecruit);
    return days;
}

Unit_RecruitR Recruit(Player& player, const Unit_Recruit& command) {
    Unit_RecruitR reply;
    for (const auto& runners : RunRecruit(player, player.server.newSeed(), command.count)) {
        // Added even for a day without runners, so the days keep their positions in the reply.
        auto& day = reply.reward.emplace_back();
        for (const RecruitReward& runner : runners)
            day.push_back({runner.ItemType, runner.ItemId, runner.Count, runner.IsFake ? 1.0 : 0.0});
    }
    return reply;
}

Unit_BuyRecruitNewR RecruitBySeed(Player& player, const Unit_BuyRecruitNew& command) {
    // Kept in a variable because the roll and the reply must carry the same seed: the reply gives
    // the number of days but not the runners.
    int32_t seed = player.server.newSeed();
    return {.days = static_cast<int>(RunRecruit(player, seed, command.count).size()), .seed = seed};
}

// Opens one box per recruit. The client repeats the roll from the seed for its animation.
Unit_BuyRecruitR RecruitBox(Player& player, const Unit_BuyRecruit& command) {
    // Looked up before the payment, so a missing box costs nothing.
    const auto& box = Demand(Table::Box::GetBox(Table::ShopConfig::Get().RecruitBoxId, player.role.lv));
    PayForRecruits(player, command.count);
    int32_t seed = player.server.newSeed();
    Rewards::List goods = player.Roll(box.Rewards, seed);
    // The box is rolled once and its counts are multiplied: a reward of 3 at a count of 10 becomes
    // 30. This has to happen after the roll and before Grant.
    for (FixedReward& one : goods) one.Count *= command.count;
    player.Grant(goods);
    return {.boxId = box.Id, .seed = seed};
}

}  // namespace

// The handlers are plain functions that keep nothing between calls, so unlike the chat commands
// they need no shared state here.
void AddCollectionCommands(GameServer& server) {
    server.On<Unit_Upgrade>(UpgradeUnit);
    server.On<Unit_Buy>(BuyMyth);
    server.On<Unit_ResetMyth>(ResetMyth);
    server.On<Unit_SetFavorite>(ToggleFavorite);
    server.On<Unit_BuySkin>(BuySkin);
    server.On<Unit_SetSkin>(WearSkin);
    server.On<Unit_Recruit>(Recruit);
    server.On<Unit_BuyRecruit>(RecruitBox);
    server.On<Unit_BuyRecruitNew>(RecruitBySeed);
    server.On<Relic_Upgrade>(UpgradeRelic);
}
