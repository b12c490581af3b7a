// Small things that fly: rewards, hits, level-ups. Each one's way follows from the seed and the time alone, so nothing
// is kept or stepped, and one that is over costs nothing.
#pragma once

#include "Engine/Draw/Graphic.h"
#include "Engine/MainLoop.h"

class Particles : public Graphic {
  public:
    enum class Kind : uint8_t {
        Burst,     // away from the middle, all at once
        Ring,      // the same, in a circle that grows
        Fountain,  // up and down again, one after the other
        Sparkle,   // twinkling all over the node's rectangle
    };
    struct Authored {
        Kind kind = Kind::Burst;
        int count = 24;
        float reach = 200;  // how far they fly
        float size = 70;
        float life = 0.8f;  // seconds of each
        bool loop = false;
        std::vector<Color> colors{Color::Rgb(0xFFC52E), Color::Rgb(0xFF8A1F), Color::Rgb(0xFFE98A)};  // in turn
        std::string picture;  // none: sparks of light
        bool playsOnActivation = true;
        uint32_t seed = 0;  // 0: another one each time
        Clock clock = Clock::Real;
        std::optional<Sorting> sorting;  // in the world
    };
    Particles() { catchesHits = false; }
    void Apply(const Authored& authored);

    Authored look;

    void Play();
    void Stop() { stopped = std::min(stopped, Time()); }  // no new ones; those that fly end their way
    void Clear() { stopped = -1; }                        // all are gone
    bool Playing() const;

    void OnEnable() override {
        if (look.playsOnActivation) Play();
    }
    void OnDisable() override { Clear(); }
    void Draw(Painter& painter) override;
    const Sorting* OwnSorting() const override { return look.sorting ? &*look.sorting : nullptr; }

  private:
    struct Spark;
    double Time() const { return Loop().Time(look.clock) - started; }
    Spark At(uint32_t index, double time) const;

    std::shared_ptr<Picture> picture;
    double started = 0;
    double stopped = -1;  // none are born after this
    uint32_t seed = 0;
};

// The way that its node has just gone, as a ribbon that fades.
class Trail : public Graphic {
  public:
    struct Authored {
        float width = 30;
        float life = 0.35f;  // seconds until it has faded
        Color color{1, 0.85f, 0.4f, 0.9f};
        Clock clock = Clock::Real;
        std::optional<Sorting> sorting;
    };
    Trail() { catchesHits = false; }
    void Apply(const Authored& authored);

    Authored look;

    void Clear() { points.clear(); }  // when the node was put elsewhere

    void OnLateUpdate() override;
    void OnDisable() override { Clear(); }
    void Draw(Painter& painter) override;
    const Sorting* OwnSorting() const override { return look.sorting ? &*look.sorting : nullptr; }

  private:
    struct Point {
        Vec2 place;  // in the world
        double time;
    };
    std::vector<Point> points;  // the oldest first
};
