// Draws on the current frame: quads and triangles, placed by the node that draws, tinted and clipped by what is above
// it.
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
    Affine place;                       // from local points to screen pixels
    Color tint;                         // multiplied into every colour; its alpha is that of the groups above
    std::optional<Rect> clip;           // in screen pixels
    std::optional<Texture::Look> look;  // draws the textures' grey or white form

    bool Visible(const Rect& local) const;  // whether any of it may show
    void Clip(const Rect& local);           // from now on nothing shows outside it, nor outside what was there
    void Draw(const Picture& picture, const Rect& target, const Color& color = {}, bool flipX = false,
              bool flipY = false);
    void Draw(const Texture& texture, const Rect& area, const Rect& target, const Color& color);
    void Fill(const Rect& target, const Color& color);
    void Triangles(std::span<const Vertex> vertices, std::span<const int> indices, const Texture* texture = nullptr);

    void Clear(const Color& color);  // the whole screen

  private:
    void UseClip();
    const Texture& Seen(const Texture& texture) const { return look ? texture.As(*look) : texture; }
    SDL_Renderer* renderer;
    std::vector<SDL_Vertex> converted;  // kept for its memory
    std::optional<Rect> used;
    bool clipping = false;
};
