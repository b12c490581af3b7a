/*
 * Types the guide's text, lays out the hint hand and counts presses for the skip gesture. A Show
 * call goes through typing, a least time and a wait; taps reach it only through tapped, which
 * OnClickScreen sets and Show clears between phases. Each hint of the hand starts in Begin, which
 * wipes the former hint's state, and Place then lays it out again at every late update.
 */
#include "Screens/Tutorial/TutorialWidgets.h"

#include "Battle/Field/Query.h"
#include "Data/Tables/Progress.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Motion/Tween.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"

REGISTER_COMPONENT(TutorialDescription);
REGISTER_COMPONENT(TutorialDrag);
REGISTER_COMPONENT(GlobalTouchListener);

// ---- typing ---------------------------------------------------------------------------------------------------------

static bool StartsCharacter(char byte) { return (byte & 0xC0) != 0x80; }

// Rescans the text at each call and cuts before the first character too many, so a tag right
// behind the last typed character is included. Once no character is left over, it returns
// everything.
std::string StringIncrementer::GetNextSubstring() {
    ++currentCharIndex;
    bool inTag = false;
    int visible = 0;
    for (size_t i = 0; i < originalString.size(); ++i) {
        char byte = originalString[i];
        inTag |= byte == '<';
        // UTF-8 continuation bytes don't count: é, the bytes C3 A9, is one character and stays
        // whole.
        if (!inTag && StartsCharacter(byte) && ++visible > currentCharIndex) return originalString.substr(0, i);
        inTag &= byte != '>';
    }
    return originalString;
}

int StringIncrementer::GetTotalLengthWithoutColorTags() const {
    int length = 0;
    for (std::string_view rest = originalString; !rest.empty();) {
        // Without a closing bracket, find would return npos, npos + 1 would wrap to 0, and the
        // loop would never advance.
        bool isColorTag = (rest.starts_with("<color=#") || rest.starts_with("</color>")) && rest.contains('>');
        if (!isColorTag && StartsCharacter(rest.front())) ++length;
        rest.remove_prefix(isColorTag ? rest.find('>') + 1 : 1);
    }
    return length;
}

// ---- the bubble -----------------------------------------------------------------------------------------------------

void TutorialDescription::OnCreate() {
    listening = EventManager::Of(InGameSignal::Event_TutorialBCancelDescription)
                    .Subscribe({this, &TutorialDescription::OnClickScreen});
}

Task<> TutorialDescription::Show(std::string text, Vec2 localPosition, std::string stepId, float second,
                                 Action<> beforeHide) {
    speech.End();
    beforeHideCallback = beforeHide;
    root.SetPosition(localPosition);
    node.SetActive(true);
    RefreshGuideWithId(stepId);
    for (size_t at; (at = text.find("<br>")) != text.npos;) text.replace(at, 4, "\n");
    wholeText = text;
    invitesTap = true;
    const bool isTimed = second > 0;
    tapArea.Show(!isTimed);  // The player goes on playing below a timed bubble.
    continueMark.Show(false);

    // Taken before the typing, which thus counts towards LeastTime: ten characters take about 0.5
    // s and leave 0.5 s.
    const RealSeconds start = Loop().RealTime();
    Token token = speech.Token();
    Ref<AudioSource> mutter =
        SoundController::Play("tutorial_muttering", {.IsForce = true, .Id = "TUTORIAL_DESCRIPTION"});
    {
        Scope typing;
        typing.Add(Subscription([mutter] { SoundController::StopLoop(mutter); }));
        Task<> words = WordProcess(text);
        typing.Start(words);
        tapped = false;
        while (!tapped && !words.Finished()) co_await token.During(NextFrame());
    }
    descriptionText.SetText(text);

    // Taps on the battle may still go on. They finish the typing, but don't close the bubble before it is noticed.
    while (!isTimed && Loop().RealTime() < start + LeastTime) co_await token.During(NextFrame());
    // A tap during the typing has done its work by now. Without this reset it would also close the
    // bubble.
    tapped = false;
    continueMark.Show(invitesTap && !isTimed);
    GameSeconds end = Loop().GameTime() + GameSeconds(second);
    while (!tapped && !(isTimed && Loop().GameTime() >= end)) co_await token.During(NextFrame());
    tapArea.Show(false);
    continueMark.Show(false);
    if (isTimed) std::exchange(beforeHideCallback, nullptr)();
}

Task<> TutorialDescription::WordProcess(std::string text) {
    StringIncrementer words(std::move(text));
    for (int step = words.GetTotalLengthWithoutColorTags(); step > 0; --step) {
        descriptionText.SetText(words.GetNextSubstring());
        co_await Delay(WordDelay);
    }
}

// Serves both a click and the cancel event. The callback leaves its field before it runs, so it
// runs at most once, and a Show that it starts can store a new one.
void TutorialDescription::OnClickScreen() {
    tapped = true;
    std::exchange(beforeHideCallback, nullptr)();
}

void TutorialDescription::OnRoleHide() { EventManager::emit(InGameSignal::Event_TutorialBMoveRoleDone); }

// A step without a table row gets the defaults: head shown, right side, idle. On the right the
// model is mirrored, and only the x positions change.
void TutorialDescription::RefreshGuideWithId(const std::string& stepId) {
    const auto* step = Table::TutorialStep::Get(stepId);
    bool showsHead = !step || step->ShowHead, onLeft = step && step->direction != 0;
    guideSkel.Show(showsHead);
    HeadBottom.Show(showsHead);
    guideSkel.node.SetScale(Vec2(onLeft ? 1 : -1, 1));
    guideSkel.node.SetAnchoredPosition({onLeft ? -327 : 313, guideSkel.node.AnchoredPosition().y});
    HeadBottom.node.SetAnchoredPosition({onLeft ? -331 : 339, HeadBottom.node.AnchoredPosition().y});
    setGuideAnima(step ? step->mod : "idle");
}

// The part of mod before its first underscore names the talking animation: happy_1 needs
// happy_speak. A new pose talks once and then loops mod; if either animation is missing, idle
// loops instead.
void TutorialDescription::setGuideAnima(const std::string& mod) {
    bool isNew = std::exchange(currentAnima, mod) != mod;
    std::string speak = mod.substr(0, mod.find('_')) + "_speak";
    if (!guideSkel.Has(speak) || !guideSkel.Has(mod))
        guideSkel.Play("idle", true);
    else if (isNew)
        guideSkel.Play({{speak}, {mod, true}});
    else
        guideSkel.Play(mod, true);  // Hiding the bubble has stopped the model.
}

// ---- the hand -------------------------------------------------------------------------------------------------------

void TutorialDrag::Begin(Vec2 start, Vec2 end) {
    looping.End();
    from = start;
    to = end;
    followed = nullptr;
    // Each new hint forgets the range, so HideOnTouch must be called after ShowTap or ShowDrag.
    touchRange.reset();
    isClick = false;
    cursorRoot.SetPosition(Vec2(0, 0));
    cursorRoot.Show();
    route.Show(IsDrag());
    node.SetActive(true);
    Place();
}

void TutorialDrag::ShowTap(Vec2 position) {
    Begin(position, position);
    tutorialAnim.Restart("Tab");
}

void TutorialDrag::ShowTap(Node& target, Vec2 offset) {
    ShowTap(target.WorldCenter() + offset);
    followed = target;
    followOffset = offset;
}

void TutorialDrag::ShowDrag(Vec2 start, Vec2 end, RealSeconds duration) {
    Begin(start, end);
    if (IsDrag())
        looping.Start(DragProcess(duration));
    else
        tutorialAnim.Restart("Tab");
}

void TutorialDrag::Place() {
    if (followed) {
        from = to = followed->WorldCenter() + followOffset;
        // Only the hand hides with its target. The node stays active, so Place can show it again.
        cursorRoot.Show(followed->Active());
    }
    // Must come before ToLocal, which measures the end from the node's own place.
    node.SetWorldPosition(from);
    Vec2 way = node.ToLocal(to);
    route.SetWidth(glm::length(way));
    route.SetRotation(Degrees(way));

    // The hand reaches in from the lower right, unless it would leave the screen there.
    constexpr float Reach = 190;
    Rect screen = node.Parent()->LocalRect();
    Vec2 at = node.Position();
    // With the right edge at 540, a hand at x = 400 would reach 590, so it is mirrored.
    cursorRoot.SetScale(Vec2(at.x + Reach > screen.Max().x ? -1 : 1, at.y - Reach < screen.min.y ? -1 : 1));
}

// Loops until Begin or OnDisable ends it. One round takes the duration plus four pauses of 0.35 s:
// 2.4 s for a drag of 1 s.
Task<> TutorialDrag::DragProcess(RealSeconds duration) {
    while (true) {
        cursorRoot.SetPosition(Vec2(0, 0));
        tutorialAnim.Play("Idle");
        co_await Delay(TouchDuration);
        tutorialAnim.Play("Drag");
        co_await Delay(TouchDuration);
        co_await Tween::MoveWorld(cursorRoot, to, duration).During(looping);
        co_await Delay(TouchDuration);
        tutorialAnim.Play("Idle");
        co_await Delay(TouchDuration);
    }
}

void TutorialDrag::OnUpdate() {
    if (!touchRange) return;
    const Pointer& pointer = Service<Pointer>();
    auto isNear = [&](Vec2 point) { return glm::distance(pointer.World(), point) <= *touchRange; };
    if (pointer.WentDown())
        isClick = isNear(from);
    else if (pointer.WentUp() && std::exchange(isClick, false) && isNear(to))
        Hide();
}

// ---- the skip gesture -----------------------------------------------------------------------------------------------

void GlobalTouchListener::OnEnable() {
    listening = EventManager::Of(GlobalSignal::Event_Tutorial_Step_Ok).Subscribe([this] { touchCount = 0; });
}

void GlobalTouchListener::OnPointerDown(const PointerEvent& event) {
    constexpr float SameSpot = 100, LowestY = 500;  // In units of layouts.
    constexpr int Repeats = 11;
    const Vec2 at = event.position / Service<Screen>().Unit();
    // Compares with the previous press, not the first. A press at a new spot only sets touchCount
    // to 0, and the eleven after it reach Repeats. A press near the last one but too low neither
    // counts nor resets.
    const float moved = glm::distance(std::exchange(touchPosition, at), at);
    if (moved > SameSpot || !node.GetBelow<TutorialDrag>()->Running()) {
        touchCount = 0;
    } else if (at.y > LowestY && ++touchCount == Repeats) {
        touchCount = 0;
        EventManager::emit(GlobalSignal::Event_SkipTutorial_1);
    }
}
