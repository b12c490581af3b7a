// Keyboard input: key presses for any code that polls them, and typed text for the focused text input.
#pragma once

#include <string>
#include <variant>
#include <vector>

#include "Engine/Geometry.h"
#include "Engine/MainLoop.h"

class TextInput;

class Keyboard {
  public:
    enum class Key : uint8_t {
        Back,  // the phone's back key, or Escape
        Enter,
        Backspace,
        Delete,
        Left,
        Right,
        Up,
        Down,
        Home,
        End,
        All,
        Copy,
        Cut,
        Paste,
    };
    Keyboard();

    // Whether the key was pressed in this frame.
    bool WentDown(Key key) const { return frame == Loop().Frame() && (down >> static_cast<int>(key) & 1); }

    const Ref<TextInput>& Focused() const { return focused; }  // it receives all keys
    void Focus(TextInput* input);                              // null clears the focus
    void ShowInputAt(const Rect& caret);                       // tells the input method where the caret is, in pixels

    // ---- input from the device or a test; it takes effect in the next frame
    void Press(Key key, bool selecting = false) { steps.push_back(Stroke{key, selecting}); }
    void Type(std::string text) { steps.push_back(std::move(text)); }
    // The uncommitted text of an input method.
    void Compose(std::string text) { steps.push_back(Composition{std::move(text)}); }

  private:
    struct Stroke {
        Key key;
        bool selecting;
    };
    struct Composition {
        std::string text;
    };
    void Update();

    std::vector<std::variant<Stroke, std::string, Composition>> steps;
    Ref<TextInput> focused;
    Rect shownAt;  // the caret that the input method knows, in window coordinates
    uint64_t frame = UINT64_MAX;
    uint32_t down = 0;
    Subscription updating;
};
