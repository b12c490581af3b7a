/*
 * Hands queued key presses, typed text and compositions, in order, to the focused text input.
 * Without one, key presses become bits of `down`, which WentDown() accepts only in the same frame,
 * and text is dropped. Focus and caret changes go to SDL once its video is initialised.
 */
#include "Engine/Ui/Keyboard.h"

#include <SDL.h>

#include "Engine/Draw/Screen.h"
#include "Engine/Ui/TextInput.h"

Keyboard::Keyboard() { updating = Loop().On(Phase::Early, Action<>(this, &Keyboard::Update)); }

void Keyboard::Update() {
    down = 0;
    frame = Loop().Frame();
    // The queue is emptied first, so a step added while this loop runs waits for the next frame
    // and can't disturb the iteration.
    for (const auto& step : std::exchange(steps, {})) {
        Ref<TextInput> input = focused;
        const auto* stroke = std::get_if<Stroke>(&step);
        // The back key only leaves a text, but with an empty field it closes the screen at once.
        if (stroke && stroke->key == Key::Back && input && input->text.empty() && input->composition.empty()) {
            input->Unfocus();
            input = nullptr;
        }
        if (stroke && input)
            input->Take(stroke->key, stroke->selecting);
        else if (stroke)
            down |= 1u << static_cast<int>(stroke->key);
        else if (!input)
            continue;
        else if (const auto* text = std::get_if<std::string>(&step))
            input->Take(*text);
        else
            input->Compose(std::get<Composition>(step).text);
    }
}

static bool HasWindow() { return SDL_WasInit(SDL_INIT_VIDEO) != 0; }

void Keyboard::Focus(TextInput* input) {
    if (focused == input) return;
    // Both inputs are told after the switch, so that Focused() already returns the new one.
    Ref<TextInput> before = std::exchange(focused, input);
    if (before) before->FocusChanged();
    if (input) input->FocusChanged();
    if (!HasWindow()) return;
    if (focused)
        SDL_StartTextInput();  // a phone opens its keyboard
    else
        SDL_StopTextInput();
}

void Keyboard::ShowInputAt(const Rect& caret) {
    if (!HasWindow()) return;
    const auto& screen = Service<Screen>();
    Vec2 low = screen.ToWindow(caret.min), high = screen.ToWindow(caret.Max());
    // Window y grows downwards, so the caret's lower edge has the larger y.
    Rect now{{low.x, high.y}, {high.x - low.x, low.y - high.y}};
    if (std::exchange(shownAt, now) == now) return;
    SDL_Rect area{static_cast<int>(now.min.x), static_cast<int>(now.min.y), static_cast<int>(now.size.x),
                  static_cast<int>(now.size.y)};
    SDL_SetTextInputRect(&area);
}
