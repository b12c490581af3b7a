// match-frame
// Measures the frame time at the busiest moment of a full match, and compares it with replaying only that frame's SDL
// calls and with a frame of wave 4. It also counts the draws, and how many times over they cover the screen. The AI
// plays both seats, with some help.
#include <SDL.h>
#include <dlfcn.h>
#include <fmt/format.h>

#include <algorithm>
#include <chrono>

#include "Battle/Match.h"
#include "Battle/Rules/WaveController.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Log.h"
#include "Screens/Battle/ClientScreens.h"

// ---- Recording SDL calls: these definitions take precedence over the shared library's ------------------------------

static std::vector<std::function<void()>>* recording = nullptr;

constexpr int Width = 1080, Height = 1920;
static double draws = 0, pixels = 0;  // Of the recorded frames.

static void CountDraw(double area) {
    if (!recording) return;
    ++draws;
    pixels += area;
}
static void CountDraw(const SDL_FRect* to) {
    SDL_FRect screen{0, 0, Width, Height}, visible = screen;
    CountDraw(!to || SDL_IntersectFRect(to, &screen, &visible) ? visible.w * visible.h : 0);
}

#define REAL(name) static const auto real = reinterpret_cast<decltype(&name)>(dlsym(RTLD_NEXT, #name))
#define PASS(name, ...)                                              \
    REAL(name);                                                      \
    if (recording) recording->push_back([=] { real(__VA_ARGS__); }); \
    return real(__VA_ARGS__)

template <class T>
struct Copied {  // A copy of an optional pointer argument.
    explicit Copied(const T* value) : present(value), value(value ? *value : T{}) {}
    const T* operator+() const { return present ? &value : nullptr; }
    bool present;
    T value;
};

extern "C" {
int SDL_SetTextureColorMod(SDL_Texture* texture, Uint8 r, Uint8 g, Uint8 b) {
    PASS(SDL_SetTextureColorMod, texture, r, g, b);
}
int SDL_SetTextureAlphaMod(SDL_Texture* texture, Uint8 alpha) { PASS(SDL_SetTextureAlphaMod, texture, alpha); }
int SDL_SetRenderDrawColor(SDL_Renderer* renderer, Uint8 r, Uint8 g, Uint8 b, Uint8 a) {
    PASS(SDL_SetRenderDrawColor, renderer, r, g, b, a);
}
int SDL_SetRenderDrawBlendMode(SDL_Renderer* renderer, SDL_BlendMode mode) {
    PASS(SDL_SetRenderDrawBlendMode, renderer, mode);
}
int SDL_RenderClear(SDL_Renderer* renderer) { PASS(SDL_RenderClear, renderer); }
int SDL_RenderFlush(SDL_Renderer* renderer) { PASS(SDL_RenderFlush, renderer); }
int SDL_RenderSetClipRect(SDL_Renderer* renderer, const SDL_Rect* area) {
    Copied copy(area);
    PASS(SDL_RenderSetClipRect, renderer, +copy);
}
int SDL_RenderFillRectF(SDL_Renderer* renderer, const SDL_FRect* area) {
    CountDraw(area);
    Copied copy(area);
    PASS(SDL_RenderFillRectF, renderer, +copy);
}
int SDL_RenderCopyF(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_Rect* from, const SDL_FRect* to) {
    Copied source(from);
    Copied target(to);
    CountDraw(to);
    PASS(SDL_RenderCopyF, renderer, texture, +source, +target);
}
int SDL_RenderCopyExF(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_Rect* from, const SDL_FRect* to,
                      double angle, const SDL_FPoint*, SDL_RendererFlip flip) {
    Copied source(from);
    Copied target(to);
    CountDraw(to);
    PASS(SDL_RenderCopyExF, renderer, texture, +source, +target, angle, nullptr, flip);
}
int SDL_RenderGeometry(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_Vertex* vertices, int count,
                       const int* indices, int indexCount) {
    std::vector<SDL_Vertex> corners(vertices, vertices + count);
    std::vector<int> order(indices, indices + indexCount);
    double area = 0;
    for (int i = 0; i + 2 < indexCount; i += 3) {
        SDL_FPoint a = vertices[indices[i]].position, b = vertices[indices[i + 1]].position,
                   c = vertices[indices[i + 2]].position;
        area += std::abs((b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y)) / 2;
    }
    CountDraw(area);
    PASS(SDL_RenderGeometry, renderer, texture, corners.data(), count, order.data(), indexCount);
}
}

// ---- The measurement -----------------------------------------------------------------------------------------------

static double Median(std::vector<double> times) {
    std::ranges::nth_element(times, times.begin() + static_cast<std::ptrdiff_t>(times.size() / 2));
    return times[times.size() / 2];
}
static double Time(const std::function<void()>& act) {
    auto start = std::chrono::steady_clock::now();
    act();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() * 1000;
}

struct WholeMatch {  // The match is deterministic, so a second run reaches the same moment.
    ClientScreens screens;
    Match match{{.players = {match::Participant("1"), match::Participant("2", 1, true)}, .screens = &screens}};
    int steps = 0;

    WholeMatch() { match.Player().SetAIPlayer(true); }
    void Step() {
        if (++steps % 10 == 0) match.Fight();
        match.Step();
    }
    static size_t Actors() { return Controllers::GetOrNew<ActorContainer>().All().size(); }
};

static int BusiestStep() {
    WholeMatch whole;
    size_t most = 0;
    int busiest = 0, wave = 0;
    for (; whole.match.Started(); whole.Step()) {
        wave = whole.match.Wave();
        if (whole.Actors() < most) continue;
        most = whole.Actors();
        busiest = whole.steps;
    }
    fmt::print("the match has {} waves; at most {} units and monsters are on the field\n", wave, most);
    return busiest;
}

constexpr int Frames = 120, WarmFrames = 40;  // The warm-up frames fill the texture and text caches.
constexpr RealSeconds Frame{0.025};

// Plays a new match until `reached`, measures the frames that follow, and returns their median time.
static double Measure(const std::function<bool(WholeMatch&)>& reached) {
    WholeMatch whole;
    Match& match = whole.match;
    while (!reached(whole)) whole.Step();
    draws = pixels = 0;
    Service<Screen>().OpenHidden(Width, Height);
    for (int frame = 0; frame < WarmFrames; ++frame) match.Step(Frame);

    std::vector<double> ours, bare;
    size_t calls = 0, actors = 0;
    for (int frame = 0; frame < Frames; ++frame) {
        std::vector<std::function<void()>> sdlCalls;
        recording = &sdlCalls;
        ours.push_back(Time([&] { match.Step(Frame); }));
        recording = nullptr;
        bare.push_back(Time([&] {
            for (const auto& call : sdlCalls) call();
        }));
        calls += sdlCalls.size();
        actors = std::max(actors, whole.Actors());
    }
    fmt::print(
        "wave {}, up to {} actors, {} SDL calls: a frame takes {:.2f} ms (the slowest {:.2f}), "
        "its SDL calls alone {:.2f} ms: {:.2f} times\n",
        match.Wave(), actors, calls / ours.size(), Median(ours), std::ranges::max(ours), Median(bare),
        Median(ours) / Median(bare));
    auto isMyth = [](const IActor* actor) {
        auto* unit = dynamic_cast<const PlayerUnit*>(actor);
        return unit && unit->TableData().IsMythical();
    };
    fmt::print("    {:.0f} draws cover the screen {:.1f} times over, with {} myth units\n", draws / Frames,
               pixels / Frames / (Width * Height),
               std::ranges::count_if(Controllers::GetOrNew<ActorContainer>().All(), isMyth));
    return Median(ours);
}

int main() {
    Log::SetConsole(LogLevel::Error);
    int start = BusiestStep() - static_cast<int>((WarmFrames + Frames / 2) * Frame.value / match::Frame.value);
    double early = Measure([](WholeMatch& whole) { return whole.match.Wave() >= 4; });
    double busiest = Measure([=](WholeMatch& whole) { return whole.steps >= start; });
    fmt::print("the busiest frame takes {:.1f} times as long as a frame of wave 4\n", busiest / early);
}
