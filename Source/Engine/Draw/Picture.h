// Textures, and Picture: the region of a texture that an Image or a Sprite shows. Straight alpha, 4 bytes per pixel.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Engine/Geometry.h"

struct SDL_Texture;
struct SDL_Renderer;
typedef struct _cairo_surface cairo_surface_t;

// Pixels in memory; they are uploaded to the graphics card when first drawn.
class Texture {
  public:
    Texture(int width, int height, std::vector<uint32_t> rgba);  // 0xAABBGGRR, row by row from the top
    // A texture that is painted when its pixels are first needed, or earlier by PaintAhead().
    static std::shared_ptr<Texture> Deferred(int width, int height, std::function<std::vector<uint32_t>()> paint);
    // Paints deferred textures, the oldest first, for about this long. Returns whether any are left.
    static bool PaintAhead(double milliseconds);
    ~Texture();
    Texture(const Texture&) = delete;

    const int width, height;
    const std::vector<uint32_t>& Pixels() const;
    bool IsPainted() const { return !paint; }
    bool IsOpaque() const;
    SDL_Texture* Uploaded(SDL_Renderer* renderer) const;
    void Replace(std::vector<uint32_t> rgba);  // of the same size

    // Variants that are created on first use: half size, greyscale, and a white silhouette.
    enum Look : uint8_t { Half, Gray, White };
    const Texture& As(Look look) const;

  private:
    Texture(int width, int height);
    mutable std::vector<uint32_t> pixels;
    mutable std::function<std::vector<uint32_t>()> paint;  // set until a deferred texture has been painted
    mutable std::optional<bool> opaque;
    mutable SDL_Texture* uploaded = nullptr;
    mutable std::array<std::unique_ptr<Texture>, 3> looks;
    mutable uint64_t uploadedFor = 0;  // the renderer's generation; uploads are lost with their renderer
};

class Picture {
  public:
    static constexpr std::string_view Endings[] = {".png", ".jpg"};
    // Detects the format from the bytes, not from the file name.
    static std::shared_ptr<Picture> Decode(std::string_view bytes, std::string_view address);
    static std::shared_ptr<Picture> DecodeWithin(std::string_view bytes, int largestSide);
    static std::shared_ptr<Picture> WithoutFile(std::string_view address);  // drawn from its recipe, see Recipe.h
    static bool KnownWithoutFile(std::string_view address);

    std::shared_ptr<Texture> texture;
    Rect area;  // in pixels of the texture, y downwards
    // Nine-slice border (left, top, right, bottom): these parts keep their size when the picture is stretched.
    std::array<float, 4> border{};
    float pixelsPerUnit = 100;  // for sprites in the world; the UI uses pixels

    static std::shared_ptr<Picture> Make(int width, int height, std::vector<uint32_t> rgba);
    Vec2 Size() const { return area.size; }
    bool Sliced() const { return border[0] + border[1] + border[2] + border[3] > 0; }
};

// Loads a picture from its file, or else draws it from its recipe. Never null: a missing one gives a placeholder tile.
std::shared_ptr<Picture> LoadPicture(std::string_view address);
const std::shared_ptr<Picture>& MissingPicture();               // that placeholder
std::vector<uint32_t> StraightAlpha(cairo_surface_t* surface);  // converts Cairo's premultiplied pixels
std::string EncodePng(int width, int height, const std::vector<uint32_t>& rgba);
