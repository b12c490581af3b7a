/*
 * Formats and blends colours, turns directions into angles, resets nodes, measures text and drives
 * labels and animators. The functions keep no state of their own. The colour texts build on ToHex
 * and the angle helpers on GetDirToRot, so a change to either reaches its callers. Several
 * functions clamp odd input or answer it with a neutral value.
 */
#include "Framework/Extensions.h"

#include <cmath>

#include "Engine/Draw/Screen.h"
#include "Engine/Draw/Text.h"
#include "Engine/Log.h"
#include "Engine/Motion/Animator.h"
#include "Engine/Numbers.h"
#include "Engine/Ui/LayoutGroup.h"
#include "Engine/Ui/TextInput.h"
#include "Engine/Utf8.h"

std::string ToHex(const Color& color) {
    auto byte = [](float channel) { return ToWhole<int>(channel * 255) & 0xFF; };
    return fmt::format("{:02X}{:02X}{:02X}{:02X}", byte(color.r), byte(color.g), byte(color.b), byte(color.a));
}

std::string ToHexWithoutAlpha(const Color& color) { return ToHex(color).substr(0, 6); }

std::string ToColorText(std::string_view text, const Color& color) {
    return fmt::format("<color=#{}>{}</color>", ToHex(color), TextBlock::Escape(text));
}

Color InterpolateColor(std::span<const Color> colors, float amount) {
    // Written as a negation so that NaN also gives the first colour. The span must hold at least
    // one colour.
    if (!(amount > 0)) return colors.front();
    if (amount >= 1) return colors.back();
    // Three colours at 0.75 give place 1.5, halfway between the second and the third. As amount is
    // below 1 here, index + 1 stays inside the span.
    float place = static_cast<float>(colors.size() - 1) * amount;
    auto index = static_cast<size_t>(place);
    return Lerp(colors[index], colors[index + 1], place - static_cast<float>(index));
}

float GetDirToRot(Vec2 direction, float degree) { return std::atan2(direction.y, direction.x) * 180 / Pi + degree; }
float GetLook(const Node& node, Vec2 position, float degree) {
    return GetDirToRot(position - Vec2(node.WorldPosition()), degree);
}
void LookAt2D(Node& node, Vec2 direction, float degree) { node.SetWorldRotation(GetDirToRot(direction, degree)); }

Vec2 ToRight(Vec2 direction) {
    float length = glm::length(direction);
    // Dividing by a length near zero would blow up, so such a direction gives zero. (3, 4) gives
    // (-0.8, 0.6).
    return length > 1e-5f ? Vec2(-direction.y, direction.x) / length : Vec2(0);
}

float LimitToNDecimals(float value, int decimals) {
    return ParseNumber<float>(fmt::format("{:.{}f}", value, std::max(0, decimals))).value_or(value);
}

void SetIdentity(Node& node) {
    node.SetPosition(Vec3(0));
    node.SetRotation(0);
    node.SetScale(1);
}

void SetParentAndIdentity(Node& node, Node& parent) {
    node.SetParent(parent, Keep::Local);
    SetIdentity(node);
}

Node& AcquireChild(Node& node, std::string_view path) {
    Node* child = node.Find(path);
    if (!child) return node.AddChild(std::string(path));
    SetParentAndIdentity(*child, node);
    return *child;
}

void SetFullScreen(Node& node) {
    // The pivot is carried over, because the new frame would otherwise reset it.
    node.SetFrame({.anchorMin = {0, 0}, .anchorMax = {1, 1}, .pivot = node.GetFrame().pivot});
    node.SetScale(1);
}

Vec2 Parabola2D(Vec2 start, Vec2 end, float height, float t) {
    // The factor 4 makes the arc peak at exactly height when t is 0.5. With height 2, t = 0.25
    // adds 1.5.
    return Lerp(start, end, std::clamp(t, 0.0f, 1.0f)) + Vec2(0, 4 * height * t * (1 - t));
}

float GetCellY(const Grid& grid, const Node& content, int index) {
    if (grid.columns <= 0) return 0;
    // The integer division gives the row: index 7 in 3 columns is row 2, so a cell of 100 with
    // spacing 10 gives 220.
    float y = (grid.cell.y + grid.spacing.y) * static_cast<float>(index / grid.columns);
    return std::clamp(y, 0.0f, content.Size().y + grid.padding.top + grid.padding.bottom);
}

bool IsPadSize() {
    const auto& screen = Service<Screen>();
    float shape = static_cast<float>(screen.Width()) / static_cast<float>(screen.Height());
    // Width over height, so only portrait screens can match: 3:4 is 0.75 and passes, 9:16 is about
    // 0.56 and fails.
    return shape > 0.65f && shape < 0.78f;
}

std::string TrimString(std::string_view text, int length) {
    if (length < 0) return {};
    // Counts code points, not bytes, so a cut can't split a UTF-8 sequence. The dots come on top
    // of the length.
    std::u32string characters = Utf8::Decode(text);
    if (static_cast<size_t>(length) >= characters.size()) return std::string(text);
    return Utf8::Encode(characters.substr(0, static_cast<size_t>(length))) + "...";
}

void LimitWeight(TextInput& input, int limit) {
    input.accepts = [limit](std::string_view text, std::string_view character) {
        int weight = 0;
        for (std::string_view part : {text, character}) {
            // Characters beyond U+FFFF, such as most emoji, weigh 4. With limit 4, two Chinese
            // characters fit and a third is refused.
            for (char32_t c : Utf8::Decode(part)) weight += c < 0x80 ? 1 : c < 0x10000 ? 2 : 4;
        }
        return weight <= limit;
    };
}

Tween DOCounter(Label& label, int from, int to, Pace time, std::string format) {
    return Tween::Number(&label, 0.0f, 1.0f, time, [&label, from, to, format = std::move(format)](float part) {
        // Interpolates in double, which holds every int exactly, whereas float doesn't above 2^24.
        label.Set(format, std::llround(std::lerp(static_cast<double>(from), static_cast<double>(to), part)));
    });
}

void SetAnimationFrameTo(Animator& animator, std::string_view name, int frame) {
    const Motions::State* state = animator.Find(name);
    if (!state) return Log::Error("Cannot Find Animation: {}", name);
    int frames = RoundToInt(state->frameRate * state->Length());
    if (frame < 1 || frame > frames) return Log::Warning("Invalid frame {}, [1~{}]", frame, frames);
    // Maps frames 1 to N onto 0 to 1: of 30 frames, frame 16 is 15/29. A single frame would divide
    // by zero, so it uses 0.
    animator.Play(name, frames > 1 ? static_cast<float>(frame - 1) / static_cast<float>(frames - 1) : 0);
    animator.speed = 0;
}
