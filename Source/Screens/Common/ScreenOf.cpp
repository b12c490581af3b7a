/*
 * Finds a screen through its class entry on the chosen canvas, afresh on each call, so a handle
 * keeps no pointer to a view.
 */
#include "Screens/Common/ScreenOf.h"

ViewCanvas* ScreenHandle::Host() const {
    if (canvas == OnCanvas::Persistent) return PersistantCanvas::Instance().Get();
    return CanvasRoot::Instance().Get();
}

// Without a canvas this is null too; IsShow() is then false, and Hide() and Redraw() do nothing.
ViewBase* ScreenHandle::Find() const { return Host() ? Host()->FactoryOf(screen.kind).Find(*screen.type) : nullptr; }

Task<> ScreenHandle::ShowAndWait() const { co_await Ref(Host())->Get(screen).ShowUntilHidden(); }

bool ScreenHandle::IsShow() const {
    ViewBase* view = Find();
    return view && view->IsShow();
}

void ScreenHandle::Hide() const {
    if (ViewBase* view = Find()) view->Hide();
}

void ScreenHandle::Redraw() const {
    if (ViewBase* view = Find()) view->Redraw();
}
