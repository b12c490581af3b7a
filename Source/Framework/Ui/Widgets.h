// General widgets: a countdown, a one-shot effect, tabs, a carousel, a sliding panel, text links, rotating tips and a
// slot for a world object.
#pragma once

#include <optional>

#include "Engine/DateTime.h"
#include "Engine/Motion/Tween.h"
#include "Engine/Ui/Label.h"
#include "Engine/Ui/Pointer.h"
#include "Engine/Ui/Wire.h"
#include "Framework/Ui/Bindings.h"

// Shows the remaining time on its label. It stops when its view is hidden.
//     WIDGET(CountDown, endTime);      endTime.Start(offer.GetEndDate(), {this, &OfferView::Redraw});
class CountDown : public Component {
  public:
    struct Authored {
        std::string text = "{0}";           // The pattern around the time.
        std::string format;                 // The time format, such as "hh\:mm\:ss"; by default the two largest units.
        std::string key;                    // A key of the text table; it replaces `text`.
        bool isLong = false, isDay = true;  // Without `format`: the form of TimeHelper::ToLocalText.
    };
    void Apply(const Authored& values) { authored = values; }

    // Calls `over` at the end, unless `end` has already passed. A running countdown to the same end may be restarted at
    // any time.
    void Start(DateTime end, Action<> over = {});
    void Stop() { running.End(); }

  private:
    Task<> Run(DateTime end, Action<> over, bool isRestart);
    Authored authored;
    std::optional<DateTime> runsTo;
    Task<> lastRun;
    Scope running;
};

// A one-shot effect, such as the flash of an upgrade. Its node is active only while it plays, which restarts the
// particles and animators below it. It stops when its view is hidden.
//     WIDGET(Burst, upgradeEffect);      upgradeEffect.Play();
class Burst : public Component {
  public:
    struct Authored {
        float duration = 1;  // In seconds.
    };
    void Apply(const Authored& values) { duration = values.duration; }

    void Play();  // Restarts a running effect.
    void Stop();
    void OnCreate() override { Stop(); }

  private:
    Task<> Run();
    float duration = 1;
    Task<> playing;
};

// A row of tabs. The selected tab shows its child "on", the others their child "off". With "TabStrip": {"pages":
// "tabPages", "change": "OnTab"} it also shows the matching child of the node "tabPages".
class TabStrip : public Component {
  public:
    struct Authored {
        int index = 0;
        std::string pages;
        Wire change;  // Receives the index.
    };
    void Apply(const Authored& values) { authored = values; }

    int Index() const { return index; }
    void Select(int tab);  // Notifies the listeners if the selection changes.
    void SelectSilently(int tab);
    Event<int> changed;

    void OnCreate() override;

  private:
    Authored authored;
    int index = 0;
};

// Pages side by side, one of them in view. The child "pages" holds them and slides, as does an optional child "bar".
// The children "left" and "right" show while there is a page on that side. Wire buttons to "Previous", "Next" or
// "Go(2)".
class Carousel : public Component, public Bindings {
  public:
    struct Authored {
        float pagesDistance = 1080, barDistance = 443;  // Between two neighbours.
        float duration = 0.5f;
        Curve curve;
    };
    void Apply(const Authored& values) { authored = values; }

    int Index() const { return index; }
    void SetPages(int count);  // Only the first `count` pages can be reached.
    void Go(int page);         // Ignored while sliding.
    void Reset(int page = 0);  // Jumps there without sliding.
    Event<int> OnChange;       // Receives the new page, whose operation "OnCurrent" is also called.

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
    void OnCreate() override { pagesStart = pages.Position(), barStart = bar.Position(); }
    void ShowArrows();

    Authored authored;
    Vec2 pagesStart, barStart;  // Where the layout places them: with the first page in view.
    int index = 0, count = 0;
};

// A panel that slides by its own length and back. It is inactive while hidden.
class SlideComponent : public Component {
  public:
    enum class SlideDirection : uint8_t { Left, Right, Up, Down };
    struct Authored {
        SlideDirection direction = SlideDirection::Right;
        float duration = 0.2f;  // In seconds.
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

// Reports presses on a <link=id> of the label on its node.
class RichTextHyperLink : public Component {
  public:
    Event<std::string, Vec2> down;  // The link's id and the screen position.
    Event<> up;                     // Raised for any press that began on the label.

    void OnCreate() override { node.GetOrAdd<Label>().catchesHits = true; }
    void OnPointerDown(const PointerEvent& event) override {
        if (std::string id = node.GetOrAdd<Label>().LinkAt(event.world); !id.empty()) down(id, event.position);
    }
    void OnPointerUp(const PointerEvent&) override { up(); }
};

// Fades random tips in and out on the label of its node: "TipsFadeInOutLoop": {"localizationCodes": ["tip_1"]}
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

// Shows one pooled world object, such as a unit or the wave road, inside the UI.
//     WIDGET(ObjectSlot, model);      model.Load("Player/player_unit_5001");
class ObjectSlot : public Component {
  public:
    struct Authored {
        float scale = 200;  // UI units per world unit.
    };
    void Apply(const Authored& values) { scale = values.scale; }

    Node* Load(std::string_view address);  // Replaces the current object; an empty address clears the slot.
    const Ref<Node>& Object() const { return object; }

    void OnDestroy() override { Load({}); }

  private:
    float scale = 200;
    std::string shown;
    Ref<Node> object;
};
