// Red dots that are painted by kind instead of by their screen. A ReddotView whose layout names a "reddotType" binds
// itself to that kind's context. The lobby's screens paint their own dots, so the registry is empty unless
// MakeReddotContainer() is called.
#pragma once

#include <vector>

#include "Engine/Object.h"

class ViewBase;

namespace Controller {

enum class EReddot {
    NewUnit = 1000,
    UpgradeUnit = 1001,
    NewRelic = 2000,
    UpgradeRelic = 2001,
    Main = 3000,
    Shop = 4000,
    NewProfile = 5000,
};

struct ReddotContext {
    bool (*CanShowFunc)() = nullptr;
    std::vector<EReddot> ParentReddot;  // The kinds to repaint after this one. They must not form a cycle.
    std::vector<Ref<ViewBase>> ReddotViews;

    void Refresh(bool refreshSelf = true) const;  // It stops at the first parent without a context.
};

class ReddotRegistry {
  public:
    static void MakeReddotContainer();  // Registers the marks of the collection and the profile.
    static void RegistReddot(EReddot kind, bool (*canShow)(), std::vector<EReddot> parents = {});  // Replaces it.
    static ReddotContext* GetContext(EReddot kind);        // Null if the kind isn't registered.
    static void BindReddot(EReddot kind, ViewBase& view);  // Does nothing if the kind isn't registered.
};

}  // namespace Controller
