// Local replacements for the studio's services, which this edition doesn't connect to. They give fixed answers, which a
// test may change. Everything that reaches a real server goes through Platform.h or the game server connection.
#pragma once

#include <functional>
#include <optional>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

#include "Engine/MainLoop.h"
#include "Engine/OrderedMap.h"
#include "Engine/Task.h"

template <class T>
Task<T> InNextFrame(T answer) {  // Completes a frame later, as a remote service never answers within the call.
    co_await NextFrame();
    co_return answer;
}

struct NotImplemented : std::logic_error {  // Thrown by services that this edition lacks entirely.
    using logic_error::logic_error;
};

// ---- Local notifications
struct CorvaleNotificationManager {
    struct Reminder {
        std::string title, body;
        double seconds = 0;  // The delay from now.
    };
    std::vector<Reminder> scheduled;  // A desktop never shows them.
    std::string DefaultHeaderIcon, DefaultBodyIcon;
    bool permitted = true;  // Whether the device allows notifications.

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

    // Asks the store for these products. Without a store it finds none.
    Task<> Initialize(std::vector<CorvaleProductDefinition>) { co_await NextFrame(); }
};

// ---- In-game browser. This edition has none, so every call throws NotImplemented.
struct CorvaleWebView {
    virtual ~CorvaleWebView() = default;
    virtual void LoadURL(std::string address);
    virtual Task<bool> LoadUrlAsync(std::string address, int timeoutMs);
    virtual void OpenWebView();
};

// ---- Event log of the studio and of the stores. The events only go to the client's log.
struct EventLoggerManager {
    static void SendGameEvent(std::string_view eventName, const OrderedMap<std::string, std::string>& eventData);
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
