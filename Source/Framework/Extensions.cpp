#include "Framework/Extensions.h"

#include <cmath>

#include "Engine/Draw/Screen.h"
#include "Engine/Draw/Text.h"
#include "Engine/Ui/LayoutGroup.h"

std::string ToColorText(std::string_view text, const Color& color) {
    return fmt::format("<color=#{}>{}</color>", color.Html(), TextBlock::Escape(text));
}

Color InterpolateColor(std::span<const Color> colors, float amount) {
    if (!(amount > 0)) return colors.front();
    if (amount >= 1) return colors.back();
    float place = static_cast<float>(colors.size() - 1) * amount;
    auto index = static_cast<size_t>(place);
    return Lerp(colors[index], colors[index + 1], place - static_cast<float>(index));
}

float GetDirToRot(Vec2 direction, float degree) { return std::atan2(direction.y, direction.x) * 180 / Pi + degree; }
float GetLook(const Node& node, Vec2 position, float degree) { return GetDirToRot(position - Vec2(node.WorldPosition()), degree); }
void LookAt2D(Node& node, Vec2 direction, float degree) { node.SetWorldRotation(GetDirToRot(direction, degree)); }

Vec2 Parabola2D(Vec2 start, Vec2 end, float height, float t) {
    return Lerp(start, end, std::clamp(t, 0.0f, 1.0f)) + Vec2(0, 4 * height * t * (1 - t));
}

float GetCellY(const Grid& grid, const Node& content, int index) {
    if (grid.columns <= 0) return 0;
    float y = (grid.cell.y + grid.spacing.y) * static_cast<float>(index / grid.columns);
    return std::clamp(y, 0.0f, content.Size().y + grid.padding.top + grid.padding.bottom);
}

bool IsPadSize() {
    const auto& screen = Service<Screen>();
    float shape = static_cast<float>(screen.Width()) / static_cast<float>(screen.Height());
    return shape > 0.65f && shape < 0.78f;
}
