// Keys that were pressed, for everybody; and what is typed, for the text input that has the focus.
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
        Back,  // of a phone; Escape elsewhere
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

    // in this frame
    bool WentDown(Key key) const { return frame == Loop().Frame() && (down >> static_cast<int>(key) & 1); }

    const Ref<TextInput>& Focused() const { return focused; }  // it takes all keys while it is there
    void Focus(TextInput* input);                              // null: nobody
    void ShowInputAt(const Rect& caret) const;                 // in pixels: where the device's input method may open

    // ---- what the device or a test does; it happens in the next frame
    void Press(Key key, bool selecting = false) { steps.push_back(Stroke{key, selecting}); }
    void Type(std::string text) { steps.push_back(std::move(text)); }
    // an unfinished word of an input method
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
    uint64_t frame = UINT64_MAX;
    uint32_t down = 0;
    Subscription updating;
};
