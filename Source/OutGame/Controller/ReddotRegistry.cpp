/*
 * Keeps one context per kind of dot in a shared map and repaints the views bound to it. A kind
 * must be registered before a view can bind, and binding alone paints nothing: the view changes at
 * the next Refresh of its context, which then climbs to the parents.
 */
#include "OutGame/Controller/ReddotRegistry.h"

#include <map>

#include "Framework/Ui/ViewBase.h"
#include "OutGame/Controller/Reddot.h"

namespace Controller {

namespace {
struct Contexts {
    std::map<EReddot, ReddotContext> byKind;
};
}  // namespace

// Passing false skips this kind's views but still repaints the parents, whose own Refresh goes on
// to theirs.
void ReddotContext::Refresh(bool refreshSelf) const {
    if (refreshSelf) {
        bool on = CanShowFunc();
        for (const Ref<ViewBase>& view : ReddotViews) {
            if (view) view->Show(on);
        }
    }
    for (EReddot kind : ParentReddot) {
        const ReddotContext* parent = ReddotRegistry::GetContext(kind);
        if (!parent) return;
        parent->Refresh();
    }
}

void ReddotRegistry::MakeReddotContainer() {
    RegistReddot(EReddot::NewUnit, Reddot::CanNewUnit);
    // The "new" mark takes precedence, so this one stays off while any unit is new.
    RegistReddot(EReddot::UpgradeUnit, [] { return !Reddot::CanNewUnit() && Reddot::CanUpgardeUnit(); });
    RegistReddot(EReddot::NewRelic, Reddot::CanNewRelic);
    RegistReddot(EReddot::UpgradeRelic, [] { return !Reddot::CanNewRelic() && Reddot::CanUpgardeRelic(); });
    RegistReddot(EReddot::NewProfile, Reddot::CanNewProfile);
}

void ReddotRegistry::RegistReddot(EReddot kind, bool (*canShow)(), std::vector<EReddot> parents) {
    // Registering a kind again also drops the views bound to it, which then have to bind again.
    Service<Contexts>().byKind[kind] = {canShow, std::move(parents), {}};
}

ReddotContext* ReddotRegistry::GetContext(EReddot kind) {
    auto& contexts = Service<Contexts>().byKind;
    auto found = contexts.find(kind);
    return found == contexts.end() ? nullptr : &found->second;
}

void ReddotRegistry::BindReddot(EReddot kind, ViewBase& view) {
    ReddotContext* context = GetContext(kind);
    if (!context) return;
    // Removes empty references and an earlier binding of this view, so binding twice doesn't paint
    // it twice.
    std::erase_if(context->ReddotViews, [&](const Ref<ViewBase>& bound) { return !bound || bound == &view; });
    context->ReddotViews.emplace_back(view);
}

}  // namespace Controller
