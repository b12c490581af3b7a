// What covers the screen while the client is busy: full pages during scene changes and reconnections, and a small
// turning mark for lists that are on their way. Both are counted: a Hide() for every Show().
#pragma once

#include "Framework/Ui/View.h"

class LoadingPageBase : public Page<> {  // one picture out of several, another each time
  public:
    bool CanBack() const override { return false; }

  protected:
    TRAIT(ActiveWhileVisible());
    WIDGETS(Node, loadings, 3);
    OPTIONAL_WIDGET(Label, loadingText);
    void OnOpen(const Param&) override;
};
class LoadingPage final : public LoadingPageBase {};
class LoadingPageReconnect final : public LoadingPageBase {};

// One page at a time, on the persistent canvas. It stays over scene changes. "LoadingPageIntro", the curtain before the
// lobby, goes by ForceHide(), Reset() or HideIntro() only.
class Loading {
  public:
    // null when the curtain is there instead
    template <class T>
    static T* Show() {
        return dynamic_cast<T*>(&Show(component::RegisteredType<T>()));
    }
    static void Hide();
    static void ForceHide();
    static bool IsShow();
    static void Reset();  // the curtain and the reconnect page go
    static void HideReconnectLoading() { HidePage("LoadingPageReconnect").Detach(); }
    static Task<> HideIntro() { return HidePage("LoadingPageIntro"); }  // done when the curtain is open

  private:
    static ViewBase& Show(const ComponentType& type);
    static Task<> HidePage(std::string_view name);
};

class DLoadingView final : public AnimationView<> {
    TRAIT(ActiveWhileVisible());
    OPTIONAL_WIDGET(Label, messageText);
    WIDGET(Node, Spinner);
    VALUE(int, FrameCount, 12);        // steps of a turn
    VALUE(float, SpinDuration, 0.8f);  // of a turn, in seconds
    float since = 0;
    void OnUpdate() override;
};

class DLoading {
  public:
    static void Show();
    static void Hide();
};
