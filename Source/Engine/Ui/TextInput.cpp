/*
 * Edits UTF-8 text with a caret, a selection and an input method's unfinished composition. Typing,
 * pasting and deleting go through Insert(), and code's changes through SetText(); both end in
 * Changed(), which lays the text out before it tells the listeners. Place() shows the text with
 * the composition in it, and Follow() then shifts the text node inside the masked area until the
 * caret is visible. The composition stays out of the text until Take() receives the finished
 * characters.
 */
#include "Engine/Ui/TextInput.h"

#include "Engine/Device.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Utf8.h"

REGISTER_COMPONENT(TextInput);

namespace {
constexpr size_t Most = 10'000;
constexpr float CaretWidth = 4;
constexpr Node::Frame Filling{.anchorMin = {0, 0}, .anchorMax = {1, 1}, .pivot = {0, 1}};

Node& AddFilling(Node& parent, std::string name) {
    Node& made = parent.AddChild(std::move(name));
    made.SetFrame(Filling);
    return made;
}
}  // namespace

class TextInput::Marks final : public Graphic {
  public:
    explicit Marks(const TextInput& input) : input(input) { catchesHits = false; }

    void Draw(Painter& painter) override {
        if (!input.Focused()) return;
        const Label& label = input.label;
        Rect from = label.CaretAt(input.First()), to = label.CaretAt(input.Last()), available = node.LocalRect();
        Color marked = Color::Rgb(0x3193F5, 0.35f);
        // The same height means a selection within one line, or none, which gives a fill of zero
        // width.
        if (from.min.y == to.min.y) {
            painter.Fill({from.min, {to.min.x - from.min.x, from.size.y}}, marked);
        } else {  // the rest of the first line, the whole lines, the start of the last
            painter.Fill({from.min, {available.Max().x - from.min.x, from.size.y}}, marked);
            // Y grows upwards, so this block reaches from the top of the last line to the bottom
            // of the first. Its height is zero if the two lines are adjacent.
            painter.Fill({{available.min.x, to.Max().y}, {available.size.x, from.min.y - to.Max().y}}, marked);
            painter.Fill({{available.min.x, to.min.y}, {to.min.x - available.min.x, to.size.y}}, marked);
        }
        // The caret shows for the first half of each second since the last touch, so it is visible
        // right after a move or an edit.
        double blinking = (Loop().RealTime() - input.touched).value;
        if (blinking - std::floor(blinking) > 0.5) return;
        Rect caret = label.CaretAt(input.caret + input.composition.size());
        painter.Fill({caret.min, {CaretWidth, caret.size.y}}, label.color);
    }

  private:
    const TextInput& input;
};

// Each initializer uses a member built before it, so the order of the fields in the class matters.
// The marks and the label share one node, so scrolling moves them together.
TextInput::TextInput()
    : area(AddFilling(node, "area")),
      hint(AddFilling(area, "placeholder").Add<Label>()),
      marks(AddFilling(area, "text").Add<Marks>(*this)),
      label(marks.node.Add<Label>()) {
    area.Add<Mask>();
    hint.catchesHits = label.catchesHits = false;
    hint.fit = Label::Fit::Cut;
}

void TextInput::Apply(const Authored& authored) {
    limit = authored.limit;
    multiLine = authored.multiLine;
    change = authored.change;
    submit = authored.submit;
    auto [left, top, right, bottom] = authored.padding;
    Node::Frame frame = Filling;
    frame.position = {left, -top};
    // The anchors span the parent, so the size is a difference from the parent's: padding of 24 on
    // the left and right gives -48.
    frame.size = {-left - right, -top - bottom};
    area.SetFrame(frame);
    for (Label* part : {&hint, &label}) {
        part->size = authored.size;
        part->align = authored.align;
        part->color = authored.color;
        part->wrap = multiLine;
        part->vertical = multiLine ? Label::Vertical::Top : Label::Vertical::Middle;
    }
    hint.color = authored.color.Fade(0.5f);
    SetPlaceholder(authored.placeholder);
    // Set directly, so no listener hears of it; OnCreate() places the caret and shows the text.
    text = authored.text;
}

void TextInput::OnCreate() {
    if (!node.Get<Graphic>()) node.Add<ClickArea>();
    MoveTo(text.size(), false);
    Place();
}

// ---- the text -------------------------------------------------------------------------------------------------------

void TextInput::SetText(std::string_view value) {
    // Cuts only between characters. With a limit of 3, two letters and an emoji of 2 units would
    // make 4, so just the letters stay.
    size_t end = 0, most = limit > 0 ? static_cast<size_t>(limit) : Most;
    for (size_t next = 0, units = 0; end < value.size(); end = next) {
        next = Utf8::Next(value, end);
        units += Utf8::Utf16Length(value.substr(end, next - end));
        if (units > most) break;
    }
    value = value.substr(0, end);
    composition.clear();
    if (text == value) return;
    text = value;
    MoveTo(text.size(), false);
    Changed();
}

// Erases the selection first, so an empty string serves as a delete. Typing the same characters
// over a selection leaves the text equal and raises nothing.
void TextInput::Insert(std::string_view typed) {
    std::string before = text;
    text.erase(First(), Last() - First());
    caret = anchor = First();
    size_t units = Utf8::Utf16Length(text), most = limit > 0 ? static_cast<size_t>(limit) : Most;
    for (size_t at = 0, next = 0; at < typed.size(); at = next) {
        next = Utf8::Next(typed, at);
        std::string_view character = typed.substr(at, next - at);
        auto code = static_cast<unsigned char>(character[0]);
        // The first byte is enough, because the bytes of longer UTF-8 characters are all 0x80 or
        // more.
        if ((code < 0x20 && !(code == '\n' && multiLine)) || code == 0x7F) continue;
        size_t more = Utf8::Utf16Length(character);
        if (units + more > most) break;
        // The filter sees the text as built so far, including earlier characters of the same
        // paste. A refused character is skipped, while one over the limit ends the loop.
        if (accepts && !accepts(text, character)) continue;
        text.insert(caret, character);
        units += more;
        caret = anchor = caret + character.size();
    }
    if (text != before) Changed();
}

void TextInput::Changed() {
    Place();
    // Detects whether the wire's receiver destroyed the field.
    Ref<TextInput> self = this;
    change.Call(node, '"' + text + '"');
    if (self) changed();
}

void TextInput::MoveTo(size_t place, bool selecting) {
    caret = std::min(place, text.size());
    // While selecting, the anchor stays and the selection grows or shrinks from it.
    if (!selecting) anchor = caret;
    touched = Loop().RealTime();
}

void TextInput::Place() {
    std::string shown = text;
    if (!composition.empty()) shown.insert(caret, composition);
    hint.node.SetActive(shown.empty());
    label.SetText(std::move(shown));
    // Follow() scrolls a focused text, so it may overflow; otherwise it is cut to fit.
    label.fit = Focused() ? Label::Fit::Overflow : Label::Fit::Cut;
    touched = Loop().RealTime();
    Follow();
}

void TextInput::Follow() {
    // Without focus this stays zero, which scrolls the text back to its start.
    Vec2 at{0, 0}, available = area.Size();
    if (Focused()) {
        at = marks.node.AnchoredPosition();
        Rect mark = label.CaretAt(caret + composition.size());
        Vec2 free = available - label.PreferredSize() - Vec2(CaretWidth, 0);  // a long text leaves no gap at its end
        at.x = std::min(0.0f, std::max(at.x, free.x));
        // In an area 200 wide, a text 300 wide may shift between -104 and 0. A caret at 300 then
        // allows -300 to -104, so the text moves to -104 and the caret just fits.
        at.x = std::clamp(at.x, -mark.min.x, std::max(-mark.min.x, available.x - CaretWidth - mark.min.x));
        if (multiLine) {
            at.y = std::max(0.0f, std::min(at.y, -free.y));
            // The same for the caret's line, with y upwards. In an area 100 high, a line from -160
            // to -120 needs a shift of 60 to 120.
            at.y = std::clamp(at.y, std::min(-mark.Max().y, -available.y - mark.min.y), -mark.Max().y);
        }
    }
    if (at != marks.node.AnchoredPosition()) marks.node.SetAnchoredPosition(at);
}

// ---- keys -----------------------------------------------------------------------------------------------------------

void TextInput::Take(std::string_view typed) {
    composition.clear();
    Insert(typed);
    // Insert() lays out only a changed text, but the cleared composition must vanish in any case.
    Place();
}

void TextInput::Compose(std::string unfinished) {
    // The first unfinished character replaces the selection, as a typed one would.
    if (!unfinished.empty() && First() != Last()) Insert("");
    composition = std::move(unfinished);
    Place();
}

void TextInput::Take(Keyboard::Key key, bool selecting) {
    using Key = Keyboard::Key;
    if (!composition.empty() && key != Key::Back) return;  // the input method handles the key
    bool marked = First() != Last();
    Rect line = label.CaretAt(caret);
    // A place some lines above the caret's, or below for negative numbers. Home and End stay on
    // the line and pass an x far outside it.
    auto beside = [&](float x, float lines) { return label.IndexAt({x, line.Center().y + lines * line.size.y}); };
    switch (key) {
        case Key::Back: return Unfocus();
        // Without Shift, an arrow collapses the selection: from 2 to 5, Left goes to 2 and Right
        // to 5.
        case Key::Left: return MoveTo(marked && !selecting ? First() : label.Step(caret, -1), selecting);
        case Key::Right: return MoveTo(marked && !selecting ? Last() : label.Step(caret, 1), selecting);
        case Key::Up: return MoveTo(beside(line.min.x, 1), selecting);
        case Key::Down: return MoveTo(beside(line.min.x, -1), selecting);
        case Key::Home: return MoveTo(beside(-1e5f, 0), selecting);
        case Key::End: return MoveTo(beside(1e5f, 0), selecting);
        case Key::All: anchor = 0; return MoveTo(text.size(), true);
        case Key::Backspace:
            // Selects one character, which Insert() then erases.
            if (!marked) anchor = label.Step(caret, -1);
            return Insert("");
        case Key::Delete:
            if (!marked) anchor = label.Step(caret, 1);
            return Insert("");
        case Key::Copy:
        case Key::Cut:
            if (marked) Service<Device>().SetClipboard(text.substr(First(), Last() - First()));
            return key == Key::Cut ? Insert("") : void();
        // Pasted text passes the same checks as typing, so a single-line field drops its line
        // breaks.
        case Key::Paste: return Take(Service<Device>().Clipboard());
        case Key::Enter: break;
    }
    if (multiLine) return Insert("\n");
    Unfocus();  // first, because a listener may focus it again
    Ref<TextInput> self = this;
    submit.Call(node);
    if (self) submitted();
}

// ---- focus ----------------------------------------------------------------------------------------------------------

void TextInput::FocusChanged() {
    composition.clear();
    MoveTo(text.size(), false);
    Place();
}

void TextInput::OnPointerClick(const PointerEvent& event) {
    Focus();
    // After Focus(), because FocusChanged() puts the caret at the end.
    MoveTo(label.IndexAt(label.node.ToLocal(event.world)), false);
}

void TextInput::OnUpdate() {
    if (!Focused()) return;
    const auto& pointer = Service<Pointer>();
    const bool isTapElsewhere = pointer.WentDown() && !(pointer.Last().hit && pointer.Last().hit->IsBelow(node));
    const bool isClosing = !Interactable(node);  // Its screen fades out.
    if (isTapElsewhere || isClosing) Unfocus();
}

void TextInput::OnLateUpdate() {
    const Camera* camera = Focused() ? Service<Stage>().MainCamera.Get() : nullptr;
    if (!camera) return;
    // Again in each focused frame, since the area's size can change without an edit.
    Follow();
    Rect mark = label.CaretAt(caret);
    const Affine& world = label.node.World();
    Vec2 low = camera->ToScreen(world.Apply(mark.min)), high = camera->ToScreen(world.Apply(mark.Max()));
    Service<Keyboard>().ShowInputAt({low, high - low});
}
