// Pictures: a rectangle of pixels that images and sprites show. Straight alpha, 4 bytes a pixel.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Engine/Geometry.h"

struct SDL_Texture;
struct SDL_Renderer;
typedef struct _cairo_surface cairo_surface_t;

// Pixels in memory, and on the graphics card once they have been drawn.
class Texture {
  public:
    Texture(int width, int height, std::vector<uint32_t> rgba);  // 0xAABBGGRR, row by row from the top
    ~Texture();
    Texture(const Texture&) = delete;

    const int width, height;
    const std::vector<uint32_t>& Pixels() const { return pixels; }
    SDL_Texture* Uploaded(SDL_Renderer* renderer) const;
    void Replace(std::vector<uint32_t> rgba);  // of the same size

    // The same pixels seen otherwise; made when first asked for.
    // half as wide and high; without colours; white wherever there is something
    enum Look : uint8_t { Half, Gray, White };
    const Texture& As(Look look) const;

  private:
    std::vector<uint32_t> pixels;
    mutable SDL_Texture* uploaded = nullptr;
    mutable std::array<std::unique_ptr<Texture>, 3> looks;
    mutable uint64_t uploadedFor = 0;  // the renderer's number: textures die with their window
};

class Picture {
  public:
    static constexpr std::string_view Endings[] = {".png", ".jpg"};
    // whatever its ending says
    static std::shared_ptr<Picture> Decode(std::string_view bytes, std::string_view address);
    static std::shared_ptr<Picture> DecodeWithin(std::string_view bytes, int largestSide);
    static std::shared_ptr<Picture> WithoutFile(std::string_view address);  // drawn from its recipe, see Recipe.h
    static bool KnownWithoutFile(std::string_view address);

    std::shared_ptr<Texture> texture;
    Rect area;  // in pixels of the texture, y downwards
    // left, top, right, bottom: these parts keep their size when the picture is stretched
    std::array<float, 4> border{};
    float pixelsPerUnit = 100;  // in the world; a user interface counts pixels

    static std::shared_ptr<Picture> Make(int width, int height, std::vector<uint32_t> rgba);
    Vec2 Size() const { return area.size; }
    bool Sliced() const { return border[0] + border[1] + border[2] + border[3] > 0; }
};

// Any picture by address: from a file, else drawn from its recipe; never null, as a missing one shows a tile.
std::shared_ptr<Picture> LoadPicture(std::string_view address);
std::vector<uint32_t> StraightAlpha(cairo_surface_t* surface);  // what was drawn with Cairo
std::string EncodePng(int width, int height, const std::vector<uint32_t>& rgba);
