// The services of the studio that the client was once written against. In this edition it answers for them itself,
// always the same; what reaches a server goes through Platform.h and the game's own link. A test may change the
// answers.
#pragma once

#include <functional>
#include <set>
#include <string>
#include <vector>

#include "Engine/Action.h"
#include "Engine/MainLoop.h"
#include "Engine/Task.h"

template <class T>
Task<T> InNextFrame(T answer) {  // as from a service that is elsewhere: never within the call
    co_await NextFrame();
    co_return answer;
}

// ---- reminders while the game is closed
struct CorvaleNotificationManager {
    struct Reminder {
        std::string title, body;
        double seconds = 0;  // from now
    };
    std::vector<Reminder> scheduled;  // a desktop shows none
    bool permitted = true;            // by the device

    Task<bool> RequestPermission() const { return InNextFrame(permitted); }
    void SendNotification(Reminder reminder) { scheduled.push_back(std::move(reminder)); }
    void CancelAllScheduledNotifications() { scheduled.clear(); }
};

// ---- an app store's products; there is no store, and the shop pays through Platform::Pay
enum class CorvaleProductType { Consumable, NonConsumable, Subscription };
struct CorvaleProductDefinition {
    std::string id, ProductId;
    CorvaleProductType ProductType{};
};

// ---- accounts at the studio
struct KalduneAccount {
    Action<std::string> onNotify;  // what has changed of the player's records, as JSON; in this edition nothing does
};

// ---- words that nobody should read
class BanWordProcessor {
  public:
    using Replacer = std::function<std::string(const std::string& word)>;

    explicit BanWordProcessor(std::set<std::string> words = {"badword1", "badword2", "badword3"})
        : words(std::move(words)) {}
    bool HasBanWord(std::string_view text) const;  // as a whole word, in any case of letters
    std::string ReplaceBanWord(std::string_view text, const Replacer& replacer) const;

  private:
    std::set<std::string> words;
};
