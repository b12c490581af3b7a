// The battlefield: two boards with their cells, the paths of the monsters, gates. A layout of "GameMode/" holds it. The
// first path, board and hunt board are always those of the player before the screen, the last ones the other's.
#pragma once

#include <array>
#include <vector>

#include "Engine/Draw/Camera.h"

class Animator;
class BoardObject;
class Label;

class PathObject final : public Component {  // walked round and round
  public:
    struct Authored {
        std::vector<Vec2> points;
        std::vector<int> startPathIndices;
    };
    void Apply(const Authored& authored);

    float Length() const { return length; }
    Vec2 GetPosition(float amount) const;     // at a part of the whole way, beyond 1 in the next round
    Vec2 GetPositionPercent(int step) const;  // a hundredth of it, from a table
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

class GateObject final : public Component {  // where monsters come from; its child "bubble" counts down to them
  public:
    struct Authored {};
    void Apply(const Authored&) {}

    void ShowGate();  // with its clock
    void HideGate();
    void TiemRefresh(int seconds);  // at 0 the clock goes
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
    Camera* HuntCamera() const { return node.GetBelow<Camera>(); }  // off, until the hunt's popup makes room for it
    void ShowHunt(bool on) { Show("hunt", on); }                    // with its board and path
    void ShowClearHunt(bool on) { Show("clearHunt", on); }          // nobody is there to be hunted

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
