// The two canvases that hold screens. Each has a layer and a factory for pages, plain views and popups.
//     CanvasRoot        belongs to a scene; its screens are destroyed with it
//     PersistantCanvas  survives scene changes: loading pages, the input blocker, toasts
// In a layout: {"name": "Canvas", "CanvasRoot": {}}. The Canvas component and the layers are added automatically.
#pragma once

#include "Engine/Draw/Canvas.h"
#include "Engine/Ui/Label.h"
#include "Framework/Ui/SingletonScene.h"
#include "Framework/Ui/ViewFactory.h"

class ViewCanvas : public Component {
  public:
    ViewCanvas();
    Canvas& canvas;
    ViewFactory pages, views, popups;

    ViewFactory& FactoryOf(ViewKind kind) {
        return kind == ViewKind::Page ? pages : kind == ViewKind::Popup ? popups : views;
    }
    template <class T>
    T& Get(std::string_view name = {}) {
        return FactoryOf(T::Kind).template Get<T>(name);
    }
    ViewBase& Get(const ScreenClass& screen) { return FactoryOf(screen.kind).Get(*screen.type); }
    void Release();  // Releases all of its screens.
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

class PersistantCanvas final : public SingletonCanvas<PersistantCanvas>, private Bindings {
  public:
    static constexpr bool DontDestroyOnLoad = true;
    static Action<>& OnInitialized();  // Called once the blocker and the toasts are ready.

    // Sets the version text in the corner: "v:1.15.2|a3f09|77b1".
    static void SetVersionText(std::string_view version, std::string_view commitId);
    static void SetConfigVersionText(std::string_view commitId);

    void OnCreated() override;
    void OnEnable() override;
    void OnDisable() override { listening.End(); }

  private:
    void ShowVersion();
    void HideEdge() { edgeRoot.Show(false); }
    void ShowEdge() { edgeRoot.Show(); }

    WIDGET(Node, toastTransform);
    OPTIONAL_WIDGET(Node, oldMovie);  // Activated on creation.
    OPTIONAL_WIDGET(Label, versionText);
    OPTIONAL_WIDGET(Node, edgeRoot);  // Decorates the screen edges outside battles.
    Scope listening;
};

// Fits its node into the screen's safe area, clear of notches: "SafeAreaApplier": {"applyBottom": false}
class SafeAreaApplier final : public Component {
  public:
    struct Authored {
        bool applyLeft = true, applyRight = true, applyTop = true, applyBottom = true;
    };
    void Apply(const Authored& authored) { sides = authored; }
    void OnCreate() override;
    void ApplySafeArea();

  private:
    Authored sides;
    Subscription changes;
};

// Shows a click effect where the player tapped. It doesn't consume the tap.
class EventCanvas final : public Component {
  public:
    void OnUpdate() override;

  private:
    Task<> ShowClick(Vec2 place);
};
