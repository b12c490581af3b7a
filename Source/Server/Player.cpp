/*
 * Changes the state of one player: login, mails, payments, rewards, quest counters and triggered
 * offers. Rewards pass through Give, which picks the effect by type and may lead further:
 * experience raises levels, levels grant more rewards through Give, and both move counters and can
 * trigger offers. A missing table row or balance ends the call with a refusal. The client learns
 * of changes in two ways, by notifications pushed at once and by Changes, which compares the role
 * with the copy last sent. That copy (synced) and the items pushed since then (pushed) must
 * therefore be kept in step with what was really sent.
 */
#include "Server/Player.h"

#include "Data/ResetCalculator.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Quests.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Units.h"
#include "Protocol/Pushes.h"
#include "Server/GameServer.h"

using enum EErrorCode;

static constexpr int GrowingShop = 1000;
static constexpr int AvatarReward = 3000;
static constexpr size_t MaxMails = 200;
static constexpr int WelcomeMail = 3, WelcomeNotice = 4;  // Rows of Table::MailFormat.
static constexpr int64_t MaxStreamSeconds = 86400;        // A stream whose end was never reported ends after this.

static std::string TextOr(const std::string& key, const std::string& fallback) {
    const Table::Text* text = Table::Text::Get(key);
    return text ? text->zh_cn : fallback;
}

// If the tables have no text for the key, the key itself is formatted and shown.
Refusal Refusal::WithText(EErrorCode code, const std::string& key, const std::vector<FormatValue>& values) {
    return Refusal(code, FormatText(TextOr(key, key), values));
}

// Seconds here, milliseconds in NowMs, and a role stores both: LogIn sets lastResetTime in
// milliseconds for the wave pass but in seconds for the linked shop. Check the unit of a field
// before comparing it.
int64_t Now() { return ResetCalculator::Now().UnixSeconds(); }
int64_t NowMs() { return ResetCalculator::Now().UnixMs(); }

// ---- login ----------------------------------------------------------------------------------------------------------

void Player::LogIn(const Role_Login& command) {
    // Taken before anything is changed, because the rest of the method depends on the state before
    // this login.
    bool isNew = !HasLoggedIn();
    file.lastLogin = Now();
    if (isNew) {
        role.lv = 1;
        role.currentWaveGroup = 1;
        role.wavePass.wavePassLevel = 1;
        role.wavePass.lastResetTime = NowMs();
        role.linkShop = {{.shopId = GrowingShop, .lastResetTime = Now()}};
        role.chatChannel = 1;
        role.tutorialB = server.settings.tutorialB;
        Player* host = server.Find(command.inviteUid);
        // An invitation counts only if the host is another player who has logged in before, and
        // only if this player has no host yet.
        if (host && host != this && host->HasLoggedIn() && !role.inviteRid) host->CountInvitation(*this, true);
    }
    role.loginPlatform = command.platform;
    role.statistics["is_new_role"] = isNew;
    AddDefaults();
    Renew();
    // Comes after AddDefaults so that the totals include units that were just added.
    CountLevels();
    if (isNew) {
        Send(WelcomeMail, {{ItemType::MythReset, 0, 1}, {ItemType::Diamond, 0, 50}});
        Send(WelcomeNotice, {}, NoticeCategory);
    }
    // Without a synced copy, the next call of Changes sends the whole role instead of a
    // difference.
    synced.reset();
}

// Runs on the host. Each call raises inviteTimes, but inviteCount rises only for a new guest
// without a host. Setting the guest's inviteRid keeps them from being counted twice.
void Player::CountInvitation(Player& guest, bool isNew) {
    Renew();
    ++role.inviteInfo.inviteTimes;
    if (!isNew || guest.role.inviteRid) return;
    guest.role.inviteRid = role.id;
    ++role.inviteCount;
}

// Runs at every login, so that existing players get rows that were added to the tables.
void Player::AddDefaults() {
    for (int item : {ItemType::Stamina, ItemType::Gold, ItemType::Diamond, ItemType::Scroll, ItemType::MythPoint,
                     ItemType::MythReset, ItemType::RelicKey}) {
        // Items that exist are left alone, even at zero; otherwise each login would fill up what
        // the player has spent.
        if (role.GetItem(item)) continue;
        const Table::ChargeItem* refill = Table::ChargeItem::Get(item);
        role.AddItem(item, refill ? refill->MaxCount : 0);
    }
    for (const Table::PlayerUnit* unit : Table::PlayerUnit::GetDefaultUnits()) {
        if (!role.IsUnitOwned(unit->Id)) role.AddUnit(unit->Id, 1);
    }
    constexpr int FirstMyth = 3007;  // The tutorials use this unit.
    if (Table::PlayerUnit::Has(FirstMyth) && !role.IsUnitOwned(FirstMyth)) role.AddUnit(FirstMyth, 1);
    // Adds no progress. Count and SetCount walk role.profileList, so an avatar without an entry
    // there would not advance.
    for (const Table::Profile& avatar : Table::Profile::Items()) role.AddUnlockCount(avatar.Id, 0);
    if (!role.GetProfileItem(0)) role.profileList.push_back({.id = 0, .isRewarded = true});
    if (!role.GetFrameItem(0)) role.frameList.push_back({.id = 0, .isRewarded = true});
}

// Returns what differs from the copy last sent, or the whole role if there is none, and makes the
// current role the new copy. The result has to reach the client, since a second call won't repeat
// it.
KivValue Player::Changes() {
    // Suppose the synced quantity is 50, a push said 40, and the item is back at 50. Without the
    // mark of -1 there would be no difference, and the client would stay at 40.
    for (const auto& [id, item] : pushed)  // Forces a sync: the client has applied the push, unless it was lost.
        if (synced && synced->items.contains(id)) synced->items[id].quantity = -1;
    KivValue changes = synced ? KivUtils::Difference(*synced, role) : KivUtils::O2B(role);
    if (!synced || !changes.AsDocument()->empty()) synced = role;
    pushed.clear();
    return changes;
}

// Written to both copies, so that Changes doesn't report the config as a difference.
void Player::SetConfig(const GDConfig& config) {
    role.config = config;
    if (synced) synced->config = config;
}

// Tells the client about item quantities between two calls of Changes. Without a synced copy there
// is nothing to compare with, and the next Changes sends everything anyway.
void Player::PushItemChanges() {
    if (!synced) return;
    // Entries are copied on purpose: the refill below serves the comparison and must not alter the
    // role.
    for (auto [id, item] : role.items) {
        // The quantity that the client knows is the last one pushed or, failing that, the last one
        // synced.
        GDItem known = pushed.contains(id) ? pushed[id] : Entry(synced->items, id);
        known.Refill();  // The client refills its copy in the same way.
        item.Refill();
        if (item.quantity == known.quantity) continue;
        server.Push(role.id, ItemIncrNotify{item, item.quantity > known.quantity, known.quantity});
        pushed[id] = item;
    }
}

GDSimpleRole Player::Summary() const {
    return {.roleId = role.id,
            .name = DisplayName(),
            .avatar = role.GetAvatarUrl(true),
            .profileId = role.currentProfileId,
            .frameId = role.currentFrameId,
            .lv = role.lv,
            .vIP = role.HasVIP(),
            .vVIP = role.HasVVIP()};
}

// Without a name and without a table text, role 12 is shown as "Player12".
std::string Player::DisplayName() const {
    const std::string& name = role.userInfo.name;
    return name.empty() ? TextOr("unnamed_player", "Player") + std::to_string(role.id) : name;
}

void Player::Send(int mailFormat, const Rewards::List& attached, int64_t category, int64_t createdAt) {
    const Table::MailFormat* format = Table::MailFormat::Get(mailFormat);
    // A format that the tables don't have sends nothing and reports no error.
    if (!format) return;
    // KeepTime is in seconds. It is widened before the multiplication because 30 days in
    // milliseconds, 2,592,000,000, don't fit into 32 bits.
    int64_t end = NowMs() + static_cast<int64_t>(format->KeepTime) * 1000;
    Send({.category = category,
          .title = format->Title,
          .content = format->Content,
          .createdAt = createdAt,
          .expireAt = end},
         attached);
}

// Overwrites id, owner and state, whatever the caller has set. A createdAt of 0 becomes the
// current time.
void Player::Send(RMailUserMail mail, const Rewards::List& attached) {
    mail.id = server.NextId();
    mail.roleId = role.id;
    if (!mail.createdAt) mail.createdAt = NowMs();
    mail.state = RMailState::newMail;
    mail.haveAttachments = !attached.empty();
    for (const FixedReward& one : attached) {
        mail.attachments.push_back(
            {.type = std::to_string(one.ItemType), .id = std::to_string(one.ItemId), .num = one.Count});
    }
    if (file.mail.size() >= MaxMails) {  // Mails with something to claim go last.
        auto isClaimable = [](const RMailUserMail& old) { return old.CanReceiveMail() && !old.IsExpired(); };
        // Picks the first mail that is expired or has nothing to claim. If there is none, the
        // first mail in the list goes.
        auto spare = std::ranges::find_if_not(file.mail, isClaimable);
        file.mail.erase(spare == file.mail.end() ? file.mail.begin() : spare);
    }
    file.mail.push_back(mail);
    // The push takes over the mail's contents, so the copy for the file has to be made before it.
    server.Push(role.id, RMail_NewMailNotify{std::move(mail)});
}

// ---- paying and receiving -------------------------------------------------------------------------------------------

void Player::Pay(int item, int64_t count) {
    static const std::unordered_map<int, std::pair<EErrorCode, EQuest>> known = {
        {ItemType::Stamina, {CURRENCY_NEED_STAMINA, EQuest::PayStamina}},
        {ItemType::Gold, {CURRENCY_NEED_GOLD, EQuest::PayGold}},
        {ItemType::Diamond, {CURRENCY_NEED_DIAMOND, EQuest::PayDiamond}},
        {ItemType::Scroll, {CURRENCY_NEED_SCROLL, {}}},
        {ItemType::MythPoint, {CURRENCY_NEED_MYTHICAL_POINT, {}}},
        {ItemType::MythReset, {NOT_ENOUGH_RESET_COUNT, {}}},
    };
    // A negative count would otherwise add items to the player.
    if (count <= 0) return;
    auto found = known.find(item);
    // Items outside the table above get the general refusal and move no quest counter.
    auto [refusal, quest] = found == known.end() ? std::pair(NOT_ENOUGH_ITEM_COUNT, EQuest{}) : found->second;
    // Checked before the item is taken, so a refused payment changes nothing.
    Demand(role.GetItemCount(item) >= count, refusal);
    role.AddItem(item, -count);
    if (quest != EQuest{}) Count(quest, count);
}

Rewards::List Player::Roll(const std::vector<Reward>& rewards) {
    int32_t seed = server.newSeed();
    // Keeps the seed of the first roll; later rolls don't replace it while it is set.
    if (!rollSeed) rollSeed = seed;
    return Roll(rewards, seed);
}
Rewards::List Player::Roll(const std::vector<Reward>& rewards, int32_t seed) const {
    std::vector<int> owned;
    // Give can create a unit's entry just to hold a skin, so an entry alone doesn't mean that the
    // unit is owned. The level decides.
    for (const auto& [id, unit] : role.units)
        if (unit.level > 0) owned.push_back(id);
    return Rewards::GetReward(rewards, seed, {.Level = role.lv, .Owned = std::move(owned)});
}

Player::Given Player::Grant(const Rewards::List& rewards) {
    Given given;
    for (const FixedReward& reward : rewards)
        if (reward.Count > 0) given.push_back(Give(reward));
    return given;
}

// Applies one reward and returns it for the reply, with 1.0 as the last value if the player didn't
// have it before. Where a table row is required, it is demanded before the role is touched, so a
// refused reward leaves no trace.
GDRewardData Player::Give(const FixedReward& reward) {
    bool first = false;
    switch (int id = reward.ItemId; reward.ItemType) {
        case ItemType::Exp: GainExp(reward.Count); break;
        case ItemType::PassPoint: GainPassPoints(reward.Count); break;
        case ItemType::QuestPoint: role.dailyQuest.point += reward.Count; break;
        case ItemType::Relic:
            Demand(Table::Relic::Get(id));
            first = !role.RelicIsOwned(id);
            role.AddRelic(id, reward.Count);
            Count(EQuest::TryGiveRelic, reward.Count);
            CountLevels();
            break;
        case ItemType::Unit: {
            const auto& unit = Demand(Table::PlayerUnit::Get(id));
            first = !role.IsUnitOwned(id);
            role.AddUnit(id, reward.Count);
            if (unit.IsMythical()) {
                // Mythical units keep no spare copies. With 2 spares and a MythicalExchangePoint
                // of 10, the quantity drops to 0 and 20 MythPoint are added.
                int again = std::exchange(role.units[id].quantity, 0);
                role.AddItem(ItemType::MythPoint, int64_t{again} * Table::UnitConfig::Get().MythicalExchangePoint);
                if (first) Offer(EShopTriggerType::NewMyth);
            }
            CountLevels();
            break;
        }
        case ItemType::Skin: {
            const auto& skin = Demand(Table::UnitSkin::Get(id));
            first = !role.HasUnitSkin(skin.UnitId, id);
            if (first)
                role.units.emplace(skin.UnitId, skin.UnitId).first->second.skins.push_back(id);
            else if (skin.Price > 0)  // A duplicate is refunded.
                Give({skin.CostId, 0, skin.Price});
            break;
        }
        case AvatarReward:
            first = !role.GetProfileItem(id) || !role.GetProfileItem(id)->isRewarded;
            // Sets the progress to the full requirement, as if the player had reached it.
            role.SetUnlockCount(id, Demand(Table::Profile::Get(id)).NeedCount);
            break;
        case ItemType::Frame: {
            const auto& row = Demand(Table::ProfileFrame::Get(id));
            first = !role.GetFrameItem(id);
            if (first) role.frameList.push_back({.id = id, .isRewarded = true});
            // A frame that is owned already gets a new term counted from now; what was left of the
            // old one is not added. An expireTime of 0 stands for no limit.
            Find(role.frameList, &GDFrameItem::id, id)->expireTime = row.LimitTime > 0 ? Now() + row.LimitTime : 0;
            break;
        }
        // Other types are plain items. A type without a reward context is refused instead of being
        // stored under an unknown id.
        default: Demand(GetRewardContext(reward.ItemType)); role.AddItem(reward.ItemType, reward.Count);
    }
    return {reward.ItemType, reward.ItemId, reward.Count, first ? 1.0 : 0.0};
}

void Player::GainExp(int64_t exp) {
    LevelUpNotify push{.beforeLevel = role.lv};
    std::vector<Reward> rewards;
    role.exp += exp;
    // Each round pays for one level. If level 1 needs 100, level 2 needs 150 and level 3 needs
    // 200, 300 points lead from level 1 to level 3 with 50 left. A need of 0 or less ends the
    // climb.
    for (int need; (need = Table::UserLevel::GetNeedExp(role.lv)) > 0 && role.exp >= need; ++role.lv) {
        role.exp -= need;
        // The last row applies to all higher levels.
        const auto* row = Table::UserLevel::Get(std::min(role.lv, Table::UserLevel::GetMaxLevel()));
        if (row) std::ranges::copy(row->Rewards, std::back_inserter(rewards));
    }
    if (role.lv == push.beforeLevel) return;
    // Stored before Grant, because an Exp reward would run GainExp again and raise role.lv
    // further. That inner call sends its own notification.
    push.afterLevel = role.lv;
    push.rewards = Grant(rewards);
    server.Push(role.id, push);
    SetCount(EQuest::UserLevel, role.lv);
    // The old level is excluded and the new one included: a rise from 4 to 6 fits offers for 5 and
    // 6 but not for 4, which had its turn earlier.
    Offer(EShopTriggerType::UserLevel, [&](const auto& levels) {
        return std::ranges::any_of(levels, [&](float level) {
            return level > static_cast<float>(push.beforeLevel) && level <= static_cast<float>(push.afterLevel);
        });
    });
}

void Player::GainPassPoints(int64_t points) {
    GDWavePass& pass = role.wavePass;
    pass.wavePassPoint = Saturate<int>(pass.wavePassPoint + points);
    // At the highest level the loop stops, and further points just collect in wavePassPoint.
    while (pass.wavePassLevel < Table::WavePass::GetMaxLevel()) {
        int need = Table::WavePass::GetNeedPassPoint(pass.wavePassLevel);
        if (pass.wavePassPoint < need) break;
        pass.wavePassPoint -= need;
        ++pass.wavePassLevel;
    }
}

// Marks rewards up to the reached level as taken and returns them. The caller has to grant them,
// as a second call won't return them again.
std::vector<Reward> Player::TakePassRewards(OrderedMap<int, int>& tracks) {
    constexpr int Free = 1, Paid = 2;
    GDWavePass& pass = role.wavePass;
    std::vector<Reward> rewards;
    auto take = [&](int level, int track, bool& isRewarded, const Reward& reward) {
        if (std::exchange(isRewarded, true)) return;
        rewards.push_back(reward);
        // The paid track is taken after the free one and overwrites it. If both are taken at level
        // 3, tracks[3] is 2, though the result holds both rewards.
        tracks[level] = track;
    };
    for (const Table::WavePass& row : Table::WavePass::Items()) {
        if (row.Level > pass.wavePassLevel) continue;
        GDWavePassItem& item = FindOrAdd(pass.wavePassRewarded, row.Level, &GDWavePassItem::configId);
        take(row.Level, Free, item.isFreeRewarded, row.FreeReward);
        if (pass.isPaidWavePass) take(row.Level, Paid, item.isPaidRewarded, row.PaidReward);
    }
    return rewards;
}

// ---- quest counters -------------------------------------------------------------------------------------------------

void Player::Count(EQuest what, int64_t count) {
    // Negative counts become 0, and one call adds at most a billion.
    int by = Saturate<int>(std::clamp<int64_t>(count, 0, 1'000'000'000));
    role.AddQuestCount(what, by);
    for (const GDProfileItem& avatar : role.profileList) {
        // Only avatars with an achieveValue of 0 add up counts. Those with a value depend on a
        // level reached, which SetCount handles.
        if (avatar.achieveType == what && avatar.achieveValue == 0) role.AddUnlockCount(avatar.id, by);
    }
    PushAchievements(what);
}

void Player::SetCount(EQuest what, int value) {
    role.SetQuestCount(what, value);
    for (const GDProfileItem& avatar : role.profileList) {
        // With an achieveValue the result is 1 or 0: for 10, a value of 12 gives 1 and a value of
        // 7 gives 0. Without one, the value itself is the progress.
        int reached = avatar.achieveValue > 0 ? value >= avatar.achieveValue : value;
        if (avatar.achieveType == what) role.SetUnlockCount(avatar.id, reached);
    }
    PushAchievements(what);
}

void Player::PushAchievements(EQuest what) {
    const Table::AchievementQuest* row = Table::AchievementQuest::Get(what);
    GDAchievementQuestItem* quest = Find(role.achievementQuest.questList, &GDAchievementQuestItem::id, what);
    if (!row || !quest) return;
    // A reference, so that the role remembers which step to announce next and none is announced
    // twice. If steps 1 to 3 need 5, 10 and 20, a count of 12 announces steps 1 and 2 and leaves 3
    // here.
    int& step = quest->notifiedStep;
    for (; step <= row->GetMaxStep() && quest->count >= row->GetNeedCount(step); ++step) {
        server.Push(role.id, AchievementNotify{.configId = static_cast<int>(what), .step = step});
    }
}

void Player::CountAd() {
    ++role.totalAdCount;
    Count(EQuest::TryAds);
}

// Computes the totals anew from the role instead of adding to them, so extra calls do no harm.
// Call it after a change to units or relics.
void Player::CountLevels() {
    SetCount(EQuest::TotalUnitLevel, role.GetTotalUnitLevel());
    SetCount(EQuest::TotalRelicLevel, role.GetTotalRelicLevel());
    auto myths = Table::PlayerUnit::GetOwnable(EUnitGradeType::Mythical);
    auto owned = std::ranges::count_if(myths, [&](const auto* unit) { return role.IsUnitOwned(unit->Id); });
    SetCount(EQuest::TryMythical, static_cast<int>(owned));
}

void Player::CountLive(const Table::GameLiveQuest& row, int64_t count) {
    GDLiveQuest& quest = role.liveQuest.emplace(row.id, row.id).first->second;
    // The period of a quest starts with its first progress.
    if (quest.count == 0) quest.lastResetTime = Now();
    // Stops at the required count: 8 plus 5 with a needCount of 10 gives 10.
    quest.count = Saturate<int>(std::min<int64_t>(quest.count + count, row.needCount));
}

bool Player::IsStreaming() const { return file.liveSince != 0 && Now() - file.liveSince < MaxStreamSeconds; }

void Player::CountLive(Table::QuestType type, int64_t count, int reached) {
    for (const Table::GameLiveQuest& row : Table::GameLiveQuest::Items()) {
        // A row counts if its condition is met: with reached at 30, rows with a condCount of 10
        // and 30 advance, but one with 50 doesn't.
        if (row.type == type && row.condCount <= reached && count > 0) CountLive(row, count);
    }
}

// ---- triggered offers -----------------------------------------------------------------------------------------------

void Player::Offer(EShopTriggerType why, const Fits& fits) {
    for (const Table::ShopTrigger* trigger : Table::ShopTrigger::GetShopTriggers(why)) {
        if (fits(trigger->GetTriggerParams(why))) Offer(*trigger);
    }
}

void Player::Offer(const Table::ShopTrigger& trigger) {
    const GDShopTriggerItem* before = role.GetShopTriggerItem(trigger.Id);
    const Table::Schedule* schedule = Table::Schedule::Get(trigger.ScheduleId);
    // Creates the entry with 0 if the offer is new. It is a reference, so the increment below is
    // kept in the player's file.
    int& shown = file.offers[trigger.Id];
    // A trigger without a schedule has no end date.
    if (schedule && schedule->EndDate <= ResetCalculator::Now()) return;
    if (trigger.MaxShowCount > 0 && shown >= trigger.MaxShowCount) return;
    if (before && !before->CanRetrigger()) return;
    if (role.HasProduct(trigger.Id) && !trigger.IsRepeatBuy) return;
    if (!trigger.IsExpendBuyLimit && !role.CanBuyProduct(trigger.Id)) return;
    // Counted only once all conditions are met, so a suppressed offer doesn't use up MaxShowCount.
    ++shown;
    GDShopTriggerItem offer{.id = trigger.Id, .buyLimit = before ? before->buyLimit : 0, .lastTriggeredTime = Now()};
    // Reached with an exhausted limit only if IsExpendBuyLimit is set. One more purchase is then
    // allowed, since the player couldn't accept the offer otherwise.
    if (!role.CanBuyProduct(trigger.Id)) ++offer.buyLimit;
    GDShopProductItem product = role.GetOrNewShopProduct(trigger.Id);
    role.AddOrSetShopProduct(product);  // The client adds it, too.
    server.Push(role.id, ShopTriggerNotify{{offer}, {product}, before != nullptr});
    // Stored last, because before points to the role's earlier entry and the lines above still
    // need to know whether there was one.
    role.AddOrSetShopTrigger(offer);
}
