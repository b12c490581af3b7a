#include "OutGame/Controller/Shop.h"

#include "Engine/Preferences.h"
#include "Engine/Scope.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/SystemPopup.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/AdsController.h"
#include "OutGame/Controller/Requests.h"
#include "OutGame/EventLogger.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/Yuan.h"
#include "Platform/Bridge.h"
#include "Platform/DeveloperServices.h"
#include "Platform/Platform.h"
#include "Protocol/Pushes.h"

namespace Controller {

namespace {

void PresentGoods(int productId, const Shop_BuyProductR& reply) {
    const auto* product = Table::ShopProduct::Get(productId);
    if (product && !product->Rewards.empty()) Present(product->Rewards, reply.reward);
    EventManager::emit(GlobalSignal::Event_Refresh_Lobby);  // It has a button or a red dot for many offers.
}

// ---- for items, for free or for a video -----------------------------------------------------------------------------

const char* PlacementOf(const Table::ShopProduct& product) {
    constexpr int VideoBox = 2;  // Its position in RelicBoxIds.
    const auto& config = Table::ShopConfig::Get();
    if (product.IsDailyFree()) return SAdvertPlacement::FreeDiamondByDailyShop;
    if (product.Id == Entry(config.RelicBoxIds, VideoBox)) return SAdvertPlacement::FreeRelicBox;
    return product.Id == config.AdsGoldProductId ? SAdvertPlacement::FreeGold : SAdvertPlacement::None;
}

Task<bool> BuyDefault(const Table::ShopProduct& product) {
    Shop_BuyProduct purchase{product.Id};
    if (const auto* slot = OutGameClient::Role().GetDailyProduct(product.Id)) purchase.slot = *slot;
    if (product.PayType == EShopProductPayType::Ads && !co_await WatchVideo(PlacementOf(product))) co_return false;
    auto reply = co_await BlockUntilAnswered(Request(std::move(purchase)));
    if (reply) PresentGoods(product.Id, *reply);
    co_return reply.has_value();
}

// ---- for money: order, payment, the server's notice of the payment, delivery ----------------------------------------

struct ArrivedPayment {
    int productId = 0;
    bool isTaken = false;  // By a purchase that waited for it.
};

struct Deliveries {
    std::vector<GDOrderItem> untried;  // A copy of the undelivered orders, so that one that fails blocks no other.
    int running = 0;
    Event<ArrivedPayment&> paid;
};

// Holds back CompansateOrder() until the result is destroyed.
Subscription BeginDelivery() {
    ++Service<Deliveries>().running;
    return Subscription([] { --Service<Deliveries>().running; });
}

bool IsUndelivered(int productId) { return Find(OutGameClient::Role().orderList, &GDOrderItem::goodsId, productId); }

Task<std::optional<Vemmel::PayOption>> CreateOrder(int productId) {
    auto reply = co_await Request(Shop_CreateOrder{productId});
    if (!reply) co_return std::nullopt;
    const KivDocument* order = reply->orderInfo.AsDocument();
    if (order) co_return Vemmel::PayOption{order->GetString("orderId"), order->GetInt("money")};
    ShowError(LocalizationManager::GetText(reply->orderInfo.IsNull() ? "shop_order_missing" : "shop_order_invalid"));
    co_return std::nullopt;
}

// Marks a product whose latest payment has neither failed nor arrived, also after a restart.
std::string UnconfirmedKey(int productId) {
    return OutGameClient::AccountKey(fmt::format("unconfirmed:{}", productId));
}

// Returns false if the payment failed. It may still arrive.
Task<bool> Pay(int productId, Vemmel::PayOption order) {
    Log::Info("支付平台订单: {}, {}", order.orderId, order.money);
    auto& preferences = Service<Preferences>();
    const std::string unconfirmed = UnconfirmedKey(productId);
    const bool isAnotherUnconfirmed = preferences.Has(unconfirmed);
    preferences.SetBool(unconfirmed, true);
    try {
        co_await Platform::Pay(order);
        co_return true;
    } catch (const NativeError&) {  // The player cancelled, or the publisher refused.
        if (!isAnotherUnconfirmed) preferences.Delete(unconfirmed);
        ShowError(LocalizationManager::GetText("shop_payment_failed"));
    } catch (const std::exception& error) {
        Log::Warning("no answer to a payment: {}", error.what());
    }
    co_return false;
}

// Notices that the server was paid for the product, and begins the delivery, because the payment screen may still be
// open when the lobby looks for undelivered orders. The push is lost if the session ends first; the record of the next
// login then lists the order.
class PaymentArrival {
  public:
    explicit PaymentArrival(int productId) {
        waiting.Listen(Service<Deliveries>().paid, [=, this](ArrivedPayment& payment) {
            if (payment.productId == productId && !payment.isTaken) payment.isTaken = Arrive();
        });
        waiting.Add(Sender::Default().Listen(WireName<CallBackSuccess>(), [this](const ServerEvent& event) {
            const ServerMsg& push = event.msg;
            if (push.code == 0 || arrived) return;
            Log::Error("CallBackSuccess failed: code: {}, error: {}", push.code, push.error);
            refused = true;
        }));
        for (const auto& newRecord : {GlobalSignal::Event_NetReconnectOk, GlobalSignal::Event_Data_Refresh}) {
            waiting.Listen(EventManager::Of(newRecord), [=, this] {
                if (IsUndelivered(productId)) Arrive();
            });
        }
    }
    bool HasArrived() const { return arrived; }
    bool IsDecided() const { return arrived || refused; }

  private:
    bool Arrive() {
        if (IsDecided()) return false;
        delivery = BeginDelivery();
        return arrived = true;
    }

    Scope waiting;
    Subscription delivery;
    bool arrived = false, refused = false;
};

// The publisher or the server may answer late or never. After a minute this tells the player, and input is free again.
Task<> WaitForPayment(std::function<bool()> test, bool isBlocking) {
    const RealSeconds limit = Loop().RealTime() + RealSeconds(60);
    Task<> soon = Until([=] { return test() || Loop().RealTime() >= limit; });
    co_await (isBlocking ? Blocker::Block(std::move(soon), false) : std::move(soon));
    if (!test()) Toast::Show(LocalizationManager::GetText("toast_payment_unconfirmed"));
    co_await Until(test);
}

bool IsInLobby() { return GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene); }

// The player may start a battle before the goods arrive, which the blocker and the rewards must not cover.
Task<> UntilInLobby() { return Until(IsInLobby); }

// The server delivers once per paid order, however often it is asked.
Task<bool> RequestGoods(int productId) {
    Log::Info("请求服务器发货 configId:{}", productId);
    Subscription delivery = BeginDelivery();
    Service<Preferences>().Delete(UnconfirmedKey(productId));
    auto reply = co_await Send(Shop_BuyProduct{productId});
    // The lobby may have found the paid order before the notice of its payment arrived.
    const bool isDelivered = reply.code == static_cast<int>(EErrorCode::IAP_EXCEPTION_EMPTY_RECEIPT);
    if (reply.Ok())
        PresentGoods(productId, reply.data);
    else if (!isDelivered)
        Log::Error("发货 失败: code: {}, error: {}", reply.code, reply.error);
    co_return reply.Ok() || isDelivered;
}

// No screen waits for these goods, so those that still offer them must be redrawn.
Task<> DeliverLate(int productId) {
    const bool isDelivered = co_await RequestGoods(productId);
    if (isDelivered && OutGameClient::IsLoggedIn()) EventManager::emit(GlobalSignal::Event_Data_Refresh);
}

Task<> DeliverInLobby(int productId) {
    Subscription delivery = BeginDelivery();  // The lobby must not ask for the same goods when it opens.
    co_await UntilInLobby();
    co_await DeliverLate(productId);
}

Task<bool> BuyIAP(int productId) {
    if (Service<Preferences>().Has(UnconfirmedKey(productId)) &&
        !co_await SystemPopup::YesNoWait("popup_payment_unconfirmed"))
        co_return false;
    auto order = co_await Blocker::Block(CreateOrder(productId), false);
    if (!order || !IsInLobby()) co_return false;  // The player may have left it before the reply came.
    PaymentArrival arrival(productId);            // The push may come while the payment screen is still open.
    Task<bool> payment = Pay(productId, *order);
    co_await WaitForPayment([&] { return payment.Finished() || arrival.IsDecided(); }, true);
    if (!arrival.IsDecided() && !co_await payment) co_return false;
    co_await WaitForPayment([&] { return arrival.IsDecided(); }, false);
    if (!arrival.HasArrived()) co_return false;
    BusinessHelper::PaySucess(order->orderId);
    co_await UntilInLobby();
    co_return co_await Blocker::Block(RequestGoods(productId), false);
}

Task<bool> Buy(int productId) {
    try {
        const auto* product = Table::ShopProduct::Get(productId);
        if (!product) throw std::runtime_error(fmt::format("no product {}", productId));
        if (product->PayType == EShopProductPayType::IAP) co_return co_await BuyIAP(productId);
        co_return co_await BuyDefault(*product);
    } catch (const std::exception& error) {
        Log::Error("BuyProduct error: {}", error.what());
        co_return false;
    }
}

}  // namespace

Task<bool> Shop::BuyProduct(int productId) {
    // Awaiting a variable instead of a temporary keeps the purchase running if the caller is cancelled.
    Task<bool> purchase = Buy(productId);
    co_return co_await purchase;
}

Task<bool> Shop::BuyDailyReset(bool isAds) {
    if (isAds && !(co_await AdsController::LoadAndShowRewardVideo(SAdvertPlacement::DailyShopReset)).Success) {
        ShowError(EErrorCode::SHOP_FAILED_WATCHING_ADS);
        co_return false;
    }
    if (!co_await BlockUntilAnswered(Succeeds(Shop_DailyShopReset{isAds}))) co_return false;
    OutGameClient::Role().ResetDailyShop();
    co_return true;
}

void Shop::OnPaid(int productId) {
    ArrivedPayment payment{productId};
    Service<Deliveries>().paid(payment);
    if (!payment.isTaken) DeliverInLobby(productId).Detach();
}

void Shop::CompansateOrder() {
    auto& untried = Service<Deliveries>().untried;
    if (!OutGameClient::IsLoggedIn() || Service<Deliveries>().running > 0) return;
    std::erase_if(untried, [](const GDOrderItem& order) { return !IsUndelivered(order.goodsId); });
    if (untried.empty()) untried = OutGameClient::Role().orderList;
    if (untried.empty()) return;
    int productId = untried.front().goodsId;
    untried.erase(untried.begin());
    DeliverLate(productId).Detach();
}

Task<bool> Shop::PendingPurchase() { return InNextFrame(false); }

std::string Shop::GetPriceText(const Table::ShopProduct& product) { return Yuan(product.USD); }

}  // namespace Controller
