// Particle effects for rewards, hits and level-ups. Each particle's path is a function of the seed and the time, so
// there is no per-particle state, and a finished effect costs nothing.
#pragma once

#include "Engine/Draw/Graphic.h"
#include "Engine/MainLoop.h"

class Particles : public Graphic {
  public:
    enum class Kind : uint8_t {
        Burst,     // outwards from the centre, all at once
        Ring,      // a growing circle
        Fountain,  // up and down again, one after another
        Sparkle,   // twinkling across the node's rectangle
    };
    struct Authored {
        Kind kind = Kind::Burst;
        int count = 24;
        float reach = 200;  // how far they fly
        float size = 70;
        float life = 0.8f;  // each particle's lifetime in seconds
        bool loop = false;
        std::vector<Color> colors{Color::Rgb(0xFFC52E), Color::Rgb(0xFF8A1F), Color::Rgb(0xFFE98A)};  // cycled
        std::string picture;  // if empty, glowing sparks
        bool playsOnActivation = true;
        uint32_t seed = 0;  // 0 picks a new seed for each play
        Clock clock = Clock::Real;
        std::optional<Sorting> sorting;  // set for effects in the world
    };
    Particles() { catchesHits = false; }
    void Apply(const Authored& authored);

    Authored look;

    void Play();
    void Stop() { stopped = std::min(stopped, Time()); }  // stops emitting; live particles finish
    void Clear() { stopped = -1; }                        // removes all particles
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
    double stopped = -1;  // the time at which emission stopped
    uint32_t seed = 0;
};

// A fading ribbon along its node's recent path.
class Trail : public Graphic {
  public:
    struct Authored {
        float width = 30;
        float life = 0.35f;  // fade time in seconds
        Color color{1, 0.85f, 0.4f, 0.9f};
        Clock clock = Clock::Real;
        std::optional<Sorting> sorting;
    };
    Trail() { catchesHits = false; }
    void Apply(const Authored& authored);

    Authored look;

    void Clear() { points.clear(); }  // call it after teleporting the node

    void OnLateUpdate() override;
    void OnDisable() override { Clear(); }
    void Draw(Painter& painter) override;
    const Sorting* OwnSorting() const override { return look.sorting ? &*look.sorting : nullptr; }

  private:
    struct Point {
        Vec2 place;  // in the world
        double time;
    };
    std::vector<Point> points;  // oldest first
};
