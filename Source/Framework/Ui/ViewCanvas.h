// The two canvases that screens live on, each with a layer and a factory for its pages, plain views and popups.
//     CanvasRoot        of a scene; its screens go with it
//     PersistantCanvas  outlives scene changes: loading pages, the input blocker, toasts
// A layout names them: {"name": "Canvas", "CanvasRoot": {}}; the Canvas and the layers come by themselves.
#pragma once

#include "Engine/Draw/Canvas.h"
#include "Framework/Ui/SingletonScene.h"
#include "Framework/Ui/ViewFactory.h"

class ViewCanvas : public Component {
  public:
    ViewCanvas();
    Canvas& canvas;
    ViewFactory pages, views, popups;

    ViewFactory& FactoryOf(ViewKind kind) { return kind == ViewKind::Page ? pages : kind == ViewKind::Popup ? popups : views; }
    template <class T>
    T& Get(std::string_view name = {}) { return FactoryOf(T::Kind).template Get<T>(name); }
    ViewBase& Get(const ScreenClass& screen) { return FactoryOf(screen.kind).Get(*screen.type); }
    void Release();  // all its screens
    Node& Layer(std::string_view name);

  private:
    void AdaptCanvasScaler();
    Subscription adapting;
};

template <class T>
class SingletonCanvas : public SingletonScene<T, ViewCanvas> {
  public:
    static ViewFactory& Views() { return SingletonCanvas::Instance()->views; }
    static ViewFactory& Popups() { return SingletonCanvas::Instance()->popups; }
    static ViewFactory& Pages() { return SingletonCanvas::Instance()->pages; }
};

class CanvasRoot final : public SingletonCanvas<CanvasRoot> {};

class PersistantCanvas final : public SingletonCanvas<PersistantCanvas> {
  public:
    static constexpr bool DontDestroyOnLoad = true;
};
