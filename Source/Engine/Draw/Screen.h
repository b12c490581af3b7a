// The render target: a window, or a buffer in memory when running headless.
#pragma once

#include <string>

#include "Engine/Action.h"
#include "Engine/Draw/Graphic.h"
#include "Engine/MainLoop.h"

struct SDL_Renderer;
struct SDL_Window;
struct SDL_Surface;

class Screen {
  public:
    Screen();
    ~Screen();

    // However the window is resized, the game keeps the aspect ratio of a phone in portrait, with letterboxing.
    // It opens at `place`, from 0 at the left edge of the display to 1 at the right one.
    void OpenWindow(const std::string& title, int width, int height, float place = 0.5f);
    static int MaxWindowHeight();  // the greatest window height on this display; throws without a display
    void SetIcon(const Texture& icon);
    Vec2 FromWindow(Vec2 point) const;       // converts a mouse position to screen pixels
    Vec2 ToWindow(Vec2 pixel) const;         // the reverse
    void OpenHidden(int width, int height);  // renders into memory
    void Close();
    bool Opened() const { return renderer != nullptr; }

    int Width() const { return width; }
    int Height() const { return height; }
    // Pixels per unit of layouts. Gestures are measured in these units, so that they work in windows of any size.
    float Unit() const { return static_cast<float>(width) / 1080; }
    Rect SafeArea() const { return safeArea; }  // in pixels from the bottom left corner
    void SetSize(int newWidth, int newHeight);  // for tests; a window reports its own size
    void SetSafeArea(Rect area);
    Event<> Changed;  // the size or the safe area has changed

    void DrawFrame();
    std::vector<uint32_t> ReadPixels() const;  // the last frame
    void Save(const std::string& pngFile);     // Draws a frame first, with all of its sprites.

    // changes with the renderer, which invalidates uploaded textures
    uint64_t Generation() const { return generation; }

  private:
    void FollowWindow();
    SDL_Window* window = nullptr;
    SDL_Surface* surface = nullptr;
    SDL_Renderer* renderer = nullptr;
    std::unique_ptr<Painter> painter;
    Vec2 corner{0, 0};  // the letterbox offset, in window pixels from the top left
    uint64_t generation = 1;
    int width = 1080, height = 1920;
    Rect safeArea{{0, 0}, {1080, 1920}};
    std::vector<Subscription> hooks;
};
