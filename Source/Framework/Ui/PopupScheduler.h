// Queues popups that open without a tap: server pushes, battle rewards, banners. It shows them one at a time by
// priority, and only while no other popup is open. Each scheduler class has its own queue.
//     class LobbyPopupScheduler final : public PopupScheduler<LobbyPopupScheduler> {};
//     LobbyPopupScheduler::Instance().AddQueue([=] { return Open(LevelUpParam{level}); }, PopupPriority::LevelUp);
#pragma once

#include <cstring>

#include "Engine/Log.h"
#include "Engine/MainLoop.h"

enum class PopupPriority {  // Higher values are shown first.
    // Battle banners
    LottoSpawn,
    OtherMissionClear,
    MissionClear,
    QuickKill,
    Clear,
    NoticePoint,
    NoticeSpecialPoint,
    // Lobby popups
    SkinTrigger,
    VipRenewal,
    VVipRenewal,
    ShopTrigger,
    NewHero,
    LevelUp,
    Reward,
    PrivateChat,
    Tips,
    Error,
};

class PopupQueue : public Object {
  public:
    // Opens a popup and completes when it closes. The same function or bound method is queued only once; lambdas always
    // count as different.
    class Request {
      public:
        template <std::invocable F>
        Request(F show) : show(std::move(show)) {
            if constexpr (std::is_pointer_v<F>) Remember(&show, sizeof show);
        }
        template <class T, class R>
        Request(T* object, R (T::*method)()) : show([self = Ref<T>(object), method] { return (*self.*method)(); }) {
            Remember(&object, sizeof object);
            Remember(&method, sizeof method);
        }

      private:
        friend class PopupQueue;
        void Remember(const void* bytes, size_t count) { identity.append(static_cast<const char*>(bytes), count); }
        std::function<Task<>()> show;
        std::string identity;  // Empty for a lambda.
    };

    void AddQueue(Request request, PopupPriority priority, bool isShowNow = false);
    void InsertQueue(Request request, PopupPriority priority, size_t index, bool isShowNow = false);
    Task<> RunQueue();  // Completes when the queue is empty, or at once if it is already running.
    void Initialize() { queue.clear(); }
    // Holds back the queue until the result is destroyed, so that it can't cut in between the popups of a sequence.
    Subscription Hold();

    bool IsShow() const { return running; }
    size_t QueueLength() const { return queue.size(); }

  private:
    struct Entry {
        Request request;
        PopupPriority priority;
    };
    bool Known(const Request& request) const;

    std::vector<Entry> queue;
    std::vector<std::string> known;  // Identities queued since the queue was last empty.
    bool running = false;
    int holds = 0;
};

template <class T>
class PopupScheduler : public PopupQueue {
  public:
    static T& Instance() {
        auto& current = Service<Current>().instance;
        if (!current) current = Make<T>();
        return *current;
    }
    static void Release() {  // Drops the queue; an open popup stays open.
        Service<Current>().instance.Reset();
        Log::Info("PopupScheduler Release");
    }

  private:
    struct Current {
        Own<T> instance;
    };
};
