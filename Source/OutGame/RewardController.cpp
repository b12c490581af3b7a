/*
 * Turns a list of granted rewards into a chain of awaited popups. ShowRewardSingle picks the first
 * kind present, in the order unit, skin, frame, relic; the functions for units, skins and frames
 * take their kind out of the list, reveal it and hand the remainder back through ShowRest. The
 * chain ends when nothing remains, or with the relic or result popup, which receives everything
 * still in the list. Reveal() throws Cancelled once the scene's canvas has gone, which unwinds the
 * whole chain.
 */
#include "OutGame/RewardController.h"

#include <set>

#include "Framework/Ui/View.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardParams.h"

namespace {

using List = std::vector<FixedReward>;

constexpr int RelicBoxGroup = 1000;
constexpr int RandomMythType = 600;  // An item type.

bool Holds(const List& rewards, int itemType) { return Find(rewards, &FixedReward::ItemType, itemType); }

// ShowReward uses this to choose between the one-by-one reveals and the plain result popup. Keep
// the list equal to the kinds that ShowRewardSingle tests, or a kind added only there would still
// go to the result popup.
bool HoldsReveal(const List& rewards) {
    return std::ranges::any_of(std::array{ItemType::Unit, ItemType::Skin, ItemType::Frame, ItemType::Relic},
                               [&](int itemType) { return Holds(rewards, itemType); });
}

// Removes the rewards of one item type and returns them. Both lists keep their order.
List Take(List& rewards, int itemType) {
    // The predicate is true for what stays, so the matches form the returned tail. With unit A,
    // gold and unit B, a request for units leaves the gold and returns A, then B.
    auto taken = std::ranges::stable_partition(rewards, [=](const auto& one) { return one.ItemType != itemType; });
    List result(taken.begin(), taken.end());
    rewards.erase(taken.begin(), taken.end());
    return result;
}

bool CanGive(const Reward& reward, RewardKind kind) {
    return std::ranges::any_of(reward.RewardExpresses, [=](const RewardExpress& express) {
        const RewardContext* context = GetRewardContext(express.ItemType);
        return context && context->Kind == kind;
    });
}

template <class Row>
const Row& RowOf(int id) {
    const Row* row = Row::Get(id);
    if (!row) throw std::runtime_error(fmt::format("a reward names the unknown {} {}", NameOf<Row>(), id));
    return *row;
}

// A presentation ends with its scene, so that its remaining popups don't open over the next one.
template <class Record>
Task<> Reveal(Record record) {
    // Tested again after the popup, because the scene may change while it is awaited and the
    // canvas may be gone by then.
    Ref<CanvasRoot> canvas = CanvasRoot::Instance();
    if (!OutGameClient::IsLoggedIn()) throw Cancelled();  // The reply came after the game had started again.
    if (canvas) co_await Open(std::move(record));
    if (!canvas) throw Cancelled();
}

Task<> ShowRest(List rest) {
    if (!rest.empty()) co_await RewardController::ShowRewardSingle(std::move(rest));
}

Ref<ViewBase> OpenResultPopup() {
    if (!CanvasRoot::Instance()) return {};
    ViewBase* popup = CanvasRoot::Popups().Find(*ScreenClass::Drawing(TypeOf<RewardResultParam>()).type);
    return popup && popup->IsShow() ? popup : nullptr;
}

// Waits for the player to close an open result popup, whose rewards would otherwise be replaced unseen.
Task<> ShowInTurn(RewardResultParam record) {
    // This is a loop because another waiting grant may have opened the popup again before this one
    // resumes.
    while (Ref<ViewBase> popup = OpenResultPopup()) {
        co_await Until([popup] { return !popup || !popup->IsShow(); });
        if (!popup) throw Cancelled();
    }
    co_await Reveal(std::move(record));
}

Task<> ShowItems(List items) {
    if (!OpenResultPopup()) co_return co_await Reveal(RewardResultParam{std::move(items)});
    while (Ref<ViewBase> popup = OpenResultPopup()) {  // Another grant may have opened it again during the pause.
        // Hide() is the fallback for when the operation could not be invoked.
        if (!popup->Invoke("OnClickHide")) popup->Hide();
        co_await Until([popup] { return !popup || !popup->IsShow(); });
        co_await Delay(GameMs(200));
        // The popup went away with its scene, so the items are dropped quietly here, whereas
        // ShowInTurn throws Cancelled.
        if (!popup) co_return;
    }
    Reveal(RewardResultParam{std::move(items)}).Detach();
}

}  // namespace

List RewardController::Granted(const std::vector<GDRewardData>& rewards) {
    List granted;
    for (const GDRewardData& reward : rewards) granted.push_back(reward.Fixed());
    return granted;
}

Task<> RewardController::ShowReward(std::vector<Reward> rewards, List fixedRewards, std::optional<int> boxId) {
    Subscription hold = LobbyPopupScheduler::Instance().Hold();
    // A box id given by the caller takes precedence over one found in the cells.
    if (!boxId) boxId = IsBox(rewards);
    if (boxId) {
        if (RowOf<Table::Box>(*boxId).Group != RelicBoxGroup) co_return;
        // The list is copied here because the next popup reveals the same rewards; only that last
        // use may move it.
        co_await Reveal(RelicOpenParam{fixedRewards});
        co_await Reveal(GiveRelicParam{.FixedRewards = std::move(fixedRewards), .IsPurchase = true});
    } else if (HoldsReveal(fixedRewards)) {
        co_await ShowRewardSingle(std::move(fixedRewards));
    } else if (!IsQuestPoint(rewards)) {
        // The removed entries are discarded, so the result popup doesn't list them.
        Take(fixedRewards, RandomMythType);
        co_await ShowItems(std::move(fixedRewards));
    }
}

Task<> RewardController::ShowRewardSingle(List fixedRewards, bool isFromLobby) {
    // The first three branches each remove their kind before the rest comes back here, so the
    // recursion ends. A grant of a unit, a frame and gold shows the unit, then the frame, then the
    // gold.
    if (Holds(fixedRewards, ItemType::Unit)) return ShowUnitReward(std::move(fixedRewards));
    if (Holds(fixedRewards, ItemType::Skin)) return ShowSkinReward(std::move(fixedRewards));
    if (Holds(fixedRewards, ItemType::Frame)) return ShowFrameReward(std::move(fixedRewards));
    if (Holds(fixedRewards, ItemType::Relic)) return Reveal(GiveRelicParam{std::move(fixedRewards)});
    return ShowInTurn({.FixedRewards = std::move(fixedRewards), .isLobby = isFromLobby});
}

Task<> RewardController::ShowUnitReward(List fixedRewards) {
    Subscription hold = LobbyPopupScheduler::Instance().Hold();
    List units = Take(fixedRewards, ItemType::Unit);
    size_t myths = 0;
    for (const FixedReward& unit : units) {
        const auto& row = RowOf<Table::PlayerUnit>(unit.ItemId);
        if (!row.HasMythical()) continue;
        ++myths;
        // A flag above 0 marks a new unit, which reports no exchange. With flag 0 and Count 20,
        // ExchangeCount is 20.
        co_await Reveal(GiveMythicalUnitParam{.TableData = &row, .ExchangeCount = unit.flag > 0 ? 0 : unit.Count});
    }
    // This popup lists all the units, including myths that were just revealed. A lone myth unit
    // skips it, as 1 > 1 and 1 > 1 both fail; a lone ordinary unit passes with 1 > 0, and two
    // myths pass with 2 > 1.
    if (units.size() > 1 || units.size() > myths) co_await Reveal(GiveUnitParam{std::move(units)});
    co_await ShowRest(std::move(fixedRewards));
}

Task<> RewardController::ShowSkinReward(List fixedRewards) {
    Subscription hold = LobbyPopupScheduler::Instance().Hold();
    for (const FixedReward& skin : Take(fixedRewards, ItemType::Skin))
        co_await Reveal(GiveSkinParam{.TableData = &RowOf<Table::UnitSkin>(skin.ItemId), .isNew = skin.flag > 0});
    co_await ShowRest(std::move(fixedRewards));
}

Task<> RewardController::ShowFrameReward(List fixedRewards) {
    Subscription hold = LobbyPopupScheduler::Instance().Hold();
    for (const FixedReward& frame : Take(fixedRewards, ItemType::Frame)) co_await Reveal(GiveFrameParam{frame.ItemId});
    co_await ShowRest(std::move(fixedRewards));
}

std::optional<int> RewardController::IsBox(const std::vector<Reward>& rewards) {
    // A set counts the same box in two cells once: ids 5 and 5 give 5, while 5 and 6 give no box.
    std::set<int> boxes;
    for (const Reward& reward : rewards) {
        // CanGive() found an entry, so the list isn't empty and front() is valid.
        if (CanGive(reward, RewardKind::Box)) boxes.insert(reward.RewardExpresses.front().ItemId);
    }
    return boxes.size() == 1 ? std::optional(*boxes.begin()) : std::nullopt;
}

bool RewardController::IsQuestPoint(const std::vector<Reward>& rewards) {
    return std::ranges::any_of(rewards, [](const Reward& reward) {
        return Find(reward.RewardExpresses, &RewardExpress::ItemType, int{ItemType::QuestPoint}) != nullptr;
    });
}

bool RewardController::IsRandomUnit(const std::vector<Reward>& rewards) {
    return std::ranges::any_of(rewards, [](const Reward& reward) { return CanGive(reward, RewardKind::RandomUnit); });
}
