// The base of scene objects of which there is one: the canvases, cameras with a task, the application's root.
//     class LobbyCamera final : public SingletonScene<LobbyCamera> {...};      LobbyCamera::Instance()->Focus(...);
// The newest one counts. With `static constexpr bool DontDestroyOnLoad = true;` the first one stays, across scenes.
#pragma once

#include "Engine/Scene/Stage.h"

template <class T, class Base = Component>
class SingletonScene : public Base {
  public:
    static Ref<T> Instance() { return Service<Current>().instance; }  // using it while there is none throws
    static bool IsValid() { return Instance() != nullptr; }

    void OnCreate() final {
        constexpr bool stays = requires { T::DontDestroyOnLoad; };
        if (stays && IsValid()) {
            this->node.SetActive(false);
            Settle(this->node, false).Detach();
            return;
        }
        Service<Current>().instance = static_cast<T*>(this);
        OnCreated();
        if (stays) Settle(this->node, true).Detach();
    }
    virtual void OnCreated() {}

  private:
    struct Current {
        Ref<T> instance;
    };

    static Task<> Settle(Ref<Node> node, bool stays) {  // not while its scene is being made
        co_await NextFrame();
        if (!node) co_return;
        if (stays)
            node->SetParent(Service<Stage>().Persistent());
        else
            node->Destroy();
    }
};
