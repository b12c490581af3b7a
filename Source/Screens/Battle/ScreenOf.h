// A handle to the screen that draws a record type, for openers that don't know its class. The screen is created on
// first use. If no screen is registered for the record, every call does nothing.
//     ScreenOf<ChatRoomParam> chatPopup;
//     chatButton.Show(chatPopup.Exists());      chatPopup.Toggle();
#pragma once

#include "Framework/Ui/View.h"

enum class OnCanvas { Scene, Persistent };

class ScreenHandle {
  public:
    bool Exists() const { return screen != nullptr; }
    ViewBase* Get();  // Creates the screen if needed; null if none is registered.

    // These don't create the screen.
    bool IsShow();
    void Hide();
    void Redraw();

  protected:
    ScreenHandle(const TypeInfo& record, OnCanvas canvas, std::string name);
    static Task<> ShowUntilHidden(ViewBase* view);

  private:
    ViewBase* Find();
    ViewFactory* Factory() const;  // Null if the screen isn't registered or the canvas is missing.

    const TypeInfo& record;
    const ScreenClass* screen;
    OnCanvas canvas;
    std::string name;  // The layout or node name, for classes that have several.
    Ref<ViewBase> view;
};

template <class Record>
class ScreenOf final : public ScreenHandle {
  public:
    explicit ScreenOf(OnCanvas canvas = OnCanvas::Scene) : ScreenHandle(TypeOf<Record>(), canvas, {}) {}
    explicit ScreenOf(std::string name) : ScreenHandle(TypeOf<Record>(), OnCanvas::Scene, std::move(name)) {}

    // Without a record, the screen keeps its current one.
    Task<> ShowAndWait(std::optional<Record> record = {}) {
        ViewBase* view = Get();
        if (view && record) {
            RecordOf(*view) = std::move(*record);
            view->RecordGiven();
        }
        return ShowUntilHidden(view);
    }
    void Show(std::optional<Record> record = {}) { ShowAndWait(std::move(record)).Detach(); }
    void Toggle(std::optional<Record> record = {}) { IsShow() ? Hide() : Show(std::move(record)); }

    template <std::invocable<Record&> F>
    void Edit(F&& change) {  // Changes the record in place and redraws if visible.
        if (!Exists()) return;
        change(RecordOf(*Get()));
        Redraw();
    }

  private:
    static Record& RecordOf(ViewBase& view) { return *static_cast<Record*>(view.RecordData()); }
};
