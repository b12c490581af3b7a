/*
 * Answers whether a red dot should show, by testing the player's record, the tables and the seen
 * marks afresh at each call. Broad dots are built from narrow ones: CanShop, CanQuest and
 * CanWaveRoad combine or reuse the tests of products, quests and groups, so a change to a narrow
 * rule reaches the broad dots as well. The chat keeps state of its own: the world flag lives in
 * memory, and the last message read from a partner is saved in Preferences.
 */
#include "OutGame/Controller/Reddot.h"

#include "Engine/Numbers.h"
#include "Engine/Preferences.h"
#include "Framework/DataHelper.h"
#include "Framework/Signals.h"
#include "OutGame/Controller/Unit.h"
#include "OutGame/LobbyHooks.h"
#include "OutGame/Offers.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/Seen.h"
#include "OutGame/ShareToNewPlayerManager.h"
#include "OutGame/VideoController.h"
#include "Platform/DeveloperServices.h"

using std::ranges::any_of;
using Table::ShopConfig;

namespace Controller {

static const GDRole& Role() { return OutGameClient::Role(); }
// Belongs at the front of a condition, so that the player's record isn't tested before the login.
static bool IsPlayingFreely() { return OutGameClient::IsLoggedIn() && !Service<DataHelper>().IsTutorial; }

template <class Map, class Test>
static bool AnyKey(const Map& map, Test test) {
    return any_of(map, [&](const auto& entry) { return test(entry.first); });
}

void Reddot::Refresh() { EventManager::emit(GlobalSignal::Event_Refresh_Lobby_Tab_Reddot); }

// ---- the collection -------------------------------------------------------------------------------------------------

bool Reddot::CanNewUnit(int unitId) { return IsPlayingFreely() && IsUnseen(SeenKind::Unit, unitId); }
bool Reddot::CanNewUnit() { return IsPlayingFreely() && HasUnseen(SeenKind::Unit); }
// Asks the record about one skin, while the overload below asks the seen marks about all of them.
bool Reddot::CanNewUnitSkin(int unitId) { return IsPlayingFreely() && Role().IsUnitSkinNew(unitId); }
bool Reddot::CanNewUnitSkin() { return IsPlayingFreely() && HasUnseen(SeenKind::Skin); }
bool Reddot::CanNewRelic(int relicId) { return IsUnseen(SeenKind::Relic, relicId); }
bool Reddot::CanNewRelic() { return HasUnseen(SeenKind::Relic); }
bool Reddot::CanNewProfile(int profileId) { return IsUnseen(SeenKind::Profile, profileId); }
bool Reddot::CanNewProfile() { return HasUnseen(SeenKind::Profile); }
bool Reddot::CanNewFrame(int frameId) { return IsUnseen(SeenKind::Frame, frameId); }
bool Reddot::CanNewFrame() { return HasUnseen(SeenKind::Frame); }
bool Reddot::CanUpgardeUnit() { return IsPlayingFreely() && AnyKey(Role().units, Unit::CanUpgrade); }

bool Reddot::CanUpgardeRelic() {
    return IsPlayingFreely() && AnyKey(Role().relics, [](int id) { return Role().RelicCanUpgrade(id); });
}

// ---- the shop and offers --------------------------------------------------------------------------------------------

constexpr int KeyBox = 1, VideoBox = 2;  // Positions in RelicBoxIds.

// The video box has its own test, CanRelicAdsProduct, and doesn't light this dot.
bool Reddot::CanShop() {
    return IsPlayingFreely() && (CanDailyShopFreeProduct() || CanRelicProduct() || CanFreeGoldProduct());
}

bool Reddot::CanDailyShopFreeProduct() {
    return Role().CanBuyProduct(Entry(ShopConfig::Get().DailyShopFreeProductIds, 0));
}

// Having exactly the price in keys is enough. Without a box at that position there is no dot.
bool Reddot::CanRelicProduct() {
    const auto* box = Entry(ShopConfig::RelicBoxs(), KeyBox);
    return box && Role().GetItemCount(ItemType::RelicKey) >= box->CostPrice;
}

bool Reddot::CanRelicAdsProduct() { return Role().CanBuyProduct(Entry(ShopConfig::Get().RelicBoxIds, VideoBox)); }
bool Reddot::CanFreeGoldProduct() { return Role().CanBuyProduct(ShopConfig::Get().FreeGoldProductId); }

bool Reddot::CanTriggerShop() {
    return IsPlayingFreely() && any_of(Offers::LiveTriggers(), [](const auto* one) { return !Offers::IsSeen(*one); });
}

bool Reddot::CanShowSkinOnly() { return Offers::SkinOffer(); }
// CanShowSkinOnly comes first because it rules out the null offer, which is dereferenced after it.
bool Reddot::CanNewSkinPresent() { return CanShowSkinOnly() && !Offers::IsSeen(*Offers::SkinOffer()); }

// currentIndex picks the step in the shop's product list, and a free step counts only before the
// package's end date. Without a package, step is null and the dot stays off.
bool Reddot::CanGrowingReward() {
    constexpr int GrowingShop = 1000;
    const auto* package = Find(Role().linkShop, &GDLinkShopItem::shopId, GrowingShop);
    const auto* step = package ? Entry(Table::Shop::GetProducts(GrowingShop), package->currentIndex) : nullptr;
    return step && step->PayType == EShopProductPayType::Free && ResetCalculator::Now() < package->GetEndDate();
}

// Needs at least one purchase and a reward that isn't claimed yet. A player who already owns the
// reward's unit gets no dot.
bool Reddot::CanFirstPurchaseReward() {
    int unit = ShopConfig::Get().FirstPurchaseReward.GetFixedReward().ItemId;
    return IsPlayingFreely() && !Role().isFirstPurchaseRewarded && Role().totalIAPCount > 0 &&
           !Role().IsUnitOwned(unit);
}

// At a cost of 30, 10 recruits need 300 scrolls, and exactly 300 is enough.
static bool CanPayRecruits(int count) {
    return OutGameClient::ScrollCount() >= Table::CostConfig::Get().RecruitCost * count;
}
bool Reddot::CanRecruit() { return CanPayRecruits(1); }
bool Reddot::CanRecruitMany() { return CanPayRecruits(Table::UserConfig::Get().RecruitManyCount); }

// ---- rewards to claim -----------------------------------------------------------------------------------------------

bool Reddot::CanQuest() { return CanDailyQuest() || CanAchievementQuest(); }
bool Reddot::CanDailyQuest() { return CanDailyQuestItem() || CanDailyQuestBox(); }

bool Reddot::CanDailyQuestItem() {
    const GDDailyQuest& today = Role().dailyQuest;
    return any_of(today.questList, [&](const GDDailyQuestItem& quest) { return today.CanReward(quest.id); });
}

// A box without an entry in today's record counts as unclaimed: with 40 points and a NeedPoint of
// 40, the dot shows until an entry says isRewarded.
bool Reddot::CanDailyQuestBox() {
    const GDDailyQuest& today = Role().dailyQuest;
    return any_of(Table::DailyQuestReward::Items(), [&](const Table::DailyQuestReward& row) {
        const GDDailyQuestBoxItem* box = today.GetQuestBox(row.Id);
        return today.point >= row.NeedPoint && !(box && box->isRewarded);
    });
}

bool Reddot::CanAchievementQuest() {
    return any_of(Role().achievementQuest.questList, &GDAchievementQuestItem::CanReward);
}

bool Reddot::CanWavePass() {
    return any_of(Table::WavePass::Items(),
                  [](const auto& row) { return Role().wavePass.CanRewardWavePassItem(row.Level); });
}

// With a best wave of 20, unclaimed stops at waves 10 and 20 light the dot, but one at 21 doesn't.
bool Reddot::CanWaveRoad(int waveGroup) {
    int bestWave = Role().GetOrNewWaveGroup(waveGroup).bestWave;
    return any_of(Table::WaveRoad::All(waveGroup), [=](const Table::WaveRoad* stop) {
        return bestWave >= stop->Wave && !Role().IsWaveRoadRewarded(waveGroup, stop->Id);
    });
}

bool Reddot::CanWaveRoad() { return CanWaveRoad(Role().currentWaveGroup); }

// Leaves out the current group, which the overload above covers, so the two dots point to
// different groups.
bool Reddot::CanOtherWaveRoad() {
    return any_of(Table::WaveGroup::Items(),
                  [](const auto& group) { return group.Id != Role().currentWaveGroup && CanWaveRoad(group.Id); });
}

bool Reddot::CanNewGameCircle() {
    return AnyKey(Role().socialQuest, [](int id) { return Role().SocialQuestCanReward(id); });
}

bool Reddot::HasShareToNew() { return ShareToNewPlayerManager::hasAnyReward(); }

// A row must match the mode and lie in the id range, both ends included. Without a record for the
// player it can't be claimed. With a needCount of 5, a count of 5 lights the dot until isRewarded
// is set.
static bool CanClaimLiveQuest(Table::GameliveQuestMode mode, int firstId, int lastId) {
    return any_of(Table::GameLiveQuest::Items(), [=](const Table::GameLiveQuest& row) {
        const GDLiveQuest* quest = Role().liveQuest.Get(row.id);
        return row.questMode == mode && row.id >= firstId && row.id <= lastId && quest &&
               quest->count >= row.needCount && !quest->isRewarded;
    });
}
bool Reddot::CanWeekLiveReward() { return CanClaimLiveQuest(Table::GameliveQuestMode::WeeklyLiveQuest, 0, 10); }
bool Reddot::CanLiveReward() { return CanClaimLiveQuest(Table::GameliveQuestMode::LiveQuest, 101, 199); }
bool Reddot::CanChainLiveReward() { return CanClaimLiveQuest(Table::GameliveQuestMode::ChainLiveQuest, 201, INT_MAX); }

// ---- the lobby menu -------------------------------------------------------------------------------------------------

Task<bool> Reddot::CanLobbyMenu() { co_return CanMail() || co_await CanWebNotice(); }
Task<bool> Reddot::CanWebNotice() { return InNextFrame(false); }

// Either condition is enough, so a mail that is no longer new still counts while it can be
// received.
bool Reddot::CanMail() {
    return any_of(OutGameClient::Instance().MailList,
                  [](const RMailUserMail& mail) { return mail.CanReceiveMail() || mail.IsNewMail(); });
}

bool Reddot::CanVideo() {
    return any_of(VideoController::GetRequestVideos(),
                  [](const DBRequestVideoData& video) { return !Role().config.IsSeenVideo(video.Id); });
}

// ---- the chat -------------------------------------------------------------------------------------------------------

namespace {
// Not saved, so a cancelled dot returns with the next start of the game.
struct WorldChat {
    bool isUnread = true;
};
// A separate key for each partner, so reading one conversation leaves the marks of the others
// alone.
std::string PeerKey(int64_t roleId) { return OutGameClient::AccountKey(fmt::format("peer:role:{}", roleId)); }
// The id is stored as text. A missing or malformed entry reads as 0, which makes a message with a
// positive id unread.
int64_t LastRead(int64_t roleId) {
    return ParseNumber<int64_t>(Service<Preferences>().GetText(PeerKey(roleId))).value_or(0);
}
}  // namespace

bool Reddot::ChatRoomHasMessage() { return ChatWorldHashMessage() || ChatPeerHashMessage(); }
bool Reddot::ChatWorldHashMessage() { return Service<WorldChat>().isUnread; }
void Reddot::CancelWorldMessageRedDot() { Service<WorldChat>().isUnread = false; }
bool Reddot::ChatPeerHashMessage() { return any_of(Service<LobbyHooks>().chatPartners(), ChatPeerByRoleId); }

bool Reddot::ChatPeerByRoleId(int64_t roleId) {
    int64_t last = Service<LobbyHooks>().lastPrivateMessage(roleId);
    if (Role().shieldList.contains(roleId)) return false;  // The player can't open that conversation.
    // A last id of 0 means that there is no message. With 57 as the last and 50 as read there is a
    // dot; once SetPeerChatMaxId saves 57, it goes out.
    return last != 0 && LastRead(roleId) < last;
}

// An unchanged mark isn't written again, so this can be called repeatedly without a save each
// time.
void Reddot::SetPeerChatMaxId(int64_t roleId, int64_t chatId) {
    if (chatId != LastRead(roleId)) Service<Preferences>().SetText(PeerKey(roleId), std::to_string(chatId));
}

}  // namespace Controller
