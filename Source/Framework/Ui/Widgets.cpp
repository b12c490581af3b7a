/*
 * Implements small widgets that share one pattern: Apply stores the authored values, and the
 * methods here act on the component's own node or its children. The timed ones run as coroutines
 * that are ended or cancelled from outside, so whatever must hold afterwards is arranged before a
 * wait or by an object that cleans up. Tabs, carousel and slide panel record their new state
 * before they notify anyone or before their motion ends, so callbacks see the new state.
 */
#include "Framework/Ui/Widgets.h"

#include "Data/ResetCalculator.h"
#include "Engine/Log.h"
#include "Engine/Random.h"
#include "Engine/Ui/Button.h"
#include "Framework/LocalizationManager.h"
#include "Framework/ResourceAsset.h"
#include "Framework/TimeHelper.h"
#include "Framework/Ui/ViewBase.h"

REGISTER_COMPONENT(CountDown);
REGISTER_COMPONENT(Burst);
REGISTER_COMPONENT(TabStrip);
REGISTER_COMPONENT(Carousel);
REGISTER_COMPONENT(SlideComponent);
REGISTER_COMPONENT(RichTextHyperLink);
REGISTER_COMPONENT(TipsFadeInOutLoop);
REGISTER_COMPONENT(ObjectSlot);

// ---- CountDown ------------------------------------------------------------------------------------------------------

void CountDown::Start(DateTime end, Action<> over) {
    // Must be read before Stop, which ends the run it asks about.
    bool isRestart = runsTo == end && lastRun && !lastRun.Finished();
    Stop();
    runsTo = end;
    lastRun = Run(end, std::move(over), isRestart);
    running.Start(lastRun);
}

Task<> CountDown::Run(DateTime end, Action<> over, bool isRestart) {
    auto* view = node.GetAbove<ViewBase>();
    Token showing = view ? view->Showing().Token() : Token();
    auto& label = node.GetOrAdd<Label>();
    auto show = [&](TimeSpan rest) {
        std::string time = authored.format.empty() ? TimeHelper::ToLocalText(rest, authored.isLong, authored.isDay)
                                                   : FormatOne(rest, authored.format);
        authored.key.empty() ? label.SetText(Format(authored.text, time)) : label.Say(authored.key, time);
    };
    // A restarted countdown still owes its call, even if `end` passed just before the restart. A
    // fresh one whose end has passed only shows zero.
    bool past = end <= ResetCalculator::Now() && !isRestart;
    // Reads the clock again on each round instead of subtracting 200 ms, so delays don't add up.
    while (ResetCalculator::Now() < end) {
        show(end - ResetCalculator::Now());
        co_await showing.During(Delay(RealMs(200)));
    }
    show(TimeSpan());
    if (isRestart) co_await showing.During(NextFrame());  // The screen that restarts it is still being drawn.
    // Cleared before the call: if `over` redraws the screen and starts the same end again, that
    // counts as a fresh start with a past end, and `over` isn't called in an endless circle.
    runsTo.reset();
    if (!past) over();
}

// ---- Burst ----------------------------------------------------------------------------------------------------------

void Burst::Play() {
    Stop();
    auto* view = node.GetAbove<ViewBase>();
    // In a hidden view the effect isn't started, and its node stays inactive after the Stop above.
    if (view && !view->IsShow()) return;
    playing = Run();
    if (view) view->Showing().Start(playing);
}

void Burst::Stop() {
    playing.Cancel();
    Show(false);
}

Task<> Burst::Run() {
    co_await NextFrame();  // By now a cancelled run has finished.
    Show();
    // Hides the node when the coroutine ends, whether the time is up or the run is cancelled.
    // Without the frame of waiting above, the end of a cancelled run could hide the effect that
    // has just restarted. The reference covers a component that is gone by then.
    Subscription hide([self = Ref(this)] {
        if (self) self->Show(false);
    });
    co_await Delay(RealSeconds(duration));
}

// ---- TabStrip -------------------------------------------------------------------------------------------------------

void TabStrip::OnCreate() {
    for (size_t i = 0; i < node.ChildCount(); ++i) {
        // Each button keeps the position its child has now, so the tabs must not be reordered
        // later.
        node.Child(i).GetOrAdd<Button>().clicked.Add([this, i] { Select(static_cast<int>(i)); });
    }
    SelectSilently(authored.index);
}

void TabStrip::SelectSilently(int tab) {
    index = tab;
    for (size_t i = 0; i < node.ChildCount(); ++i) {
        bool chosen = static_cast<int>(i) == index;
        if (Node* on = node.Child(i).Find("on")) on->SetActive(chosen);
        if (Node* off = node.Child(i).Find("off")) off->SetActive(!chosen);
    }
    Node* pages = nullptr;
    // Climbs from the parent and searches below each ancestor, so the match under the closest
    // ancestor is used and several strips can use the same name.
    for (Node* above = authored.pages.empty() ? nullptr : node.Parent(); above && !pages; above = above->Parent())
        pages = above->FindBelow(authored.pages);
    for (size_t i = 0; pages && i < pages->ChildCount(); ++i) pages->Child(i).SetActive(static_cast<int>(i) == index);
}

void TabStrip::Select(int tab) {
    if (tab == index) return;
    SelectSilently(tab);
    // The wired operation may destroy this strip, so it is checked before `changed` is raised. The
    // index is already set, and selecting the same tab again from a listener ends at the first
    // line.
    Ref<TabStrip> self = this;
    authored.change.Call(node, fmt::format("{}", tab));
    if (self) changed(tab);
}

// ---- Carousel -------------------------------------------------------------------------------------------------------

void Carousel::SetPages(int newCount) {
    count = newCount;
    ShowArrows();
}

void Carousel::ShowArrows() {
    // With three pages, page 0 shows only the right arrow, page 1 both and page 2 only the left
    // one.
    left.Show(count > 1 && index > 0);
    right.Show(count > 1 && index < count - 1);
}

void Carousel::Go(int page) {
    if (page == index || page < 0 || page >= count || Tween::AnyPlaying(pages)) return;
    Pace time = RealSeconds(authored.duration);
    // Targets are measured from the layout position, not the present one, so errors can't build
    // up. With a distance of 1080, page 2 lies at the start minus 2160.
    auto slide = [&](Node& strip, Vec2 start, float distance) {
        Tween::Move(strip, start - Vec2(distance * static_cast<float>(page), 0), time).Ease(authored.curve);
    };
    slide(pages, pagesStart, authored.pagesDistance);
    slide(bar, barStart, authored.barDistance);
    auto scale = [&](int which, float from, float to) {
        if (static_cast<size_t>(which) >= pages.ChildCount()) return;
        Tween::Scale(pages.Child(static_cast<size_t>(which)), to, time).From(Vec2(from)).Ease(authored.curve);
    };
    // The page that leaves shrinks to 0.8 while the new one grows from 0.8 to full size.
    scale(index, 1, 0.8f);
    scale(page, 0.8f, 1);
    index = page;
    ShowArrows();
    if (static_cast<size_t>(page) < pages.ChildCount()) {
        for (const auto& component : pages.Child(static_cast<size_t>(page)).Components())
            component->Invoke("OnCurrent");
    }
    OnChange(page);
}

void Carousel::Reset(int page) {
    // Ends the scaling of the single pages as well as the motion of both strips; a tween still
    // running would overwrite the values set below. Neither OnCurrent nor OnChange is raised here.
    Tween::KillBelow(pages);
    Tween::KillAll(pages);
    Tween::KillAll(bar);
    index = page;
    pages.SetPosition(pagesStart - Vec2(authored.pagesDistance * static_cast<float>(page), 0));
    bar.SetPosition(barStart - Vec2(authored.barDistance * static_cast<float>(page), 0));
    for (size_t i = 0; i < pages.ChildCount(); ++i) pages.Child(i).SetScale(1);
    ShowArrows();
}

// ---- SlideComponent -------------------------------------------------------------------------------------------------

Vec2 SlideComponent::GetEndPoint() const {
    // In the order of SlideDirection. A panel at (100, 0) with size (300, 200) ends at (400, 0)
    // for Right and at (100, 200) for Up.
    constexpr Vec2 ways[] = {{-1, 0}, {1, 0}, {0, 1}, {0, -1}};
    return node.AnchoredPosition() + ways[static_cast<size_t>(authored.direction)] * node.Size();
}

void SlideComponent::Slide(bool out) {
    isShow = out;
    if (out) node.SetActive(true);
    // Drops the earlier motion, so a reversal sets out from wherever the panel is now.
    Tween::KillAll(node);
    Tween::MoveAnchored(node, out ? endPoint : startPoint, RealSeconds(authored.duration))
        .Ease(authored.easing)
        .OnDone([this] {
            if (!isShow) node.SetActive(false);
        });
}

// ---- TipsFadeInOutLoop ----------------------------------------------------------------------------------------------

Task<> TipsFadeInOutLoop::Run() {
    std::vector<std::string> tips;
    for (const std::string& code : authored.localizationCodes) {
        // A text equal to its code is taken as a missing entry and skipped with a warning.
        std::string text = LocalizationManager::GetText(code);
        if (text == code)
            Log::Warning("多语言code:{}解析失败，请查看表是否初始化成功或者code是否正确", code);
        else if (!text.empty())
            tips.push_back(text);
    }
    auto& label = node.GetOrAdd<Label>();
    // Cleared at once, so the text from the layout doesn't show during the initial delay.
    label.SetText({});
    if (tips.empty()) {
        Log::Error("展示文案不能为空");
        co_return;
    }
    co_await Delay(RealSeconds(authored.delaySecond));
    while (true) {
        label.SetText(tips[static_cast<size_t>(Service<Random>().Below(tips.size()))]);
        if (authored.fadeSecond > 0) co_await Tween::Fade(node, 1, RealSeconds(authored.fadeSecond)).From(0);
        // The minimum of 0.1 keeps a real pause in each round. With no fade and a wait of 0, the
        // loop might otherwise never yield.
        co_await Delay(RealSeconds(std::max(authored.waitSecond, 0.1f)));
        if (authored.fadeSecond > 0) co_await Tween::Fade(node, 0, RealSeconds(authored.fadeSecond));
    }
}

// ---- ObjectSlot -----------------------------------------------------------------------------------------------------

Node* ObjectSlot::Load(std::string_view address) {
    // Asking for the same address again keeps the living object; if it was destroyed elsewhere, it
    // is loaded anew. Clearing an empty slot returns null here.
    if (address == shown && (object || address.empty())) return object.Get();
    // Empties `object` as it hands the old one back, so the slot no longer refers to a node that
    // may be reused.
    if (object) ResourceAsset::FreeInstance(std::exchange(object, nullptr));
    shown = address;
    if (address.empty()) return nullptr;
    node.GetOrAdd<SortingGroup>().inTree = true;
    object = ResourceAsset::InstantiateAsset(shown);
    object->SetParent(node, Keep::Local);
    object->SetPosition(Vec2(0));
    object->SetScale(scale);
    return object.Get();
}
