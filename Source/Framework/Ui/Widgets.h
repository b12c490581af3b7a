// Widgets that many screens have: a count-down, tabs, pages and panels that slide, links in texts, tips in turn, and a
// window onto an object of the battlefield.
#pragma once

#include "Engine/DateTime.h"
#include "Engine/Motion/Tween.h"
#include "Engine/Ui/Label.h"
#include "Engine/Ui/Pointer.h"
#include "Engine/Ui/Wire.h"
#include "Framework/Ui/Bindings.h"

// Shows on its label how long something still takes. It ends when its screen is hidden.
//     WIDGET(CountDown, endTime);      endTime.Start(offer.GetEndDate(), {this, &OfferView::Redraw});
class CountDown : public Component {
  public:
    struct Authored {
        std::string text = "{0}";  // around the time
        std::string format;        // of the time: "hh\:mm\:ss"; unless given, its two largest units
    };
    void Apply(const Authored& values) { authored = values; }

    void Start(DateTime end, Action<> over = {});  // `over` is called at the end, not when it is past already
    void Stop() { running.End(); }

  private:
    Task<> Run(DateTime end, Action<> over);
    Authored authored;
    Scope running;
};

// A row of tabs, of which one is chosen: its child "on" is shown, the child "off" of all others. With them it can
// switch what they stand for: "TabStrip": {"pages": "tabPages", "change": "OnTab"} shows one child of the node
// "tabPages" at a time.
class TabStrip : public Component {
  public:
    struct Authored {
        int index = 0;
        std::string pages;
        Wire change;  // gets the index
    };
    void Apply(const Authored& values) { authored = values; }

    int Index() const { return index; }
    void Select(int tab);  // tells everybody, if it is a change
    void SelectSilently(int tab);
    Event<int> changed;

    void OnCreate() override;

  private:
    Authored authored;
    int index = 0;
};

// Pages side by side, of which one is in view. Its child "pages" holds them and moves, as does a child "bar" if there
// is one; children "left" and "right" are shown while there is something there. Arrows call "Previous" and "Next",
// buttons "Go(2)".
class Carousel : public Component, public Bindings {
  public:
    struct Authored {
        float pagesDistance = 1080, barDistance = 443;  // from one to the next
        float duration = 0.5f;
        Curve curve;
    };
    void Apply(const Authored& values) { authored = values; }

    int Index() const { return index; }
    void SetPages(int count);  // the first so many can be reached
    void Go(int page);         // does nothing while it still moves
    void Reset();              // to the first one, at once
    Event<int> OnChange;       // the page that has become current; its operation "OnCurrent" is called, too

  private:
    OPTIONAL_WIDGET(Node, pages);
    OPTIONAL_WIDGET(Node, bar);
    OPTIONAL_WIDGET(Node, left);
    OPTIONAL_WIDGET(Node, right);
    OPERATION(Go);
    OPERATION(Previous);
    OPERATION(Next);
    void Previous() {
        if (count) Go((index + count - 1) % count);
    }
    void Next() {
        if (count) Go((index + 1) % count);
    }
    void ShowArrows();

    Authored authored;
    const Vec2 pagesStart = pages.Position(), barStart = bar.Position();
    int index = 0, count = 0;
};

// A panel that slides out of its place by its own length, and back. It is inactive while it is away.
class SlideComponent : public Component {
  public:
    enum class SlideDirection : uint8_t { Left, Right, Up, Down };
    struct Authored {
        SlideDirection direction = SlideDirection::Right;
        float duration = 0.2f;  // in seconds
        Curve easing;
    };
    void Apply(const Authored& values) { authored = values; }

    void Show() { Slide(true); }
    void Hide() { Slide(false); }
    void Toggle() {
        if (!Tween::AnyPlaying(node)) Slide(!isShow);
    }
    bool GetIsShow() const { return isShow; }
    void SetPoints(Vec2 start, Vec2 end) { startPoint = start, endPoint = end; }

    void OnCreate() override { SetPoints(node.AnchoredPosition(), GetEndPoint()); }

  private:
    OPERATION(Show);
    OPERATION(Hide);
    OPERATION(Toggle);
    Vec2 GetEndPoint() const;
    void Slide(bool out);

    Authored authored;
    Vec2 startPoint{0, 0}, endPoint{0, 0};
    bool isShow = false;
};

// Tells which <link=id> of the label beside it is pressed.
class RichTextHyperLink : public Component {
  public:
    Event<std::string, Vec2> down;  // the link's id, and where, in pixels
    Event<> up;                     // wherever the press began on the label

    void OnPointerDown(const PointerEvent& event) override {
        if (std::string id = node.GetOrAdd<Label>().LinkAt(event.world); !id.empty()) down(id, event.position);
    }
    void OnPointerUp(const PointerEvent&) override { up(); }
};

// Fades one tip after the other in and out on the label beside it: "TipsFadeInOutLoop": {"localizationCodes": ["tip_1",
// "tip_2"]}
class TipsFadeInOutLoop : public Component {
  public:
    struct Authored {
        float fadeSecond = 0, waitSecond = 1, delaySecond = 0;
        std::vector<std::string> localizationCodes;
    };
    void Apply(const Authored& values) { authored = values; }

    void OnEnable() override { running.Start(Run()); }
    void OnDisable() override { running.End(); }

  private:
    Task<> Run();
    Authored authored;
    Scope running;
};

// Shows one object that isn't part of the interface: a unit, a wave road. It comes from its pool and goes back there.
//     WIDGET(ObjectSlot, model);      model.Load("Player/player_unit_5001");
class ObjectSlot : public Component {
  public:
    struct Authored {
        float scale = 200;
    };  // of the interface's units for one of the world
    void Apply(const Authored& values) { scale = values.scale; }

    Node* Load(std::string_view address);  // in place of the one before; nothing without an address
    const Ref<Node>& Object() const { return object; }

    void OnDestroy() override { Load({}); }

  private:
    float scale = 200;
    std::string shown;
    Ref<Node> object;
};
