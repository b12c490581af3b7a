// The battlefield, built from a layout in "GameMode/": boards, monster paths and gates. The first path, board and hunt
// board belong to the local player, the last ones to the other player.
#pragma once

#include <array>
#include <vector>

#include "Engine/Draw/Camera.h"

class Animator;
class BoardObject;
class Label;

class PathObject final : public Component {  // A closed loop that monsters walk.
  public:
    struct Authored {
        std::vector<Vec2> points;
        std::vector<int> startPathIndices;
    };
    void Apply(const Authored& authored);

    float Length() const { return length; }
    Vec2 GetPosition(float amount) const;     // `amount` is a fraction of the loop and wraps around.
    Vec2 GetPositionPercent(int step) const;  // The same in hundredths, from a cache.
    Vec2 GetPathPosition(size_t pathNumber) const { return segments.at(pathNumber).start; }  // The start of a segment.
    const std::vector<int>& StartPathIndices() const { return starts; }

  private:
    struct Segment {
        Vec2 start, direction;
        float length;
    };
    std::vector<Segment> segments;
    std::array<Vec2, 100> cache{};
    std::vector<int> starts;
    float length = 0;
};

class GateObject final : public Component {  // The monsters' spawn point. Its child "bubble" shows the countdown.
  public:
    struct Authored {};
    void Apply(const Authored&) {}

    void ShowGate();  // Also shows the countdown.
    void HideGate();
    void TiemRefresh(int seconds);  // 0 hides the countdown.
    void StartWave();

    void OnCreate() override;

  private:
    Animator *animator = nullptr, *bubble = nullptr;
    Label* countdownText = nullptr;
    bool counting = false;
};

class MapObject final : public Component {
  public:
    const std::vector<PathObject*>& Paths() const { return paths; }
    const std::vector<BoardObject*>& Boards() const { return boards; }
    const std::vector<BoardObject*>& HuntBoards() const { return huntBoards; }
    PathObject* HuntPath() const { return huntPath; }
    Camera* HuntCamera() const { return node.GetBelow<Camera>(); }  // Inactive; the hunt popup draws its view.
    void ShowHunt(bool on) { Show("hunt", on); }                    // Includes its board and path.
    void ShowClearHunt(bool on) { Show("clearHunt", on); }          // Shown while there is nothing to hunt.

    void ShowGate() {
        for (GateObject* gate : gates) gate->ShowGate();
    }
    void HideGate() {
        for (GateObject* gate : gates) gate->HideGate();
    }
    void ShowGateBubble(int seconds) {
        for (GateObject* gate : gates) gate->TiemRefresh(seconds);
    }
    void HideGateBubble() {
        for (GateObject* gate : gates) gate->StartWave();
    }

    void OnCreate() override;

    struct Authored {};
    void Apply(const Authored&) {}

  private:
    void Show(std::string_view child, bool on);

    std::vector<PathObject*> paths;
    std::vector<BoardObject*> boards, huntBoards;
    std::vector<GateObject*> gates;
    PathObject* huntPath = nullptr;
};
