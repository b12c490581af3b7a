// An editable text field. It draws its own text; its background is an image on the same node.
#pragma once

#include "Engine/Ui/Keyboard.h"
#include "Engine/Ui/Label.h"
#include "Engine/Ui/Pointer.h"
#include "Engine/Ui/Wire.h"

class TextInput : public Component {
  public:
    struct Authored {
        std::string text, placeholder;
        int limit = 0;
        bool multiLine = false;
        float size = 36;  // font size
        Color color{0.1f, 0.1f, 0.15f, 1};
        TextAlign align = TextAlign::Left;
        std::array<float, 4> padding{24, 12, 24, 12};  // left, top, right, bottom
        Wire change, submit;
    };
    TextInput();
    void Apply(const Authored& authored);

    const std::string& Text() const { return text; }
    void SetText(std::string_view value);  // applies `limit` but not `accepts`
    const std::string& Placeholder() const { return hint.Text(); }
    void SetPlaceholder(std::string value) { hint.SetText(std::move(value)); }

    int limit = 0;  // in UTF-16 units; 0 means 10,000
    bool multiLine = false;
    // Optional filter: whether a typed character may be added to the text.
    std::function<bool(std::string_view text, std::string_view character)> accepts;

    Event<> changed;    // by the player or by code
    Event<> submitted;  // Enter in a single-line field
    Wire change, submit;

    bool Focused() const { return Service<Keyboard>().Focused() == this; }
    void Focus() { Service<Keyboard>().Focus(this); }
    void Unfocus() {
        if (Focused()) Service<Keyboard>().Focus(nullptr);
    }

    void OnCreate() override;
    void OnUpdate() override;
    void OnLateUpdate() override;
    void OnDisable() override { Unfocus(); }
    void OnPointerClick(const PointerEvent& event) override;

  private:
    friend class Keyboard;
    class Marks;  // draws the caret and the selection
    void Take(Keyboard::Key key, bool selecting);
    void Take(std::string_view typed);
    void Compose(std::string unfinished);
    void FocusChanged();

    void Insert(std::string_view typed);  // replaces the selection, subject to `limit` and `accepts`
    void MoveTo(size_t place, bool selecting);
    void Changed();
    void Place();
    void Follow();  // keeps the caret in view
    size_t First() const { return std::min(caret, anchor); }
    size_t Last() const { return std::max(caret, anchor); }

    Node& area;
    Label& hint;
    Marks& marks;
    Label& label;
    std::string text, composition;
    size_t caret = 0, anchor = 0;  // byte offsets; the selection lies between them
    RealSeconds touched;           // when the caret's blinking restarted
};
