#include "Engine/Draw/Screen.h"

#include <SDL.h>
#include <SDL_opengl.h>

#include <cmath>
#include <fstream>

#include "Engine/Draw/Camera.h"
#include "Engine/Draw/PaintBudget.h"
#include "Engine/Draw/Visible.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/WindowEvents.h"

Screen::Screen() {
    hooks.push_back(Loop().On(Phase::Early, Action<>(this, &Screen::FollowWindow), 1000));
    hooks.push_back(Loop().On(Phase::Draw, [this] {
        constexpr float PixelsPerFrame = 150'000;
        constexpr double MillisecondsAhead = 2;
        constexpr uint32_t Unseen = SDL_WINDOW_MINIMIZED | SDL_WINDOW_HIDDEN;
        if (!Opened()) return;
        auto& budget = Service<PaintBudget>();
        budget.Start(PixelsPerFrame);
        if (!window || !(SDL_GetWindowFlags(window) & Unseen)) DrawFrame();
        bool hasTime = budget.Affords(PixelsPerFrame);
        budget.Start(PaintBudget::Unlimited);
        if (hasTime) Texture::PaintAhead(MillisecondsAhead);  // Not while a screen is opening.
    }));
}
Screen::~Screen() { Close(); }

// Where a window fits on the first display, without covering the desktop's panels.
static SDL_Rect FreeArea() {
    constexpr int Frame = 48;  // Room for the window's title bar, and for its borders.
    SDL_Rect area;
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0 || SDL_GetDisplayUsableBounds(0, &area) != 0) {
        throw std::runtime_error(SDL_GetError());
    }
    bool unseen = std::string_view(SDL_GetCurrentVideoDriver()) == "offscreen";  // SDL's fallback without a display
    if (unseen && !SDL_getenv("SDL_VIDEODRIVER")) throw std::runtime_error("there is no display");
    return {area.x + Frame / 2, area.y, area.w - Frame, area.h - Frame};
}

int Screen::MaxWindowHeight() { return FreeArea().h; }

// Whether OpenGL runs on the processor, because there is no graphics card.
static bool IsOpenGlEmulated() {
    auto getString = reinterpret_cast<decltype(&glGetString)>(SDL_GL_GetProcAddress("glGetString"));
    auto name = getString ? reinterpret_cast<const char*>(getString(GL_RENDERER)) : nullptr;
    return name && (SDL_strstr(name, "llvmpipe") || SDL_strstr(name, "softpipe"));
}

void Screen::OpenWindow(const std::string& title, int newWidth, int newHeight, float place) {
    Close();
    SDL_Rect area = FreeArea();
    int x = area.x + RoundToInt(static_cast<float>(area.w - newWidth) * place), y = area.y + (area.h - newHeight) / 2;
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");  // for two players in two windows on one machine
    window =
        SDL_CreateWindow(title.c_str(), x, y, newWidth, newHeight, SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
    // Not in step with the display: some desktops show a covered window once a second, and would hold up the game.
    if (window) renderer = SDL_CreateRenderer(window, -1, 0);
    if (renderer && IsOpenGlEmulated()) {  // SDL's own renderer takes a quarter of the processor time.
        SDL_DestroyRenderer(renderer);
        // Otherwise, it would show its frames through OpenGL, as it must on Wayland.
        if (std::string_view(SDL_GetCurrentVideoDriver()) == "x11") SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
        renderer = SDL_CreateRenderer(window, -1, SDL_RENDERER_SOFTWARE);
        if (!renderer) renderer = SDL_CreateRenderer(window, -1, 0);  // It doesn't support 30-bit displays.
    }
    if (!renderer) throw std::runtime_error(SDL_GetError());
    SDL_SetWindowMinimumSize(window, 90, 160);
    painter = std::make_unique<Painter>(renderer);
    FollowWindow();
    Service<WindowEvents>();
}

void Screen::SetIcon(const Texture& icon) {
    std::vector<uint32_t> pixels = icon.Pixels();
    SDL_Surface* picture = SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), icon.width, icon.height, 32,
                                                              icon.width * 4, SDL_PIXELFORMAT_ABGR8888);
    if (window && picture) SDL_SetWindowIcon(window, picture);
    SDL_FreeSurface(picture);
}

void Screen::FollowWindow() {
    int outerWidth = 0, outerHeight = 0;
    if (!window || SDL_GetRendererOutputSize(renderer, &outerWidth, &outerHeight) != 0) return;
    SDL_Rect view{.w = std::clamp(outerHeight * 9 / 16, 1, std::max(outerWidth, 1)),
                  .h = std::clamp(outerWidth * 20 / 9, 1, std::max(outerHeight, 1))};
    view.x = (outerWidth - view.w) / 2;
    view.y = (outerHeight - view.h) / 2;
    SDL_RenderSetViewport(renderer, &view);  // SDL resets it whenever the window changes
    corner = Vec2(view.x, view.y);
    SetSize(view.w, view.h);
}

// Window coordinates may be coarser than pixels, and count from the top.
Vec2 Screen::FromWindow(Vec2 point) const {
    Vec2 inside{0, 0};
    SDL_RenderWindowToLogical(renderer, static_cast<int>(point.x), static_cast<int>(point.y), &inside.x, &inside.y);
    return {inside.x, static_cast<float>(height) - inside.y};
}

Vec2 Screen::ToWindow(Vec2 pixel) const {
    int x = 0, y = 0;
    SDL_RenderLogicalToWindow(renderer, pixel.x, static_cast<float>(height) - pixel.y, &x, &y);
    return {x, y};
}

void Screen::OpenHidden(int newWidth, int newHeight) {
    Close();
    // It has no alpha channel, like a window's surface. SDL fades sprites more than twice as fast without one.
    surface = SDL_CreateRGBSurfaceWithFormat(0, newWidth, newHeight, 32, SDL_PIXELFORMAT_BGR888);
    if (surface) renderer = SDL_CreateSoftwareRenderer(surface);
    if (!renderer) throw std::runtime_error(SDL_GetError());
    painter = std::make_unique<Painter>(renderer);
    SetSize(newWidth, newHeight);
}

void Screen::Close() {
    ++generation;
    painter = nullptr;
    if (renderer) SDL_DestroyRenderer(renderer);
    if (surface) SDL_FreeSurface(surface);
    if (window) SDL_DestroyWindow(window);
    renderer = nullptr;
    surface = nullptr;
    window = nullptr;
    corner = {0, 0};
}

void Screen::SetSize(int newWidth, int newHeight) {
    if (newWidth == width && newHeight == height) return;
    width = newWidth;
    height = newHeight;
    safeArea = {{0, 0}, {width, height}};
    if (surface && (surface->w != width || surface->h != height)) OpenHidden(width, height);
    Changed();
}

void Screen::SetSafeArea(Rect area) {
    if (area.min == safeArea.min && area.size == safeArea.size) return;
    safeArea = area;
    Changed();
}

std::vector<uint32_t> Screen::ReadPixels() const {
    std::vector<uint32_t> pixels(static_cast<size_t>(width) * static_cast<size_t>(height));
    if (renderer) SDL_RenderReadPixels(renderer, nullptr, SDL_PIXELFORMAT_ABGR8888, pixels.data(), width * 4);
    return pixels;
}

void Screen::Save(const std::string& pngFile) {
    DrawFrame();
    std::ofstream out(pngFile, std::ios::binary);
    out << EncodePng(width, height, ReadPixels());
    if (!out) throw std::runtime_error(fmt::format("can't write {}", pngFile));
}

// ---- drawing --------------------------------------------------------------------------------------------------------

static bool Covers(const Visible& visible, const Affine& toPixels, const Rect& view) {
    if (visible.opacity < 1) return false;
    Affine place = toPixels * visible.graphic->node.World();
    if (place.xy != 0 || place.yx != 0) return false;
    Rect area = place.Around(visible.graphic->Bounds());
    if (visible.clip) area = area.Intersect(*visible.clip);
    bool fills = area.min.x <= view.min.x && area.min.y <= view.min.y && area.Max().x >= view.Max().x &&
                 area.Max().y >= view.Max().y;
    return fills && visible.graphic->IsOpaque();
}

// Drops the graphics behind one that covers the whole view, such as the world behind a page.
static std::span<const Visible> Uncovered(std::span<const Visible> all, const Camera& camera) {
    Affine toPixels = camera.ToPixels();
    Rect view = camera.PixelArea();
    for (size_t i = all.size(); i-- > 1;) {
        if (Covers(all[i], toPixels, view)) return all.subspan(i);
    }
    return all;
}

void Screen::DrawFrame() {
    if (!renderer) return;
    std::vector<Camera*> cameras = Camera::All();
    const Camera* covering = cameras.empty() ? nullptr : cameras[0];
    if (covering && (covering->PixelArea().size != Vec2(width, height) || covering->background.a < 1))
        covering = nullptr;
    if (corner != Vec2(0)) covering = nullptr;  // the letterbox stays black
    painter->Clear(covering ? covering->background : Color{0, 0, 0, 1});

    for (const Camera* camera : cameras) {
        Affine toPixels = camera->ToPixels();
        painter->place = {};
        painter->tint = {};
        painter->clip = camera->PixelArea();
        if (camera != covering) painter->Fill(*painter->clip, camera->background);
        for (const Visible& visible : Uncovered(FindVisible(*camera), *camera)) {
            painter->place = toPixels * visible.graphic->node.World();
            painter->tint = {1, 1, 1, visible.opacity};
            painter->clip = visible.clip;
            Log::Guard(visible.graphic->node.name, [&] { visible.graphic->Draw(*painter); });
        }
    }
    if (window)
        SDL_RenderPresent(renderer);
    else
        SDL_RenderFlush(renderer);
}
