/*
 * Draws particle effects and ribbon trails. Particles stores nothing per spark: Play fixes the
 * start time and seed, and Draw asks At for each spark's place, size and alpha at the current
 * time. The glow textures come from Lights, a shared service that builds them on demand. Trail
 * does keep state: its late update records world positions and drops old ones, and Draw builds a
 * ribbon from those left.
 */
#include "Engine/Motion/Particles.h"

#include "Engine/Motion/Curve.h"
#include "Engine/Random.h"

REGISTER_COMPONENT(Particles);
REGISTER_COMPONENT(Trail);

namespace {

// Generated glow textures.
class Lights {
  public:
    // The sixth power gathers the light near the rim, and the second factor fades the last twelfth
    // of the radius to 0, so the edge is soft.
    std::shared_ptr<Picture> ring = Make([](Vec2 place) {
        float r = glm::length(place);
        return Color{1, 1, 1, r > 1 ? 0 : std::pow(r, 6.0f) * std::min(1.0f, (1 - r) * 12)};
    });

    // A white core in a coloured glow. It is cached per colour, because one quad draws faster than three.
    const Picture& Spark(const Color& tone, bool starry) {
        // Entries are never removed or replaced, so the pointers that Draw collects stay valid
        // while it adds more colours.
        auto& spark = sparks[{tone.Html(), starry}];
        if (!spark) {
            spark = Make([&](Vec2 place) {
                // Glow and star are combined as 1 - (1 - a) * (1 - b), which stays within 0 to 1
                // where they overlap.
                float around = 1 - (1 - Glow(place * 1.3f)) * (1 - (starry ? Star(place) : 0));
                float white = starry ? Star(place * 1.7f) : Glow(place * 3.2f), all = white + around * (1 - white);
                // The share of white in the total alpha sets the tint. The test avoids 0 / 0 in
                // the empty corners.
                Color color = Lerp(tone, {1, 1, 1, 1}, all > 0 ? white / all : 0);
                color.a = all * tone.a;
                return color;
            });
        }
        return *spark;
    }

  private:
    static float Glow(Vec2 place) { return std::pow(std::max(0.0f, 1 - glm::length(place)), 1.6f); }
    // Four points along the axes: (0.25, 0) gives 6 * 0.5, clamped to 1, while (0.25, 0.25) on the
    // diagonal gives 0.
    static float Star(Vec2 place) {
        return std::min(1.0f, 6 * std::max(0.0f, 1 - std::sqrt(std::abs(place.x)) - std::sqrt(std::abs(place.y))));
    }

    template <class F>
    static std::shared_ptr<Picture> Make(F colorAt) {  // coordinates run from -1 to 1
        constexpr int Side = 64;
        std::vector<uint32_t> pixels;
        for (int i = 0; i < Side * Side; ++i) {
            // Samples the middle of each pixel, so the first column lies at 0.5 / 32 - 1, about
            // -0.98.
            Color color = colorAt((Vec2(i % Side, i / Side) + 0.5f) / (Side / 2.0f) - 1.0f);
            auto byte = [](float part) { return static_cast<uint32_t>(std::lround(part * 255)); };
            // Red is in the lowest byte and alpha in the highest. A part outside 0 to 1 would
            // spill into its neighbours.
            pixels.push_back(byte(color.a) << 24 | byte(color.b) << 16 | byte(color.g) << 8 | byte(color.r));
        }
        return Picture::Make(Side, Side, std::move(pixels));
    }

    std::map<std::pair<std::string, bool>, std::shared_ptr<Picture>> sparks;
};

struct ParticleRandom {  // deterministic per seed and particle
    uint32_t state;
    float Roll() {
        state = state * 747796405u + 2891336453u;
        uint32_t word = ((state >> ((state >> 28) + 4)) ^ state) * 277803737u;
        // Scales to 0 to 1. The conversion to float can round the largest words up to exactly 1.
        return static_cast<float>((word >> 22) ^ word) / 4294967296.0f;
    }
};

Rect Around(Vec2 middle, float size) { return {middle - size / 2, {size, size}}; }

}  // namespace

// ---- particles ------------------------------------------------------------------------------------------------------

struct Particles::Spark {
    Vec2 place{0, 0};
    float size = 0;
    float alpha = 0;
};

void Particles::Apply(const Authored& authored) {
    look = authored;
    picture = look.picture.empty() ? nullptr : LoadPicture(look.picture);
}

void Particles::Play() {
    started = Loop().Time(look.clock);
    // A time far in the future stands for "not stopped".
    stopped = 1e9;
    // An authored seed repeats the same pattern on every Play; 0 draws a new one.
    seed = look.seed ? look.seed : Service<Random>().Next();
}

bool Particles::Playing() const {
    bool atOnce = look.kind == Kind::Burst || look.kind == Kind::Ring;
    // Outside Burst and Ring the sparks start spread over one life, so the last ones need almost a
    // second life to finish. After a stop, those already alive get up to one more life.
    double end = look.loop ? 1e9 : atOnce ? look.life : look.life * 2;
    return stopped >= 0 && Time() < std::min(end, stopped + look.life);
}

Particles::Spark Particles::At(uint32_t index, double time) const {
    bool atOnce = look.kind == Kind::Burst || look.kind == Kind::Ring;
    float part = static_cast<float>(index) / static_cast<float>(look.count);
    // Counts the lives this spark has begun and finished. With a count of 4 and a life of 2, spark
    // 1 of a Fountain starts at 0.5 s; at 3 s lives is 1.25, so it is a quarter into its second
    // round.
    double lives = time / look.life - (atOnce ? 0 : part);
    double round = std::floor(lives);
    // An empty spark, which Draw skips, is returned before the first birth, after the only round
    // of an effect that doesn't loop, and for a round born after the stop. Sparks born earlier
    // finish their life.
    if (lives < 0 || (!look.loop && round > 0) || time - (lives - round) * look.life > stopped) return {};
    auto age = static_cast<float>(lives - round);
    // The round is part of the seed, so a looping spark takes a new course at each rebirth yet
    // keeps it from frame to frame.
    ParticleRandom random{seed + index * 7919 + static_cast<uint32_t>(round) * 104729};
    random.Roll();
    float a = random.Roll(), b = random.Roll(), c = random.Roll();
    // Alpha stays at 1 until age 0.6 and then falls evenly to 0.
    Spark spark{.size = look.size * (0.5f + 0.5f * c), .alpha = std::min(1.0f, (1 - age) * 2.5f)};
    // Sparks are spaced evenly around the circle; a Burst also shifts each one within its own
    // sector.
    float angle = (part + (look.kind == Kind::Burst ? a / static_cast<float>(look.count) : 0)) * 2 * Pi;
    Vec2 away{std::cos(angle), std::sin(angle)};
    switch (look.kind) {
        case Kind::Burst:
            spark.place = away * look.reach * (0.35f + 0.65f * b) * Eased(Ease::OutCubic, age);
            spark.place.y -= look.reach * 0.3f * age * age;
            spark.size *= 1 - age * 0.7f;
            break;
        case Kind::Ring:
            spark.place = away * look.reach * Eased(Ease::OutCubic, age);
            spark.size = look.size * (1 - age * 0.8f);
            break;
        case Kind::Fountain:
            // The height returns to 0 at age 1 / 1.15, about 0.87, and the spark ends below its
            // start.
            spark.place = Vec2((a * 2 - 1) * 0.8f * age, (0.7f + 0.3f * b) * 4 * age * (1 - age * 1.15f)) * look.reach;
            break;
        case Kind::Sparkle:
            spark.place = node.LocalRect().min + Vec2(a, b) * node.Size();
            spark.size *= std::sin(age * Pi);
            spark.alpha = 1;
            break;
    }
    return spark;
}

void Particles::Draw(Painter& painter) {
    // The code below needs at least one colour, for colors[0], sparks.back() and the remainder by
    // the number of colours.
    if (!Playing() || look.count <= 0 || look.colors.empty()) return;
    auto& lights = Service<Lights>();
    std::vector<const Picture*> sparks;  // two for each colour
    for (const Color& tone : look.colors) {
        for (bool starry : {true, false}) sparks.push_back(picture ? picture.get() : &lights.Spark(tone, starry));
    }
    double time = Time();
    auto age = static_cast<float>(std::fmod(time / look.life, 1));
    if (look.kind == Kind::Ring) {
        float width = look.reach * 2.1f * Eased(Ease::OutCubic, age);
        painter.Draw(*lights.ring, Around({0, 0}, width), (look.colors[0] * color).Fade((1 - age) * (1 - age)));
    } else if (look.kind == Kind::Burst && age < 0.3f && !picture) {  // a flash
        painter.Draw(*sparks.back(), Around({0, 0}, look.reach * (1 + age * 3)), color.Fade(1 - age / 0.3f));
    }
    for (uint32_t i = 0; i < static_cast<uint32_t>(look.count); ++i) {
        Spark spark = At(i, time);
        if (spark.alpha <= 0 || spark.size <= 0) continue;
        bool starry = i % 2 == 0 || look.kind == Kind::Sparkle;
        // Each colour has its star first and its glow second: with 3 colours, spark 4 takes colour
        // 1 and, being even, the star at index 2.
        const Picture& shown = *sparks[i % look.colors.size() * 2 + (starry ? 0 : 1)];
        painter.Draw(shown, Around(spark.place, spark.size * (picture ? 1 : 1.4f)), color.Fade(spark.alpha));
    }
}

// ---- trails ---------------------------------------------------------------------------------------------------------

void Trail::Apply(const Authored& authored) { look = authored; }

void Trail::OnLateUpdate() {
    double now = Loop().Time(look.clock);
    std::erase_if(points, [&](const Point& point) { return now - point.time > look.life; });
    Vec2 place(node.WorldPosition());
    // A node at rest adds no points, so its trail shrinks as the old ones expire.
    if (points.empty() || points.back().place != place) points.push_back({place, now});
}

void Trail::Draw(Painter& painter) {
    if (points.size() < 2) return;
    double now = Loop().Time(look.clock);
    // Points are kept in world space and converted at each draw, so the trail stays behind when
    // the node moves.
    Affine inside = node.World().Inverse();
    std::vector<Painter::Vertex> ribbon;
    std::vector<int> triangles;
    for (size_t i = 0; i < points.size(); ++i) {
        // The direction at a point runs between its neighbours; the first and last points use
        // themselves for the missing one.
        size_t before = i ? i - 1 : 0, after = std::min(i + 1, points.size() - 1);
        Vec2 here = inside.Apply(points[i].place);
        Vec2 way = inside.ApplyVector(points[after].place - points[before].place);
        float fresh = 1 - static_cast<float>((now - points[i].time) / look.life);
        // The ribbon narrows with age. The lower bound avoids a division by zero when both
        // neighbours are at the same place.
        Vec2 side = Vec2(-way.y, way.x) / std::max(glm::length(way), 1e-6f) * look.width * 0.5f * fresh;
        Color tone = (look.color * color).Fade(fresh);
        for (auto [place, alpha] : {std::pair(here + side, 0.0f), {here, 1.0f}, {here - side, 0.0f}}) {  // soft edges
            ribbon.push_back({place, {}, tone.Fade(alpha)});
        }
        if (i == 0) continue;
        // Each point has three vertices: side, middle, side. For point 1 the first edge gives the
        // triangles 0 1 3 and 1 3 4, and the second edge the same plus 1.
        int at = static_cast<int>(i) * 3;
        for (int edge : {0, 1}) {
            for (int corner : {at - 3, at - 2, at, at - 2, at, at + 1}) triangles.push_back(corner + edge);
        }
    }
    painter.Triangles(ribbon, triangles);
}
