// Compares a full frame, including hooks and sorting, with the same quads drawn by bare SDL calls.
#include <SDL.h>
#include <fmt/format.h>

#include <cmath>

#include "Benchmark.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Canvas.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Label.h"

namespace {

constexpr int Width = 1080, Height = 1920, Sprites = 300, Labels = 80, Moving = 40;

class Swaying : public Component {
  public:
    void OnUpdate() override {
        // Swings one world unit to each side of home. The position comes from the game time and
        // not from the last frame, so no error adds up.
        node.SetPosition(home + Vec2(std::sin(static_cast<float>(Loop().GameTime().value) * 3), 0));
    }
    Vec2 home{0, 0};
};

// Scatters the places in the same way each time. The remainders keep x within 20 to 939 and y
// within 20 to 1779; i = 10 gives (70, 370).
Vec2 Place(int i) {  // In pixels from the top left.
    return {static_cast<float>(i * 97 % (Width - 160)) + 20, static_cast<float>(i * 211 % (Height - 160)) + 20};
}

struct Quad {
    SDL_Texture* texture;
    SDL_FRect to;
};

}  // namespace

BENCHMARK_RATIO("a frame of 300 sprites, 80 labels and 40 moving nodes", 1.3) {
    Service<Assets>().AddRoot("Content");
    Screen& screen = Service<Screen>();
    screen.OpenHidden(Width, Height);
    Node& root = Service<Stage>().Root();
    root.AddChild("camera").Add<Camera>();
    Node& canvas = root.AddChild("canvas").Add<Canvas>().node;

    // These are static because the baseline's closure captures nothing and runs after this
    // function has returned.
    static SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormat(0, Width, Height, 32, SDL_PIXELFORMAT_BGR888);
    static SDL_Renderer* renderer = SDL_CreateSoftwareRenderer(surface);
    static std::vector<Quad> quads;
    // Makes a blended texture from width * height pixels. The pitch is width * 4, as each pixel
    // takes four bytes.
    auto copy = [&](int width, int height, const std::vector<uint32_t>& pixels) {
        SDL_Texture* texture =
            SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, width, height);
        SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_BLEND);
        SDL_UpdateTexture(texture, nullptr, pixels.data(), width * 4);
        return texture;
    };

    std::vector<std::pair<std::shared_ptr<Picture>, SDL_Texture*>> faces;
    for (int i = 0; i < 12; ++i) {
        // Twelve different ids: i % 4 picks the thousands and i / 4 the last digit, so i = 5 loads
        // 2002.
        auto face = LoadPicture(fmt::format("Icon/PlayerUnit/icon_{}_uiprofile", 1001 + i % 4 * 1000 + i / 4));
        faces.emplace_back(face, copy(face->texture->width, face->texture->height, face->texture->Pixels()));
    }
    // 19.2 / 1920, so a pixel is 0.01 units.
    const float unit = 2 * 9.6f / Height;  // World units per pixel.
    // Moves the origin to the middle and turns y upwards: the pixel (0, 0) becomes (-5.4, 9.6).
    auto world = [&](Vec2 pixel) { return Vec2(pixel.x - Width / 2.0f, Height / 2.0f - pixel.y) * unit; };
    for (int i = 0; i < Sprites + Moving; ++i) {
        const auto& [face, texture] = faces[static_cast<size_t>(i) % faces.size()];
        Node& node = root.AddChild("sprite");
        auto& sprite = node.Add<Sprite>();
        sprite.picture = face;
        sprite.size = face->Size() * unit;
        // Neighbours in creation order get different sorting orders, so the frame has something to
        // sort. The baseline draws its quads as they were added.
        sprite.sorting.order = i % 7;
        // Place() gives the top left corner, as SDL wants it, so half the size is added to get the
        // node's centre.
        node.SetPosition(world(Place(i) + face->Size() / 2.0f));
        // Only the last 40 sprites move. Their home must be set, or they would swing around the
        // origin.
        if (i >= Sprites) node.Add<Swaying>().home = Vec2(node.Position());
        quads.push_back({texture, {Place(i).x, Place(i).y, face->Size().x, face->Size().y}});
    }
    for (int i = 0; i < Labels; ++i) {
        Node& node = canvas.AddChild("label");
        auto& label = node.Add<Label>();
        label.Apply({.text = fmt::format("伤害 {}", 1000 + i), .size = 32, .color = Color::Rgb(0xFFFFFF)});
        node.SetPosition(Place(i * 3) - Vec2(Width, Height) * 0.5f);
        Vec2 size = glm::ceil(label.PreferredSize());
        // In the baseline a label is a half-transparent white rectangle of the label's size. The
        // size was rounded up to whole pixels, so the buffer matches the texture.
        std::vector<uint32_t> half(static_cast<size_t>(size.x * size.y), 0x80FFFFFF);
        quads.push_back({copy(static_cast<int>(size.x), static_cast<int>(size.y), half),
                         {Place(i * 3).x, Place(i * 3).y, size.x, size.y}});
    }

    return {[] { Loop().Step(RealMs(25)); },
            [] {
                SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255);
                SDL_RenderClear(renderer);
                for (const Quad& quad : quads) {
                    SDL_SetTextureColorMod(quad.texture, 255, 255, 255);
                    SDL_SetTextureAlphaMod(quad.texture, 255);
                    SDL_RenderCopyF(renderer, quad.texture, nullptr, &quad.to);
                }
                // SDL may queue draw calls; flushing makes their cost fall inside the timing.
                SDL_RenderFlush(renderer);
            }};
}
