#include "OutGame/ServerNotifyCenter.h"

#include "Data/Tables/Progress.h"
#include "Data/Tables/Shops.h"
#include "Engine/Scope.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Signals.h"
#include "Framework/Ui/View.h"
#include "OutGame/Controller/Mail.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/OutGameClient.h"
#include "Protocol/Pushes.h"
#include "Rpc/Sender.h"

namespace {

constexpr int SkinShop = 400;

const Table::ShopProduct* Product(int id) { return Table::ShopProduct::Get(id); }

Task<> ShowPackage(int product) {
    EventManager::emit(GlobalSignal::Event_Refresh_Lobby);
    co_await Open(ShopNewPresentParam{product, true});
}

Task<> ShowSkin() {  // the first that can still be bought by then
    for (const GDShopTriggerItem& trigger : OutGameClient::Role().shopTriggers) {
        const Table::ShopProduct* product = Product(trigger.id);
        if (!product || product->ShopId != SkinShop || !OutGameClient::Role().CanBuyProduct(trigger.id)) continue;
        co_await Open(SkinOnlyPresentParam{trigger.id});
        EventManager::emit(GlobalSignal::Event_Refresh_Lobby);
        co_return;
    }
}

Task<> OnOffers(ShopTriggerNotify push) {
    co_await Until(OutGameClient::IsLoggedIn);  // the server may be quicker than the login
    GDRole& role = OutGameClient::Role();
    for (const GDShopTriggerItem& trigger : push.shopTriggers) {
        role.AddOrSetShopTrigger(trigger);
        if (!push.isReTrigger) role.config.isTriggered = true;
    }
    for (const GDShopProductItem& product : push.shopProductItems) role.AddOrSetShopProduct(product);
    if (push.shopProductItems.empty()) co_return;
    co_await Until([] { return Service<Table::Schedule::Storage>().state == table::State::Read; });
    if (!std::ranges::all_of(push.shopTriggers, [](const auto& trigger) { return Product(trigger.id); })) co_return;

    auto canBuy = [&](const GDShopProductItem& item) { return role.CanBuyProduct(item.configId); };
    auto isSkin = [](const GDShopProductItem& item) { return Product(item.configId) && Product(item.configId)->ShopId == SkinShop; };
    auto packages = std::ranges::stable_partition(push.shopProductItems, isSkin);  // what is no skin
    bool inLobby = GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene);
    if (std::ranges::any_of(packages, canBuy)) {
        for (const GDShopProductItem& item : packages) {
            LobbyPopupScheduler::Instance().AddQueue([id = item.configId] { return ShowPackage(id); }, PopupPriority::ShopTrigger, inLobby);
        }
    } else if (std::any_of(push.shopProductItems.begin(), packages.begin(), canBuy)) {
        LobbyPopupScheduler::Instance().AddQueue(&ShowSkin, PopupPriority::SkinTrigger, inLobby);
    }
}

}  // namespace

void ServerNotifyCenter::Initialize() {
    struct Listening { Scope scope; };
    Scope& scope = Service<Listening>().scope;
    scope.End();
    Sender& sender = Sender::Default();
    scope.Add(sender.On<CallBackSuccess>([](const CallBackSuccess& push) { Log::Info("CallBackSuccess: {}", push.configId); }));
    scope.Add(sender.On<RMail_NewMailNotify>([](const RMail_NewMailNotify&) { Controller::Mail::LoadMail().Detach(); }));
    scope.Add(sender.On<ShopTriggerNotify>([](const ShopTriggerNotify& push) { OnOffers(push).Detach(); }));
}
