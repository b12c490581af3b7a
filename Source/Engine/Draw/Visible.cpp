#include "Engine/Draw/Visible.h"

#include <deque>

#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Canvas.h"
#include "Engine/Scene/Stage.h"

namespace {

struct Item {  // one graphic, or a group whose items are drawn together
    int layer = 0, order = 0;
    float depth = 0;
    Visible visible;
    struct Group* group = nullptr;

    auto Key() const { return std::tuple(layer, order, -depth); }
};
struct Group {
    std::vector<Item> items;
    bool sorted = false;  // a canvas keeps the order of its tree
};

struct Above {  // what a node inherits
    Group* group;
    float opacity = 1;
    bool catchesHits = true;
    std::optional<Rect> clip;
    bool onCanvas = false;
};

class Collector {
  public:
    Collector(const Camera& camera, bool transparentToo)
        : camera(camera), toPixels(camera.ToPixels()), transparentToo(transparentToo) { all.sorted = true; }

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
                above.catchesHits &= fading->catchesHits;
            }
        }
        if (above.opacity <= 0 && !transparentToo) return;
        bool masks = false;
        for (const auto& component : node.Components()) {
            if (!component->Running()) continue;
            if (auto* graphic = dynamic_cast<Graphic*>(component.Get())) Add(*graphic, above);
            masks |= dynamic_cast<Mask*>(component.Get()) != nullptr;
        }
        if (masks) {
            Rect area = InPixels(node, node.LocalRect());
            above.clip = above.clip ? above.clip->Intersect(area) : area;
        }
        for (size_t i = 0; i < node.ChildCount(); ++i) Visit(node.Child(i), above);
    }

  private:
    Group& Open(Group& where, const Sorting& sorting, const Node& node, bool sorted) {
        Group& group = groups.emplace_back();
        group.sorted = sorted;
        where.items.push_back({Sorting::LayerIndex(sorting.layer), sorting.order, node.WorldPosition().z, {}, &group});
        return group;
    }

    Rect InPixels(const Node& node, const Rect& local) const {
        Affine place = toPixels * node.World();
        Vec2 a = place.Apply(local.min), b = place.Apply(local.Max()), c = place.Apply({local.min.x, local.Max().y}),
             d = place.Apply({local.Max().x, local.min.y});
        Vec2 low = glm::min(glm::min(a, b), glm::min(c, d)), high = glm::max(glm::max(a, b), glm::max(c, d));
        return {low, high - low};
    }

    void Add(Graphic& graphic, const Above& above) {
        if (!camera.layers.empty() && std::ranges::find(camera.layers, graphic.node.layer) == camera.layers.end()) return;
        Item item{.visible = {&graphic, above.opacity, above.catchesHits, above.clip}};
        Group* where = above.group;
        if (auto* sprite = dynamic_cast<Sprite*>(&graphic)) {
            item.layer = Sorting::LayerIndex(sprite->sorting.layer);
            item.order = sprite->sorting.order;
            item.depth = graphic.node.WorldPosition().z;
            if (above.onCanvas) where = &all;
        }
        where->items.push_back(std::move(item));
    }

    const Camera& camera;
    const Affine toPixels;
    const bool transparentToo;
    std::deque<Group> groups;
};

void Append(Group& group, std::vector<Visible>& list) {
    if (group.sorted) std::ranges::stable_sort(group.items, {}, &Item::Key);
    for (Item& item : group.items) {
        if (item.group) Append(*item.group, list);
        else list.push_back(std::move(item.visible));
    }
}

}  // namespace

std::vector<Visible> FindVisible(const Camera& camera, bool transparentToo) {
    Collector collector(camera, transparentToo);
    for (Node* root : Service<Stage>().Roots()) collector.Visit(*root, {.group = &collector.all, .clip = camera.PixelArea()});
    std::vector<Visible> list;
    Append(collector.all, list);
    return list;
}
