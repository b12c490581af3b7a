/*
 * Holds the parts of a battle map: looped paths that are sampled by fraction, gates that animate
 * the countdown and start of a wave, and the map that collects both together with the boards.
 * Apply() cuts a path into segments and then caches 100 positions, so GetPositionPercent() is a
 * plain lookup. A gate's counting flag links its calls: ShowGate() sets it, StartWave() clears it,
 * and HideGate() reads it.
 */
#include "Battle/Field/Map.h"

#include "Battle/Field/Board.h"
#include "Engine/Motion/Animator.h"
#include "Engine/Ui/Label.h"

// ---- path -----------------------------------------------------------------------------------------------------------

void PathObject::Apply(const Authored& authored) {
    segments.clear();
    length = 0;
    const auto& points = authored.points;
    for (size_t i = 0; i < points.size(); ++i) {  // The path is a closed loop.
        Vec2 start = points[i], delta = points[(i + 1) % points.size()] - start;
        float part = glm::length(delta);
        // Two equal neighbouring points have no direction, and dividing by their zero length would
        // spoil the segment.
        if (part <= 0) continue;
        segments.push_back({start, delta / part, part});
        length += part;
    }
    starts = authored.startPathIndices;
    // This must follow the loop above, because GetPosition() reads the finished segments and the
    // total length.
    for (int i = 0; i < 100; ++i) cache[static_cast<size_t>(i)] = GetPosition(static_cast<float>(i) / 100);
}

Vec2 PathObject::GetPosition(float amount) const {
    if (segments.empty()) return {0, 0};
    // Only the fraction counts, so 1.25 and -0.75 both mean a quarter of the way round.
    float rest = (amount - std::floor(amount)) * length;
    for (const Segment& segment : segments) {
        if (rest <= segment.length) return segment.start + segment.direction * rest;
        rest -= segment.length;
    }
    // Rounding can leave a tiny rest after the last segment. The loop closes at its first point,
    // so that is the place.
    return segments.front().start;
}

// The second remainder brings negative steps into range: -1 becomes 99, and 100 becomes 0.
Vec2 PathObject::GetPositionPercent(int step) const { return cache[static_cast<size_t>((step % 100 + 100) % 100)]; }

REGISTER_COMPONENT(PathObject);

// ---- gate -----------------------------------------------------------------------------------------------------------

void GateObject::OnCreate() {
    animator = node.Get<Animator>();
    bubble = node.Find("bubble")->Get<Animator>();
    countdownText = bubble->node.GetBelow<Label>();
}

void GateObject::ShowGate() {
    counting = true;
    node.SetActive(true);
    animator->Play("Show");
    bubble->node.SetActive(true);
    bubble->Restart("Show");
}

void GateObject::HideGate() {
    animator->Set("waveStart", 0);
    if (!counting) animator->Play("Hide");  // Otherwise the next wave is already counting down.
}

void GateObject::TiemRefresh(int seconds) {
    countdownText->Set("{0}", seconds);
    if (seconds == 0) bubble->Play("Hide");
}

void GateObject::StartWave() {
    counting = false;
    bubble->Play("Hide");
    animator->Set("waveStart", 1);
}

REGISTER_COMPONENT(GateObject);

// ---- map ------------------------------------------------------------------------------------------------------------

void MapObject::OnCreate() {
    for (auto* path : node.GetAllBelow<PathObject>()) {
        if (path->node.name == "huntPath")
            huntPath = path;
        else
            paths.push_back(path);
    }
    for (auto* board : node.GetAllBelow<BoardObject>()) {
        auto& list = board->IsHunt() ? huntBoards : boards;
        // Hunt boards and the others are numbered separately, each from 0, so an index is only
        // unique within its own list.
        board->BoardIndex = static_cast<int>(list.size());
        list.push_back(board);
    }
    gates = node.GetAllBelow<GateObject>();
    if (boards.empty() || paths.empty()) throw std::runtime_error("the map " + node.name + " has no board or no path");
}

void MapObject::Show(std::string_view child, bool on) {
    if (Node* found = node.FindBelow(child)) found->SetActive(on);
}

REGISTER_COMPONENT(MapObject);
