// The battlefield: two boards with their cells, the paths of the monsters, gates. A layout of "GameMode/" holds it. The
// first path, board and hunt board are always those of the player before the screen, the last ones the other's.
#pragma once

#include <array>
#include <vector>

#include "Engine/Scene/Node.h"

class BoardObject;

class PathObject final : public Component {  // walked round and round
  public:
    struct Authored { std::vector<Vec2> points; std::vector<int> startPathIndices; };
    void Apply(const Authored& authored);

    float Length() const { return length; }
    Vec2 GetPosition(float amount) const;          // at a part of the whole way, beyond 1 in the next round
    Vec2 GetPositionPercent(int step) const;       // a hundredth of it, from a table
    const std::vector<int>& StartPathIndices() const { return starts; }

  private:
    struct Segment { Vec2 start, direction; float length; };
    std::vector<Segment> segments;
    std::array<Vec2, 100> cache{};
    std::vector<int> starts;
    float length = 0;
};

class MapObject final : public Component {
  public:
    const std::vector<PathObject*>& Paths() const { return paths; }
    const std::vector<BoardObject*>& Boards() const { return boards; }
    const std::vector<BoardObject*>& HuntBoards() const { return huntBoards; }
    PathObject* HuntPath() const { return huntPath; }
    void ShowHunt(bool on) { Show("hunt", on); }            // with its board and path
    void ShowClearHunt(bool on) { Show("clearHunt", on); }  // nobody is there to be hunted

    void ShowGate();
    void HideGate();
    void ShowGateBubble(int seconds);
    void HideGateBubble();

    void OnCreate() override;

    struct Authored {};
    void Apply(const Authored&) {}

  private:
    void Show(std::string_view child, bool on);
    void EachGate(void (*act)(Node& gate));

    std::vector<PathObject*> paths;
    std::vector<BoardObject*> boards, huntBoards;
    PathObject* huntPath = nullptr;
};
