/*
 * Resolves a record type to its registered screen once, in the constructor, and to a view only
 * when one is asked for. Get may create that view, while Find only looks for an existing one. Both
 * keep the result in `view`, so the canvas is asked again only while that is null.
 */
#include "Screens/Battle/ScreenOf.h"

#include "Engine/Log.h"

// The search comes first so that a record without a screen yields null instead of reaching
// Drawing.
static const ScreenClass* ClassDrawing(const TypeInfo& record) {
    auto draws = [&](const ScreenClass& screen) { return screen.record == &record; };
    return std::ranges::any_of(ScreenClass::All(), draws) ? &ScreenClass::Drawing(record) : nullptr;
}

ScreenHandle::ScreenHandle(const TypeInfo& record, OnCanvas canvas, std::string name)
    : record(record), screen(ClassDrawing(record)), canvas(canvas), name(std::move(name)) {}

ViewFactory* ScreenHandle::Factory() const {
    ViewCanvas* host = CanvasRoot::Instance().Get();
    if (canvas == OnCanvas::Persistent) host = PersistantCanvas::Instance().Get();
    return screen && host ? &host->FactoryOf(screen->kind) : nullptr;
}

ViewBase* ScreenHandle::Get() {
    if (!screen) Log::Once(LogLevel::Info, fmt::format("no screen draws a {} yet", record.name));
    // Factory returns null without a screen, so `screen` is set whenever it is dereferenced here.
    if (ViewFactory* factory = view ? nullptr : Factory()) view = factory->Get(*screen->type, name);
    return view.Get();
}

ViewBase* ScreenHandle::Find() {
    if (ViewFactory* factory = view ? nullptr : Factory()) view = factory->Find(*screen->type, name);
    return view.Get();
}

bool ScreenHandle::IsShow() { return Find() && view->IsShow(); }

void ScreenHandle::Hide() {
    if (Find()) view->Hide();
}

void ScreenHandle::Redraw() {
    if (Find()) view->Redraw();
}

Task<> ScreenHandle::ShowUntilHidden(ViewBase* view) {
    if (view) co_await view->ShowUntilHidden();
}
