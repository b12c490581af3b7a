/*
 * Keeps the device's scheduled reminders in line with the player's option and record. Switching
 * the option on asks for the device's permission, stores the outcome and then schedules; switching
 * it off, or a refusal, cancels what is scheduled. Scheduling computes each delay from the record
 * at that moment, so it needs a logged-in player and goes stale when the record changes.
 */
#include "OutGame/NotificationController.h"

#include "Data/Tables/Items.h"
#include "Data/Tables/Shops.h"
#include "Framework/LocalizationManager.h"
#include "Framework/PlayerVariable.h"
#include "OutGame/OutGameClient.h"
#include "Platform/DeveloperServices.h"

struct PushSettings {
    PlayerVariable<bool> IsPushEnable{"IsPushEnable"};
};

static void Schedule(const std::string& what, double seconds) {
    // For "full_charge_stamina" the keys are notification_full_charge_stamina_title and
    // notification_full_charge_stamina_content.
    auto text = [&](const char* part) { return LocalizationManager::GetText("notification_" + what + part); };
    Service<CorvaleNotificationManager>().SendNotification({text("_title"), text("_content"), seconds});
}

Task<> NotificationController::Initialize() {
    co_await NextFrame();
    auto& device = Service<CorvaleNotificationManager>();
    device.DefaultHeaderIcon = "small_icon";
    device.DefaultBodyIcon = "large_icon";
}

bool NotificationController::IsPushEnable() { return Service<PushSettings>().IsPushEnable.Get(); }

Task<> NotificationController::SetPushEnable(bool isEnable) {
    auto& device = Service<CorvaleNotificationManager>();
    // The && skips the permission request when switching off. A refusal is stored as off.
    Service<PushSettings>().IsPushEnable.Set(isEnable && co_await device.RequestPermission());
    if (IsPushEnable())
        RegistAllNotification();
    else
        device.CancelAllScheduledNotifications();
}

void NotificationController::RegistAllNotification() {
    constexpr float MinStaminaDelay = 6000;  // The minimum seconds until full stamina for a reminder.
    Service<CorvaleNotificationManager>().CancelAllScheduledNotifications();
    const GDRole& role = OutGameClient::Role();
    auto boxes = Table::ShopConfig::RelicBoxs();
    // The last box in the list is the free one. While it can still be claimed there is nothing to
    // wait for.
    if (!boxes.empty() && !role.CanBuyProduct(boxes.back()->Id)) {
        DateTime free = ResetCalculator::GetEndDate(role.GetOrNewShopProduct(boxes.back()->Id));
        Schedule("shop_free_relic", (free - ResetCalculator::Now()).TotalSeconds());
    }
    const Table::ChargeItem* stamina = Table::ChargeItem::Get(ItemType::Stamina);
    if (!stamina) return;
    // With a Cooltime of 600 and 15 missing, this is 9000 and is scheduled; with 10 missing it is
    // 6000 and is not.
    float full = stamina->Cooltime * static_cast<float>(stamina->MaxCount - role.GetItemCount(ItemType::Stamina));
    if (full > MinStaminaDelay) Schedule("full_charge_stamina", full);
}
