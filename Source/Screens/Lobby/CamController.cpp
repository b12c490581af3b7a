#include "Screens/Lobby/CamController.h"

#include "Engine/Draw/Canvas.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/DataHelper.h"
#include "Framework/Ui/WaitNetworkPopup.h"

REGISTER_COMPONENT(CamController);

namespace {

constexpr float RestingSpeed = 0.01f;  // In world units per frame.
constexpr float Notch = 3;             // In world units, for each notch of the wheel.
constexpr float DragThreshold = 20;    // In units of layouts. A shorter drag is still a tap on the road.

bool IsBlock(const Pointer& pointer) {
    const Ref<Node>& hit = pointer.Last().hit;
    const bool isBeside = !Service<Screen>().SafeArea().Contains(pointer.Position());  // The window may be wider.
    return isBeside || WaitNetworkPopup::IsWaiting() || (hit && hit->GetAbove<Canvas>());
}

}  // namespace

// A vertical gradient, drawn as opaque bands. Without a graphics card that is many times faster than a stretched
// sprite.
class SkyGradient final : public Graphic {
  public:
    struct Authored {
        std::vector<Color> colors;  // From the top.
        Sorting sorting;
    };
    SkyGradient() { catchesHits = false; }
    void Apply(const Authored& values) { authored = values; }
    const Sorting* OwnSorting() const override { return &authored.sorting; }

    void Draw(Painter& painter) override {
        constexpr int Bands = 160;
        const auto& colors = authored.colors;
        if (colors.size() < 2) return;
        const Rect area = node.LocalRect();
        const float height = area.size.y / Bands;
        for (int band = 0; band < Bands; ++band) {
            float place = (static_cast<float>(band) + 0.5f) / Bands * static_cast<float>(colors.size() - 1);
            const Color &from = colors[static_cast<size_t>(place)], &to = colors[static_cast<size_t>(place) + 1];
            float part = glm::fract(place);
            Color mixed{std::lerp(from.r, to.r, part), std::lerp(from.g, to.g, part), std::lerp(from.b, to.b, part)};
            // Each band overlaps the next a little, so that rounding leaves no gap.
            float top = area.Max().y - height * static_cast<float>(band), overlap = height * 1.2f;
            painter.Fill({{area.min.x, top - overlap}, {area.size.x, overlap}}, mixed);
        }
    }

  private:
    Authored authored;
};
REGISTER_COMPONENT(SkyGradient);

void CamController::ShowBackground(bool isCommon) {
    scrollAnimator = isCommon ? scrollAnimatorCommon : scrollAnimatorHard;
    scrollAnimatorCommon.node.Show(isCommon);
    scrollAnimatorHard.node.Show(!isCommon);
    Place(PositionY());
}

void CamController::SetPositionY(float y) { Place(std::clamp(y, authored.startY, authored.endY)); }

void CamController::MoveTo(float y, GameSeconds duration) {
    glide.Kill();
    movedPositionY = 0;
    glide = Tween::Number(this, PositionY(), y, duration, [this](float height) { Place(height); });
    glide.OnDone([this] { IsDisable = false; });
}

void CamController::Place(float y) {
    node.SetPosition(Vec2(node.Position().x, y));
    if (!scrollAnimator) return;
    scrollAnimator->speed = 0;
    scrollAnimator->Play("ScrollUp", glm::fract(y / authored.loopCount));
    scrollAnimator->Advance(0);
}

void CamController::OnUpdate() {
    if (Service<DataHelper>().isMuteTouch) return;
    if (followTarget) {
        if (float y = followTarget->WorldPosition().y; y > PositionY()) SetPositionY(y);
        return;
    }
    const Pointer& pointer = Service<Pointer>();
    const float wheel = pointer.Wheel();
    if (IsDisable || IsDisableScene || (!pointer.WentDown() && wheel == 0)) return Drag();
    if (IsBlock(pointer)) return;
    glide.Kill();
    if (wheel != 0) {
        movedPositionY = 0;
        return SetPositionY(PositionY() + wheel * Notch);
    }
    startDownY = pointer.World().y;
    isClick = true;
}

void CamController::Drag() {
    Pointer& pointer = Service<Pointer>();
    isClick = isClick && pointer.Held();
    if (isClick) {
        movedPositionY = pointer.World().y - startDownY;
        // The road moves with the pointer, so a drag that began on a marker would also end on it, as a tap.
        if (pointer.Travel() > DragThreshold) pointer.TakeOver(node);
    } else if (std::abs(movedPositionY) > RestingSpeed) {
        movedPositionY *= 1 - std::min(static_cast<float>(Loop().GameDelta().value) * authored.dragPower, 1.0f);
    } else {
        return;
    }
    SetPositionY(PositionY() - movedPositionY);
}
