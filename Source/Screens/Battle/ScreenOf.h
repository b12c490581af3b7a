// A screen that another one opens and keeps at hand without knowing its class: whichever draws this record. It is
// fetched on first use. Where no screen draws the record, nothing happens, and its opener offers no button for it.
//     ScreenOf<ChatParam> chatPopup;
//     chatButton.Show(chatPopup.Exists());      chatPopup.Toggle();
#pragma once

#include "Framework/Ui/View.h"

enum class OnCanvas { Scene, Persistent };

class ScreenAtHand {
  public:
    bool Exists() const { return screen != nullptr; }
    ViewBase* Get();  // made if need be; null when it doesn't exist

    // These leave alone what nobody has made yet.
    bool IsShow();
    void Hide();
    void Redraw();

  protected:
    ScreenAtHand(const TypeInfo& record, OnCanvas canvas, std::string name);
    static Task<> ShowUntilHidden(ViewBase* view);

  private:
    ViewBase* Find();
    ViewFactory* Factory() const;  // null without the screen, or its canvas

    const TypeInfo& record;
    const ScreenClass* screen;
    OnCanvas canvas;
    std::string name;  // of its layout or its node, where a class has several
    Ref<ViewBase> view;
};

template <class Record>
class ScreenOf final : public ScreenAtHand {
  public:
    explicit ScreenOf(OnCanvas canvas = OnCanvas::Scene) : ScreenAtHand(TypeOf<Record>(), canvas, {}) {}
    explicit ScreenOf(std::string name) : ScreenAtHand(TypeOf<Record>(), OnCanvas::Scene, std::move(name)) {}

    // Without a record: with the one that it has.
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
    void Edit(F&& change) {  // in place; it is drawn again if it can be seen
        if (!Exists()) return;
        change(RecordOf(*Get()));
        Redraw();
    }

  private:
    static Record& RecordOf(ViewBase& view) { return *static_cast<Record*>(view.RecordData()); }
};
