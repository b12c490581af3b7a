/*
 * Describes each currency and keeps its counters up to date. The Looks table fixes a currency's
 * notation, flight target and number of icons, and GoodsParam combines it with the item tables and
 * the player's role. Screens register their icons and refresh actions in a shared Registry, where
 * GoodsParam finds them by item id. GoodsController::Initialize() connects gains to the schedule
 * of CurrencyEffect, whose entries report the change once they are played; Release() undoes both.
 */
#include "Screens/Common/Goods.h"

#include "Data/ShortTexts.h"
#include "Data/Tables/Items.h"
#include "Framework/TimeHelper.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/OutGameNotiHandler.h"
#include "Screens/Common/CurrencyEffect.h"

REGISTER_SCREEN(GoodsView);
REGISTER_SCREEN(TopGoodsView);

namespace {

enum class Notation { Plain, OverMaximum, Short };  // "12345", "12/30", "12.3K"
// Where flights end: at the lobby bar's icon, or at the node given to SetTarget(), which for
// RegisteredWhileVisible must also be visible. None has no target, so its icons fade where they
// are.
enum class Target { LobbyBar, Registered, RegisteredWhileVisible, None };

// A gain below `threshold` shows `few` particles; a larger one shows one per `divisor`, up to `most`.
struct ParticleRule {
    int threshold = 0, few = 0, divisor = 1, most = 0;

    // A gain below the largest int takes the `few` branch, and the largest int itself is cut to
    // `most`, which is the same count.
    static constexpr ParticleRule Always(int count) { return {std::numeric_limits<int>::max(), count, 1, count}; }
    // For gold, {3000, 3, 1000, 10}: a gain of 2999 shows 3, 5500 shows 5 and 20000 shows 10.
    int Count(int gain) const { return gain < threshold ? few : std::min(gain / divisor, most); }
};

struct Look {
    int id = 0;
    Notation notation = Notation::Short;
    Target target = Target::None;
    ParticleRule particles = ParticleRule::Always(3);
};

// A currency that isn't listed has the defaults.
constexpr Look Looks[] = {
    {ItemType::Stamina, Notation::OverMaximum, Target::LobbyBar, {6, 3, 2, 30}},
    {ItemType::Exp, Notation::Short, Target::Registered, {30, 3, 10, 10}},
    {ItemType::PassPoint, Notation::Short, Target::RegisteredWhileVisible, {300, 3, 100, 10}},
    {ItemType::QuestPoint, Notation::Short, Target::Registered, {30, 3, 10, 10}},
    {ItemType::Gold, Notation::Plain, Target::LobbyBar, {3000, 3, 1000, 10}},
    {ItemType::Diamond, Notation::Plain, Target::LobbyBar, {30, 3, 10, 10}},
    {ItemType::Scroll, Notation::Short, Target::Registered, {10, 1, 10, 10}},
    {ItemType::MythPoint, Notation::Short, Target::Registered, {1, 1, 1, 10}},
    {ItemType::MythReset, Notation::Short, Target::None, ParticleRule::Always(1)},
    {ItemType::RelicKey, Notation::Short, Target::Registered, ParticleRule::Always(3)},
};

Look LookOf(int itemId) {
    // A linear search, as the table is short. An unlisted id gets short numbers, no target and 3
    // particles.
    const auto* found = std::ranges::find(Looks, itemId, &Look::id);
    return found != std::end(Looks) ? *found : Look{};
}

struct Registry {
    struct Entry {
        Ref<Node> iconRoot;
        Action<> onClick, onRefresh;
    };
    // Keyed by item id. A currency has one entry, so a later registration replaces the earlier
    // one.
    std::map<int, Entry> entries;
    Ref<TopGoodsView> lobbyBar;
};

// Creates an empty entry for an unknown id. References into a std::map stay valid while others are
// added, so callers may hold one until Release() clears the registry.
Registry::Entry& EntryOf(int itemId) { return Service<Registry>().entries[itemId]; }

bool IsVisible(const Node& node) {
    // A hidden group anywhere above makes the node invisible although the node itself may still be
    // active, so the parents are checked too.
    for (const Node* above = &node; above; above = above->Parent()) {
        if (const auto* group = above->Get<TransparencyGroup>(); group && group->hidden) return false;
    }
    return node.Active();
}

}  // namespace

// ---- a currency -----------------------------------------------------------------------------------------------------

std::optional<GoodsParam> GoodsParam::MakeGoodsParam(int itemId) {
    return IsCurrency(itemId) ? std::optional(GoodsParam{itemId}) : std::nullopt;
}

std::string GoodsParam::IconPath() const {
    const auto* row = Table::Item::Get(ItemId);
    return row ? row->IconResourcePath() : "";
}

std::string GoodsParam::Text() const {
    // The result is a format for the counter's label. Short notation returns finished text such as
    // "12.3K", which must be built anew for each count. The others keep the placeholder {0}: a
    // maximum of 30 gives "{0}/30", which the label turns into "12/30".
    Notation notation = LookOf(ItemId).notation;
    if (notation == Notation::Short) return ToShortString(Count());
    const auto* charge = Table::ChargeItem::Get(ItemId);
    return notation == Notation::OverMaximum && charge ? fmt::format("{{0}}/{}", charge->MaxCount) : "{0}";
}

int GoodsParam::Count() const {
    const GDRole& role = OutGameClient::Role();
    // Experience is a field of the role rather than an item, and is limited to the range of int.
    return ItemId == ItemType::Exp ? Saturate<int>(role.exp) : role.GetItemCount(ItemId);
}

bool GoodsParam::CanCharge() const {
    const auto* charge = Table::ChargeItem::Get(ItemId);
    // False for a currency that has no recharge row, and once the maximum is reached.
    return charge && Count() < charge->MaxCount;
}

DateTime GoodsParam::NextResetTime() const {
    const GDItem* item = OutGameClient::Role().GetItem(ItemId);
    // The time of the last recharge plus the cooldown in seconds: 1000 and 600 give 1600. If the
    // role doesn't have the item yet, the cooldown counts from now. The currency must have a
    // ChargeItem row, which CanCharge() confirms.
    int64_t since = item ? item->lastResetTime : TimeHelper::CurrentTime().UnixSeconds();
    return TimeHelper::ConvertLongToDateTime(since + ToWhole<int64_t>(Table::ChargeItem::Get(ItemId)->Cooltime));
}

int GoodsParam::ParticleCount(int gain) const { return LookOf(ItemId).particles.Count(gain); }

Node* GoodsParam::IconRoot() const {
    // Null if the currency has no target, nothing is registered or there is no lobby bar; the
    // icons then fade in place.
    Target target = LookOf(ItemId).target;
    if (target == Target::None) return nullptr;
    if (target != Target::LobbyBar) return EntryOf(ItemId).iconRoot.Get();
    TopGoodsView* bar = GoodsController::LobbyBar();
    return bar ? &bar->GetGoodsTransform(ItemId) : nullptr;
}

bool GoodsParam::IsActiveRoot() const {
    const Node* root = IconRoot();
    // A registered icon may sit on a page that is currently hidden, and nothing should fly to it.
    return root && (LookOf(ItemId).target != Target::RegisteredWhileVisible || IsVisible(*root));
}

void GoodsParam::OnRefresh() const { EntryOf(ItemId).onRefresh(); }
// Returns the stored action itself, so that the caller can assign it as well as call it.
Action<>& GoodsParam::OnClick(int itemId) { return EntryOf(itemId).onClick; }

// ---- the registry ---------------------------------------------------------------------------------------------------

void GoodsController::Initialize() {
    // A gain is only queued here. Its counter changes when the schedule reaches the entry, which
    // then calls Changed().
    Service<GoodsFlight>().play = [](int itemId, int64_t count) {
        CurrencyEffect::AddCurrenySchedule(itemId, Saturate<int>(count), [itemId] { Changed(itemId); });
    };
}

void GoodsController::Release() {
    // Gains must stop being queued before the registry is emptied, so the hook goes first.
    Service<GoodsFlight>().play = nullptr;
    Service<Registry>() = {};
}

void GoodsController::SetLobbyBar(TopGoodsView& bar) { Service<Registry>().lobbyBar = bar; }
TopGoodsView* GoodsController::LobbyBar() { return Service<Registry>().lobbyBar.Get(); }

void GoodsController::SetTarget(int itemId, Node& iconRoot, Action<> onRefresh) {
    EntryOf(itemId).iconRoot = iconRoot;
    // Without a new action the one registered before stays in place.
    if (onRefresh) SetRefresh(itemId, std::move(onRefresh));
}

void GoodsController::SetRefresh(int itemId, Action<> onRefresh) { EntryOf(itemId).onRefresh = std::move(onRefresh); }

// ---- a counter ------------------------------------------------------------------------------------------------------

void GoodsView::OnRefresh(const Param& param) {
    iconImage.Load(param.IconPath());
    // The format is set before the number, so that the number is written in this currency's
    // notation.
    valueText.format = param.Text();
    valueText.Set(param.Count());
    ShowRecharge();
}

void GoodsView::OnChanged(int itemId) {
    // A change is reported with its currency's id, and each counter reacts only to its own.
    if (itemId != Data.ItemId) return;
    // In short notation the format contains the amount itself, so it is rebuilt even though the
    // currency is the same.
    valueText.format = Data.Text();
    valueText.SetValueEffect(Data.Count());
    ShowRecharge();
}

void GoodsView::ShowRecharge() {
    // NextResetTime() needs the recharge row, so it is called only if this is true. At the maximum
    // the countdown is hidden and stopped.
    bool recharges = Data.CanCharge();
    remainingTimeText.Show(recharges);
    if (recharges)
        remainingTimeText.Start(Data.NextResetTime(), {this, &GoodsView::OnRecharged});
    else
        remainingTimeText.Stop();
}

void GoodsView::OnRecharged() {
    EventManager::emit(GlobalSignal::Event_Recover_Stamina);
    // Drawing again also calls ShowRecharge(), which starts the next countdown if the currency is
    // still below its maximum.
    Redraw();
}

Node& TopGoodsView::GetGoodsTransform(int itemId) const {
    for (GoodsView& view : goodsViews) {
        // A hidden counter may still hold the data of an earlier currency, so only shown ones
        // count. If none matches, `emptyDiamond` is the target, so the result is always a valid
        // node.
        if (view.IsShow() && view.Data.ItemId == itemId) return view.iconImage.node;
    }
    return emptyDiamond;
}
