// The base class of scene components that exist once, such as the canvases and the application root.
//     class LobbyCamera final : public SingletonScene<LobbyCamera> {...};      LobbyCamera::Instance()->Focus(...);
// The newest instance wins. With `static constexpr bool DontDestroyOnLoad = true;` the first one wins and survives
// scene changes.
#pragma once

#include "Engine/Scene/Stage.h"

template <class T, class Base = Component>
class SingletonScene : public Base {
  public:
    static Ref<T> Instance() { return Service<Current>().instance; }  // Dereferencing throws if there is none.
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

    static Task<> Settle(Ref<Node> node, bool stays) {  // Waits a frame, as the scene is still being built.
        co_await NextFrame();
        if (!node) co_return;
        if (stays)
            node->SetParent(Service<Stage>().Persistent());
        else
            node->Destroy();
    }
};
