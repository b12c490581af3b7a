// Draws quads and triangles into the current frame, with the transform, tint and clip of the graphic being drawn.
#pragma once

#include <optional>
#include <span>

#include "Engine/Draw/Picture.h"
#include "Engine/Geometry.h"

struct SDL_Renderer;
struct SDL_Vertex;

class Painter {
  public:
    struct Vertex {
        Vec2 position;  // local
        Vec2 texel;     // in pixels of the texture
        Color color;
    };

    explicit Painter(SDL_Renderer* renderer);
    ~Painter();

    // Set by the renderer for each graphic.
    Affine place;                       // local to screen pixels
    Color tint;                         // multiplies every colour; its alpha comes from the enclosing groups
    std::optional<Rect> clip;           // in screen pixels
    std::optional<Texture::Look> look;  // draws the textures' grey or white variant

    bool Visible(const Rect& local) const;  // false if it is certainly off screen or clipped
    void Clip(const Rect& local);           // intersects the current clip with this area
    void Draw(const Picture& picture, const Rect& target, const Color& color = {}, bool flipX = false,
              bool flipY = false);
    // The scale decides on the mipmap; by default it is that from the area to the target.
    void Draw(const Texture& texture, const Rect& area, const Rect& target, const Color& color,
              std::optional<Vec2> scale = {});
    void Fill(const Rect& target, const Color& color);
    void Triangles(std::span<const Vertex> vertices, std::span<const int> indices, const Texture* texture = nullptr);

    void Clear(const Color& color);  // the whole screen

  private:
    void UseClip();
    const Texture& Seen(const Texture& texture) const { return look ? texture.As(*look) : texture; }
    SDL_Renderer* renderer;
    std::vector<SDL_Vertex> converted;  // a reused buffer
    std::optional<Rect> used;
    bool clipping = false;
};
