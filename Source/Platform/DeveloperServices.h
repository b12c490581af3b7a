// Local replacements for the studio's services, which this edition doesn't connect to. They give fixed answers, which a
// test may change. Everything that reaches a real server goes through Platform.h or the game server connection.
#pragma once

#include <functional>
#include <set>
#include <string>
#include <vector>

#include "Engine/Action.h"
#include "Engine/MainLoop.h"
#include "Engine/Task.h"

template <class T>
Task<T> InNextFrame(T answer) {  // Completes a frame later, as a remote service never answers within the call.
    co_await NextFrame();
    co_return answer;
}

// ---- Local notifications
struct CorvaleNotificationManager {
    struct Reminder {
        std::string title, body;
        double seconds = 0;  // The delay from now.
    };
    std::vector<Reminder> scheduled;  // A desktop never shows them.
    bool permitted = true;            // Whether the device allows notifications.

    Task<bool> RequestPermission() const { return InNextFrame(permitted); }
    void SendNotification(Reminder reminder) { scheduled.push_back(std::move(reminder)); }
    void CancelAllScheduledNotifications() { scheduled.clear(); }
};

// ---- App store products. There is no store; the shop pays through Platform::Pay.
enum class CorvaleProductType { Consumable, NonConsumable, Subscription };
struct CorvaleProductDefinition {
    std::string id, ProductId;
    CorvaleProductType ProductType{};
};
struct CorvaleProduct {
    struct Metadata {
        double localizedPrice = 0;
        std::string isoCurrencyCode;
    };
    bool hasReceipt = false;
    std::string receipt;
    CorvaleProductDefinition definition;
    std::string transactionID;
    Metadata metadata;
};
struct CorvalePurchasing {
    std::vector<CorvaleProduct> products;  // Empty in this edition.
};

// ---- Studio accounts
struct KalduneAccount {
    Action<std::string> onNotify;  // Receives changes of the player's records as JSON. This edition never sends any.
};

// ---- Profanity filter
class BanWordProcessor {
  public:
    using Replacer = std::function<std::string(const std::string& word)>;

    explicit BanWordProcessor(std::set<std::string> words = {"badword1", "badword2", "badword3"})
        : words(std::move(words)) {}
    bool HasBanWord(std::string_view text) const;  // Matches whole words, ignoring case.
    std::string ReplaceBanWord(std::string_view text, const Replacer& replacer) const;

  private:
    std::set<std::string> words;
};
