#include "Engine/Draw/Screen.h"

#include <SDL.h>

#include <cmath>
#include <deque>
#include <fstream>

#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Canvas.h"
#include "Engine/Log.h"
#include "Engine/Scene/Stage.h"

Screen::Screen() { drawing = Loop().On(Phase::Draw, Action<>(this, &Screen::DrawFrame)); }
Screen::~Screen() { Close(); }

void Screen::OpenWindow(const std::string& title, int newWidth, int newHeight) {
    Close();
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) throw std::runtime_error(SDL_GetError());
    window = SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, newWidth, newHeight,
                              SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
    if (window) renderer = SDL_CreateRenderer(window, -1, SDL_RENDERER_PRESENTVSYNC);
    if (!renderer) throw std::runtime_error(SDL_GetError());
    SDL_GetRendererOutputSize(renderer, &newWidth, &newHeight);
    SetSize(newWidth, newHeight);
}

void Screen::OpenHidden(int newWidth, int newHeight) {
    Close();
    surface = SDL_CreateRGBSurfaceWithFormat(0, newWidth, newHeight, 32, SDL_PIXELFORMAT_ABGR8888);
    if (surface) renderer = SDL_CreateSoftwareRenderer(surface);
    if (!renderer) throw std::runtime_error(SDL_GetError());
    SetSize(newWidth, newHeight);
}

void Screen::Close() {
    ++generation;
    if (renderer) SDL_DestroyRenderer(renderer);
    if (surface) SDL_FreeSurface(surface);
    if (window) SDL_DestroyWindow(window);
    renderer = nullptr;
    surface = nullptr;
    window = nullptr;
}

void Screen::SetSize(int newWidth, int newHeight) {
    width = newWidth;
    height = newHeight;
    safeArea = {{0, 0}, {width, height}};
}

std::vector<uint32_t> Screen::ReadPixels() const {
    std::vector<uint32_t> pixels(static_cast<size_t>(width) * static_cast<size_t>(height));
    if (renderer) SDL_RenderReadPixels(renderer, nullptr, SDL_PIXELFORMAT_ABGR8888, pixels.data(), width * 4);
    return pixels;
}

void Screen::Save(const std::string& pngFile) const {
    std::ofstream out(pngFile, std::ios::binary);
    out << EncodePng(width, height, ReadPixels());
    if (!out) throw std::runtime_error(fmt::format("can't write {}", pngFile));
}

// ---- the order of drawing ----------------------------------------------------------------------------------------------

namespace {

struct Item {  // one graphic, or a group whose items are drawn together
    int layer = 0, order = 0;
    float depth = 0;
    Graphic* graphic = nullptr;
    struct Group* group = nullptr;
    float opacity = 1;
    std::optional<Rect> clip;

    auto Key() const { return std::tuple(layer, order, -depth); }
};
struct Group {
    std::vector<Item> items;
    bool sorted = false;  // a canvas keeps the order of its tree
};

struct Above {  // what a node inherits
    Group* group;
    float opacity = 1;
    std::optional<Rect> clip;
    bool onCanvas = false;
};

class Collector {
  public:
    Collector(const Camera& camera, const Affine& toScreen) : camera(camera), toScreen(toScreen) { all.sorted = true; }

    Group all;

    void Visit(const Node& node, Above above) {
        if (!node.ActiveSelf()) return;
        for (const auto& component : node.Components()) {
            if (!component->Running()) continue;
            if (auto* canvas = dynamic_cast<Canvas*>(component.Get())) {
                if (!canvas->overrides && !canvas->IsRoot()) continue;
                above.group = &Open(all, canvas->sorting, node, false);
                above.onCanvas = true;
            } else if (auto* sorting = dynamic_cast<SortingGroup*>(component.Get())) {
                above.group = &Open(above.onCanvas ? all : *above.group, sorting->sorting, node, true);
                above.onCanvas = false;
            } else if (auto* fading = dynamic_cast<TransparencyGroup*>(component.Get())) {
                above.opacity *= fading->opacity;
            }
        }
        if (above.opacity <= 0) return;
        bool masks = false;
        for (const auto& component : node.Components()) {
            if (!component->Running()) continue;
            if (auto* graphic = dynamic_cast<Graphic*>(component.Get())) AddGraphic(*graphic, above);
            masks |= dynamic_cast<Mask*>(component.Get()) != nullptr;
        }
        if (masks) {
            Rect area = OnScreen(node, node.LocalRect());
            above.clip = above.clip ? above.clip->Intersect(area) : area;
        }
        for (size_t i = 0; i < node.ChildCount(); ++i) Visit(node.Child(i), above);
    }

  private:
    Group& Open(Group& where, const Sorting& sorting, const Node& node, bool sorted) {
        Group& group = groups.emplace_back();
        group.sorted = sorted;
        where.items.push_back({Sorting::LayerIndex(sorting.layer), sorting.order, node.WorldPosition().z, nullptr, &group, 1, {}});
        return group;
    }

    Rect OnScreen(const Node& node, const Rect& local) const {
        Affine place = toScreen * node.World();
        Vec2 a = place.Apply(local.min), b = place.Apply(local.Max()), c = place.Apply({local.min.x, local.Max().y}),
             d = place.Apply({local.Max().x, local.min.y});
        Vec2 low = glm::min(glm::min(a, b), glm::min(c, d)), high = glm::max(glm::max(a, b), glm::max(c, d));
        return {low, high - low};
    }

    void AddGraphic(Graphic& graphic, const Above& above) {
        if (!camera.layers.empty() && std::ranges::find(camera.layers, graphic.node.layer) == camera.layers.end()) return;
        Item item{0, 0, 0, &graphic, nullptr, above.opacity, above.clip};
        Group* where = above.group;
        if (auto* sprite = dynamic_cast<Sprite*>(&graphic)) {
            item.layer = Sorting::LayerIndex(sprite->sorting.layer);
            item.order = sprite->sorting.order;
            item.depth = graphic.node.WorldPosition().z;
            if (above.onCanvas) where = &all;
        }
        where->items.push_back(item);
    }

    const Camera& camera;
    const Affine& toScreen;
    std::deque<Group> groups;
};

void DrawGroup(Group& group, Painter& painter, const Affine& toScreen) {
    if (group.sorted) std::ranges::stable_sort(group.items, {}, &Item::Key);
    for (const Item& item : group.items) {
        if (item.group) {
            DrawGroup(*item.group, painter, toScreen);
            continue;
        }
        painter.place = toScreen * item.graphic->node.World();
        painter.tint = {1, 1, 1, item.opacity};
        painter.clip = item.clip;
        Log::Guard(item.graphic->node.name, [&] { item.graphic->Draw(painter); });
    }
}

}  // namespace

void Screen::DrawFrame() {
    if (!renderer) return;
    Stage& stage = Service<Stage>();
    std::vector<Camera*> cameras = stage.FindAll<Camera>();
    std::erase_if(cameras, [](const Camera* camera) { return !camera->Running(); });
    std::ranges::stable_sort(cameras, {}, &Camera::order);
    SDL_RenderSetClipRect(renderer, nullptr);
    SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255);
    SDL_RenderClear(renderer);

    for (const Camera* camera : cameras) {
        float pixelsPerUnit = static_cast<float>(height) * camera->viewport.size.y / (camera->size * 2);
        Vec2 middle = camera->ToScreen(Vec2(camera->node.WorldPosition()));
        Vec2 eye(camera->node.WorldPosition());
        Affine toScreen{pixelsPerUnit, 0, 0, -pixelsPerUnit, middle.x - eye.x * pixelsPerUnit,
                        static_cast<float>(height) - middle.y + eye.y * pixelsPerUnit};
        Painter painter(renderer);
        Rect view{camera->viewport.min * Vec2(width, height), camera->viewport.size * Vec2(width, height)};
        view.min.y = static_cast<float>(height) - view.Max().y;
        painter.clip = view;
        painter.Fill(view, camera->background);

        Collector collector(*camera, toScreen);
        for (Node* root : stage.Roots()) collector.Visit(*root, {&collector.all, 1, view, false});
        DrawGroup(collector.all, painter, toScreen);
    }
    if (window) SDL_RenderPresent(renderer);
    else SDL_RenderFlush(renderer);
}
