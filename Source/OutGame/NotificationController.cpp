#include "OutGame/NotificationController.h"

#include "Data/Tables/Items.h"
#include "Data/Tables/Shops.h"
#include "Framework/LocalizationManager.h"
#include "Framework/PlayerVariable.h"
#include "OutGame/OutGameClient.h"
#include "Platform/DeveloperServices.h"

struct PushSettings { PlayerVariable<bool> IsPushEnable{"IsPushEnable"}; };

static void Plan(const std::string& what, double seconds) {
    Service<CorvaleNotificationManager>().scheduled.push_back(
        {LocalizationManager::GetText("notification_" + what + "_title"), LocalizationManager::GetText("notification_" + what + "_content"), seconds});
}

bool NotificationController::IsPushEnable() { return Service<PushSettings>().IsPushEnable.Get(); }

Task<> NotificationController::SetPushEnable(bool isEnable) {
    Service<PushSettings>().IsPushEnable.Set(isEnable && co_await CorvaleNotificationManager::RequestPermission());
    if (IsPushEnable()) RegistAllNotification();
    else Service<CorvaleNotificationManager>().scheduled.clear();
}

void NotificationController::RegistAllNotification() {
    constexpr float WorthIt = 6000;  // seconds until the stamina is full
    Service<CorvaleNotificationManager>().scheduled.clear();
    const GDRole& role = OutGameClient::Role();
    auto boxes = Table::ShopConfig::RelicBoxs();
    if (!boxes.empty() && !role.CanBuyProduct(boxes.back()->Id)) {
        DateTime free = ResetCalculator::GetEndDate(role.GetOrNewShopProduct(boxes.back()->Id));
        Plan("shop_free_relic", (free - ResetCalculator::Now()).TotalSeconds());
    }
    const Table::ChargeItem* stamina = Table::ChargeItem::Get(ItemType::Stamina);
    float full = stamina ? stamina->Cooltime * static_cast<float>(stamina->MaxCount - role.GetItemCount(ItemType::Stamina)) : 0;
    if (full > WorthIt) Plan("full_charge_stamina", full);
}
