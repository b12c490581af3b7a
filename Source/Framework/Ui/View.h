// The base classes of screens. A screen draws one parameter record and may return a result. Include this header.
//
//     struct WaveStartParam { int Wave = 0; };
//
//     class WaveStartView final : public View<WaveStartParam> {      or Popup<...>, Page<...>, AnimationView<...>
//         WIDGET(Label, waveText);
//         void OnRefresh(const Param& param) override { waveText.Set("第{0}波", param.Wave); }
//     };
//     REGISTER_SCREEN(WaveStartView);                                in its .cpp
//
//     Open(WaveStartParam{.Wave = 3}).Detach();                      anywhere, without knowing the class
//     bool yes = co_await Open(AskParam{...});                       struct AskParam { using Result = bool; ... };
//
// docs/screens.md is the guide.
#pragma once

#include "Engine/Ui/Button.h"  // the widgets that most screens have
#include "Engine/Ui/Image.h"
#include "Engine/Ui/Label.h"
#include "Engine/Ui/Slider.h"
#include "Engine/Ui/Toggle.h"
#include "Framework/LocalizationManager.h"
#include "Framework/Ui/Popup.h"
#include "Framework/Ui/ViewCanvas.h"

struct EmptyParam {};  // No record, or no result.

namespace view {
template <class R>
struct AnswerType {
    using Type = EmptyParam;
};
template <class R>
    requires requires { typename R::Result; }
struct AnswerType<R> {
    using Type = typename R::Result;
};

template <class A>
using TaskOf = Task<std::conditional_t<std::same_as<A, EmptyParam>, void, A>>;

template <class A>
TaskOf<A> Typed(Task<Answer> waiting) {
    Answer answer = co_await std::move(waiting);
    if constexpr (!std::same_as<A, EmptyParam>) co_return answer ? *static_cast<A*>(answer.get()) : A{};
}
}  // namespace view

template <class Record>
using AnswerOf = typename view::AnswerType<Record>::Type;

template <class Base, ViewKind OfKind, class TParam, class TResult>
class TypedView : public Base {
  public:
    using Param = TParam;
    using Result = TResult;
    static constexpr ViewKind Kind = OfKind;

    Param Data{};  // The record being drawn.

    virtual void OnRefresh(const Param&) {}  // Only draws, as it may run at any time.
    virtual void OnOpen(const Param&) {}     // Runs once per showing and per new record: requests, reveals.

    using Base::Hide;
    using Base::Refresh;
    using Base::Show;
    void Show(const Param& param) { Give(param), Base::Show(); }
    void Hide(const Result& result) { Base::HideAsnyc(std::make_shared<Result>(result)).Detach(); }
    view::TaskOf<Result> ShowAndWait() { return view::Typed<Result>(Base::ShowUntilHidden()); }
    view::TaskOf<Result> ShowAndWait(const Param& param) { return Give(param), ShowAndWait(); }

    void Refresh(const Param& param) {
        if (!Base::IsShow() || !Equal(Data, param)) Give(param);
        Base::Refresh();
    }
    void Refresh(std::nullopt_t) { Base::SetActive(false); }
    void RefreshIf(bool shown, const Param& param) { shown ? Refresh(param) : Refresh(std::nullopt); }
    template <std::invocable<Param&> F>
    void Edit(F&& change) {  // Changes the stored record in place and redraws.
        Base::Load();
        change(Data);
        Base::RefreshOnly();
    }
    void RefreshOnly(const Param& param) { OnRefresh(param); }  // Draws another record without storing it.
    void Display(const Param& param) { Base::IsShow() ? Refresh(param) : Show(param); }  // Used for list cells.

    void* RecordData() final { return &Data; }
    const TypeInfo& RecordType() const final { return TypeOf<Param>(); }

  private:
    void Give(const Param& param) { Data = param, Base::RecordGiven(); }
    void DrawRecord() final { OnRefresh(Data); }
    void OpenRecord() final { OnOpen(Data); }
};

template <class TParam = EmptyParam, class TResult = AnswerOf<TParam>>
class View : public TypedView<ViewBase, ViewKind::View, TParam, TResult> {};
template <class TParam = EmptyParam, class TResult = AnswerOf<TParam>>
class AnimationView : public TypedView<AnimationViewBase, ViewKind::View, TParam, TResult> {};
template <class TParam = EmptyParam, class TResult = AnswerOf<TParam>>
class Popup : public TypedView<PopupBase, ViewKind::Popup, TParam, TResult> {};
template <class TParam = EmptyParam>
class Page : public TypedView<PageBase, ViewKind::Page, TParam, EmptyParam> {};

// ---- opening --------------------------------------------------------------------------------------------------------

// Opens the screen that draws this record type, by default on the scene's canvas. Completes with the screen's result
// when it closes.
template <class Record>
    requires(!std::derived_from<Record, Component>)
view::TaskOf<AnswerOf<Record>> Open(Record record, ViewCanvas& canvas = *CanvasRoot::Instance()) {
    ViewBase& view = canvas.Get(ScreenClass::Drawing(TypeOf<Record>()));
    *static_cast<Record*>(view.RecordData()) = std::move(record);
    view.RecordGiven();
    return view::Typed<AnswerOf<Record>>(view.ShowUntilHidden());
}

// Opens a screen by class: Open<SettingPopup>().
template <class T>
    requires std::derived_from<T, ViewBase>
view::TaskOf<typename T::Result> Open(typename T::Param param = {}, ViewCanvas& canvas = *CanvasRoot::Instance()) {
    return canvas.Get<T>().ShowAndWait(std::move(param));
}

// ---- registration ---------------------------------------------------------------------------------------------------

namespace view {
template <class T>
struct Registration {
    Registration() {
        static_assert(std::default_initializable<T>, "a screen needs a public constructor without arguments");
        static_assert(!Record<typename T::Param> || std::same_as<AnswerOf<typename T::Param>, typename T::Result>,
                      "declare the result type in the record: using Result = bool;");
        void (*example)(void*) = nullptr;
        if constexpr (requires { T::Param::Example(); })
            example = [](void* record) { *static_cast<T::Param*>(record) = T::Param::Example(); };
        ScreenClass::Add({&component::TypeOfComponent<T>(), T::Kind, &TypeOf<typename T::Param>(), example});
    }
};
}  // namespace view

#define REGISTER_SCREEN(Class) \
    REGISTER_COMPONENT(Class); \
    static const ::view::Registration<Class> Class##Screen
