#include "Screens/Common/ScreenOf.h"

ViewBase* ScreenHandle::Find() const {
    ViewCanvas* host = CanvasRoot::Instance().Get();
    if (canvas == OnCanvas::Persistent) host = PersistantCanvas::Instance().Get();
    return host ? host->FactoryOf(screen.kind).Find(*screen.type) : nullptr;
}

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
