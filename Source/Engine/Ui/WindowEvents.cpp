#include "Engine/Ui/WindowEvents.h"

#include <SDL.h>

#include "Engine/Draw/Screen.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Keyboard.h"
#include "Engine/Ui/Pointer.h"

WindowEvents::WindowEvents() {
    SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");  // or unfinished input comes in pieces of 31 bytes
    pumping = Loop().On(
        Phase::Early,
        [this] {
            for (SDL_Event event; SDL_PollEvent(&event);) Take(event);
            CheckButton();
        },
        2000);  // before every hook that reads input
    Service<Pointer>();
    Service<Keyboard>();
    SDL_StopTextInput();  // until a text input is focused
}

static Vec2 ToPixels(const auto& mouse) { return Service<Screen>().FromWindow(Vec2(mouse.x, mouse.y)); }

static std::optional<Keyboard::Key> KeyOf(const SDL_Keysym& key) {
    using Key = Keyboard::Key;
    bool command = key.mod & (KMOD_CTRL | KMOD_GUI);
    switch (key.sym) {
        case SDLK_ESCAPE:
        case SDLK_AC_BACK: return Key::Back;
        case SDLK_RETURN:
        case SDLK_KP_ENTER: return Key::Enter;
        case SDLK_BACKSPACE: return Key::Backspace;
        case SDLK_DELETE: return Key::Delete;
        case SDLK_LEFT: return Key::Left;
        case SDLK_RIGHT: return Key::Right;
        case SDLK_UP: return Key::Up;
        case SDLK_DOWN: return Key::Down;
        case SDLK_HOME: return Key::Home;
        case SDLK_END: return Key::End;
        case SDLK_a: return command ? std::optional(Key::All) : std::nullopt;
        case SDLK_c: return command ? std::optional(Key::Copy) : std::nullopt;
        case SDLK_x: return command ? std::optional(Key::Cut) : std::nullopt;
        case SDLK_v: return command ? std::optional(Key::Paste) : std::nullopt;
        default: return {};
    }
}

void WindowEvents::Pause(bool value) {
    if (std::exchange(paused, value) == value) return;  // phones send the event twice
    if (paused) Service<Pointer>().Cancel();
    Service<Stage>().AppPause(paused);
}

// A finger arrives as the left mouse button, but the desktop doesn't count it as one.
static bool IsTouched() {
    for (int i = SDL_GetNumTouchDevices(); i-- > 0;) {
        if (SDL_GetNumTouchFingers(SDL_GetTouchDevice(i)) > 0) return true;
    }
    return false;
}

static bool IsButtonDown() { return SDL_GetGlobalMouseState(nullptr, nullptr) & SDL_BUTTON_LMASK; }

// If another window gets the focus during a press, as with Alt+Tab, SDL misses a release outside this window, and also
// the next press. If that one is in this window, Take() notices it by its first movement, or by its release.
void WindowEvents::CheckButton() {
    SDL_Window* window = SDL_GetMouseFocus();
    const bool isCaptured = window && (SDL_GetWindowFlags(window) & SDL_WINDOW_MOUSE_CAPTURE);
    if (!pressed || isCaptured || IsTouched() || IsButtonDown()) return;
    pressed = false;
    Service<Pointer>().Cancel();
}

void WindowEvents::Take(const SDL_Event& event) {
    auto& pointer = Service<Pointer>();
    auto& keyboard = Service<Keyboard>();
    auto& stage = Service<Stage>();
    switch (event.type) {  // the first finger arrives as the left mouse button; others are ignored
        case SDL_MOUSEBUTTONDOWN:
            if (event.button.button != SDL_BUTTON_LEFT) break;
            pressed = true;
            pointer.Press(ToPixels(event.button));
            break;
        case SDL_MOUSEBUTTONUP:
            if (event.button.button != SDL_BUTTON_LEFT) break;
            if (!std::exchange(pressed, false)) pointer.Press(ToPixels(event.button));  // See CheckButton().
            pointer.Move(ToPixels(event.button));
            pointer.Release();
            break;
        case SDL_MOUSEMOTION:
            if (!pressed && (event.motion.state & SDL_BUTTON_LMASK) && IsButtonDown()) {  // See CheckButton().
                pressed = true;
                pointer.Press(ToPixels(event.motion));
            }
            pointer.Move(ToPixels(event.motion));
            break;
        case SDL_MOUSEWHEEL: pointer.Turn(event.wheel.preciseY); break;

        case SDL_KEYDOWN:
            if (auto key = KeyOf(event.key.keysym); key && (!event.key.repeat || keyboard.Focused())) {
                keyboard.Press(*key, event.key.keysym.mod & KMOD_SHIFT);
            }
            break;
        case SDL_TEXTINPUT: keyboard.Type(event.text.text); break;
        case SDL_TEXTEDITING: keyboard.Compose(event.edit.text); break;
        case SDL_TEXTEDITING_EXT:
            keyboard.Compose(event.editExt.text);
            SDL_free(event.editExt.text);
            break;

        case SDL_WINDOWEVENT:
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) stage.AppFocus(true);
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) stage.AppFocus(false);
            if (event.window.event == SDL_WINDOWEVENT_RESTORED) Pause(false);
            if (event.window.event == SDL_WINDOWEVENT_MINIMIZED) Pause(true);
            break;
        case SDL_APP_WILLENTERBACKGROUND: Pause(true); break;
        case SDL_APP_DIDENTERFOREGROUND: Pause(false); break;
        case SDL_QUIT:
        case SDL_APP_TERMINATING: Loop().Quit(); break;
        default: break;
    }
}
