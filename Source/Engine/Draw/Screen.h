// The picture that a frame ends in: a window, or pixels in memory when there is none.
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

    // Whatever the player makes of the window, the picture in it keeps the shape of an upright phone, between bars.
    void OpenWindow(const std::string& title, int width, int height);
    static int RoomForWindow();  // its greatest height on this display; throws without one
    void SetIcon(const Texture& icon);
    Vec2 FromWindow(Vec2 point) const;       // a place of the mouse, in the picture's pixels
    void OpenHidden(int width, int height);  // draws into memory
    void Close();
    bool Opened() const { return renderer != nullptr; }

    int Width() const { return width; }
    int Height() const { return height; }
    bool Upright() const { return height >= width; }
    Rect SafeArea() const { return safeArea; }  // in pixels from the bottom left corner
    void SetSize(int newWidth, int newHeight);  // a test; a window tells its own
    void SetSafeArea(Rect area);
    Event<> Changed;  // any of these is another now

    void DrawFrame();
    std::vector<uint32_t> ReadPixels() const;  // of the last frame, hidden or in a window
    void Save(const std::string& pngFile) const;

    SDL_Renderer* Renderer() const { return renderer; }
    uint64_t Generation() const { return generation; }  // another one whenever the renderer is: textures die with it

  private:
    void FollowWindow();
    SDL_Window* window = nullptr;
    SDL_Surface* surface = nullptr;
    SDL_Renderer* renderer = nullptr;
    std::unique_ptr<Painter> painter;
    Vec2 corner{0, 0};  // of the picture, in the window's pixels from the top left
    uint64_t generation = 1;
    int width = 1080, height = 1920;
    Rect safeArea{{0, 0}, {1080, 1920}};
    std::vector<Subscription> hooks;
};
