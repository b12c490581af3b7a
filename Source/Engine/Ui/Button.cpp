/*
 * Turns pointer events into presses and clicks. `down` links a press to its release and drives the
 * shrinking in OnUpdate, while Click runs the layout's call, then the listeners, then the
 * NextClick waiters.
 */
#include "Engine/Ui/Button.h"

#include "Engine/Ui/LastTap.h"

REGISTER_COMPONENT(Button);

void Button::OnCreate() { CatchHits(node); }

void Button::Click() {
    constexpr RealSeconds LongestWait(60);
    const RealSeconds now = Loop().RealTime();
    if (handler && !handler.Finished() && now < handlerStart + LongestWait) return;
    // The call or a listener may destroy the button, so each later step checks again.
    Ref<Button> self = this;
    Task<> started;
    {
        HandlerWatch watch(started);
        click.Call(node);
    }
    if (self) handler = std::move(started), handlerStart = now;
    if (self) clicked();
    // A fresh Completion goes in first, so that the next NextClick waits for another click.
    if (self) std::exchange(next, {}).Set();
}

void Button::OnPointerClick(const PointerEvent&) {
    // The handler may have been faster than the second half of a double tap.
    if (!handler || !handler.Finished() || !Service<LastTap>().IsSecondHalf()) Click();
}

Task<> Button::NextClick() { return next.Wait(); }

void Button::OnPointerDown(const PointerEvent&) {
    if (!Interactable(node)) return;
    down = true;
    pressed();
}

void Button::OnPointerUp(const PointerEvent&) {
    node.SetSwell(1);  // so that a release near the edge still hits it
    if (std::exchange(down, false)) released();
}

void Button::OnUpdate() {
    if (!sinks || (!down && depth == 0)) return;
    constexpr float pixels = 14, seconds = 0.07f;
    float step = static_cast<float>(Loop().RealDelta().value) / seconds;
    depth = std::clamp(depth + (down ? step : -step), 0.0f, 1.0f);
    // A side of 200 shrinks to 0.93; sides under 100 count as 100, which limits the scale to 0.86.
    float longest = std::max({node.Size().x, node.Size().y, 100.0f});
    node.SetSwell(1 - depth * pixels / longest);
}

void Button::OnDisable() {
    if (std::exchange(down, false)) released();
    depth = 0;
    node.SetSwell(1);
}
