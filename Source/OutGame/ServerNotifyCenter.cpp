/*
 * Turns server pushes into changes of the local role and into queued lobby popups. Initialize()
 * subscribes the handlers, and those that must wait run as detached coroutines, so several can be
 * in progress at once. Offers are first stored in the role, then queued once the tables are read.
 * A level-up goes through the device's preferences instead: OnLevelUp writes it, and ShowLevelUp
 * reads it back when its turn in the queue comes, then deletes it. Mail pushes only trigger a
 * reload of the mail list.
 */
#include "OutGame/ServerNotifyCenter.h"

#include "Data/RewardRoll.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Shops.h"
#include "Engine/Json.h"
#include "Engine/Preferences.h"
#include "Engine/Scope.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Signals.h"
#include "Framework/Ui/View.h"
#include "OutGame/Controller/Mail.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/OfferParams.h"
#include "OutGame/Offers.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardController.h"
#include "OutGame/RewardParams.h"
#include "Protocol/Pushes.h"
#include "Rpc/Sender.h"

namespace {

const Table::ShopProduct* Product(int id) { return Table::ShopProduct::Get(id); }
bool CanBuy(int id) { return Product(id) && OutGameClient::Role().CanBuyProduct(id); }

// While other popups were open, it may have ended, or the player may have looked at it.
Task<> ShowPackage(int product, bool wasSeen) {
    if (!Has(Offers::LiveTriggers(), Product(product))) co_return;
    // The flag dates from when the popup was queued. A package that was already seen then opens
    // again, but one first seen while it waited in the queue is skipped.
    if (!wasSeen && Offers::IsSeen(*Product(product))) co_return;
    Task<> shown = Open(ShopNewPresentParam{.TableData = Product(product), .showBg = true});
    // Emitted before the wait, so that the lobby doesn't refresh only after the popup has closed.
    EventManager::emit(GlobalSignal::Event_Refresh_Lobby);
    co_await std::move(shown);
}

Task<> ShowSkin() {
    const Table::ShopProduct* offer = Offers::SkinOffer();
    if (!offer) co_return;
    co_await Open(SkinOnlyPresentParam{.skinTable = offer, .TableData = offer->Trigger});
    EventManager::emit(GlobalSignal::Event_Refresh_Lobby);
}

void Remember(const ShopTriggerNotify& push) {
    GDRole& role = OutGameClient::Role();
    for (const GDShopTriggerItem& trigger : push.shopTriggers) {
        role.AddOrSetShopTrigger(trigger);
        Log::Info("{} : 扳机!", trigger.id);
        if (!push.isReTrigger) role.config.isTriggered = true;
    }
    for (const GDShopProductItem& product : push.shopProductItems) role.AddOrSetShopProduct(product);
}

void Offer(const ShopTriggerNotify& push) {  // Queues the packages if one can be bought, or else the skins.
    // One trigger without a product row stops all popups of this push. Remember() has stored its
    // data by then.
    if (!std::ranges::all_of(push.shopTriggers, [](const auto& trigger) { return Product(trigger.id); })) return;
    std::vector<int> packages, skins;
    for (const GDShopProductItem& item : push.shopProductItems) {
        (Offers::IsSkin(item.configId) ? skins : packages).push_back(item.configId);
    }
    auto& queue = LobbyPopupScheduler::Instance();
    bool inLobby = GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene);
    // One package that can be bought queues all packages of the push, and the skins are then left
    // out. ShowPackage tests each again when its turn comes.
    if (std::ranges::any_of(packages, CanBuy)) {
        for (int id : packages) {
            bool wasSeen = Product(id) && Offers::IsSeen(*Product(id));  // If it returns, it opens again.
            queue.AddQueue([=] { return ShowPackage(id, wasSeen); }, PopupPriority::ShopTrigger, inLobby);
        }
    } else if (std::ranges::any_of(skins, CanBuy)) {
        // Passed as a function and not as a lambda, so that repeated pushes don't queue it each
        // time. ShowSkin looks up the current offer when it runs.
        queue.AddQueue(&ShowSkin, PopupPriority::SkinTrigger, inLobby);
    }
}

template <class... Rows>
bool AreRead() {
    return ((Service<typename Rows::Storage>().state == table::State::Read) && ...);
}

// Takes the push by value, because the coroutine goes on after the handler's reference has ended.
Task<> OnOffers(ShopTriggerNotify push) {
    co_await Until(OutGameClient::IsLoggedIn);  // The push may arrive before the login completes.
    Remember(push);
    if (push.shopProductItems.empty()) co_return;
    Log::Info("触发礼包");
    // The login is tested together with the tables, since it may have been lost during the wait.
    co_await Until([] {
        return OutGameClient::IsLoggedIn() && AreRead<Table::ShopProduct, Table::ShopTrigger, Table::Schedule>();
    });
    Offer(push);
}

// Many mails may come together, as after a long absence. One reply lists them all.
Task<> OnNewMail() {
    struct NextLoad {
        bool isWaiting = false;
    };
    // The first call sets the flag and waits; calls during that wait return at once. Pushes at 0,
    // 30 and 90 ms cause one load at about 100 ms. The flag is cleared before the load, so a push
    // that arrives during it starts another.
    if (std::exchange(Service<NextLoad>().isWaiting, true)) co_return;
    co_await Delay(RealMs(100));
    Service<NextLoad>().isWaiting = false;
    if (co_await Controller::Mail::LoadMail()) EventManager::emit(GlobalSignal::Event_Refresh_Main_Reddot);
}

// A level-up is kept on this device until the player has closed its popup, because they may start another battle or
// close the game before.
std::string LevelUpSetting() { return OutGameClient::AccountKey("level_up"); }

LevelUpParam KeptLevelUp() {
    LevelUpParam kept;
    std::string text = Service<Preferences>().GetText(LevelUpSetting());
    if (!text.empty()) Log::Guard("reading the kept level-up", [&] { kept = FromJson<LevelUpParam>(text); });
    return kept;
}

Task<> ShowLevelUp() {
    LevelUpParam popup = KeptLevelUp();
    // With nothing kept, Level is 0 and counts as outdated, so a second queued call opens no
    // popup.
    bool isOutdated = popup.Level < OutGameClient::Role().lv;  // The player has gone on with another device.
    if (!isOutdated) co_await Open(popup);
    // If level 18 was on show and a push stored 19 meanwhile, the levels differ and the newer
    // entry stays.
    if (KeptLevelUp().Level == popup.Level) Service<Preferences>().Delete(LevelUpSetting());  // Or the next has come.
}

Task<> OnLevelUp(LevelUpNotify push) {
    co_await Until(OutGameClient::IsLoggedIn);
    Log::Info("接到升级通知");
    LevelUpParam popup = KeptLevelUp();
    popup.Level = push.afterLevel;
    // Rewards are added to those still kept. If level 18 was never shown and 19 arrives, one popup
    // for level 19 carries the rewards of both.
    std::ranges::copy(RewardController::Granted(push.rewards), std::back_inserter(popup.Rewards));
    popup.Rewards = Rewards::GroupBy(popup.Rewards);
    Service<Preferences>().SetText(LevelUpSetting(), ToJson(popup));
    // Outside the lobby the entry just stays stored, and QueueLevelUp() picks it up on the next
    // entry.
    if (!GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene)) co_return;
    ServerNotifyCenter::QueueLevelUp();
    LobbyPopupScheduler::Instance().RunQueue().Detach();
}

}  // namespace

void ServerNotifyCenter::Initialize() {
    struct Listening {
        Scope scope;
    };
    Scope& scope = Service<Listening>().scope;
    // Ends the earlier subscriptions first, so that a repeated call doesn't handle each push
    // twice.
    scope.End();
    Sender& sender = Sender::Default();
    scope.Add(sender.On<CallBackSuccess>([](const auto& push) {
        Log::Info("CallBackSuccess: {}", push.configId);
        Controller::Shop::OnPaid(push.configId);
    }));
    scope.Add(sender.On<RMail_NewMailNotify>([](const auto&) { OnNewMail().Detach(); }));
    scope.Listen(EventManager::Of(GlobalSignal::Event_NetReconnectOk), [] { OnNewMail().Detach(); });
    scope.Add(sender.On<LevelUpNotify>([](const auto& push) { OnLevelUp(push).Detach(); }));
    scope.Add(sender.On<ShopTriggerNotify>([](const auto& push) { OnOffers(push).Detach(); }));
}

void ServerNotifyCenter::QueueLevelUp() {
    if (!Service<Preferences>().Has(LevelUpSetting())) return;
    // A lambda is queued each time, unlike a function.
    LobbyPopupScheduler::Instance().AddQueue([] { return ShowLevelUp(); }, PopupPriority::Reward);
}
