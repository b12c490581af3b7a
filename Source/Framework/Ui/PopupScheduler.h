// Shows popups that nobody tapped for, one at a time, the most important first, and only while the screen is free:
// pushes of the server, rewards brought back from a battle, banners. Each kind of scheduler has one queue of its own:
//     class LobbyPopupScheduler final : public PopupScheduler<LobbyPopupScheduler> {};
//     LobbyPopupScheduler::Instance().AddQueue([=] { return Open(LevelUpParam{level}); }, PopupPriority::LevelUp,
//     true);
#pragma once

#include <cstring>

#include "Engine/MainLoop.h"

enum class PopupPriority {  // higher ones are shown first
    // banners of a battle
    LottoSpawn,
    OtherMissionClear,
    MissionClear,
    QuickKill,
    Clear,
    NoticePoint,
    NoticeSpecialPoint,
    // popups of the lobby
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
    // Opens a popup; done when it is closed. A function, and a method of an object, waits in the queue only once; every
    // lambda is another one.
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
        std::string identity;  // empty: like no other
    };

    void AddQueue(Request request, PopupPriority priority, bool isShowNow = false);
    void InsertQueue(Request request, PopupPriority priority, size_t index, bool isShowNow = false);
    Task<> RunQueue();  // done when all have been shown; at once while another run does that
    void Initialize() { queue.clear(); }

    bool IsShow() const { return running; }
    size_t QueueLength() const { return queue.size(); }

  private:
    struct Entry {
        Request request;
        PopupPriority priority;
    };
    bool Known(const Request& request) const;

    std::vector<Entry> queue;
    std::vector<std::string> known;  // since the queue was last empty
    bool running = false;
};

template <class T>
class PopupScheduler : public PopupQueue {
  public:
    static T& Instance() {
        auto& current = Service<Current>().instance;
        if (!current) current = Make<T>();
        return *current;
    }
    static void Release() { Service<Current>().instance.Reset(); }  // what is open stays open, the rest is forgotten

  private:
    struct Current {
        Own<T> instance;
    };
};
