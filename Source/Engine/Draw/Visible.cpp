/*
 * Walks the scene tree once for a camera and files its graphics into nested groups, then sorts the
 * groups that need it and flattens them into one list in draw order. Visit hands the inherited
 * state down by value, so a node's changes reach its children but not its siblings. Flattening has
 * to wait until the walk is over, since a node deep in the tree can still add to the outermost
 * group. The buffers are reused by the next call.
 */
#include "Engine/Draw/Visible.h"

#include <deque>
#include <tuple>

#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Canvas.h"
#include "Engine/Scene/Stage.h"

namespace {

using Part = ComponentType::Part;

struct Group;
struct Item {  // one graphic, or a group whose items are drawn together
    int layer, order;
    float depth;
    size_t place;    // its index in the group, which follows the tree
    size_t graphic;  // its index in `found`
    // Null for a graphic. For a group, `graphic` is not used.
    Group* group;

    bool operator<(const Item& o) const {
        // The depth is negated to put larger ones first: of 10 and 3, the item at 10 is drawn
        // first. The place differs within a group, so there are no ties and an unstable sort
        // suffices.
        return std::tuple(layer, order, -depth, place) < std::tuple(o.layer, o.order, -o.depth, o.place);
    }
};
struct Group {
    std::vector<Item> items;
    bool sorted = false;  // a canvas keeps the order of its tree
};

struct Above {  // the state that a node inherits
    Group* group;
    Visible look;
    float depth = 0;
    bool onCanvas = false;  // graphics are ordered by the tree here
    bool inCanvas = false;  // there is a canvas somewhere above
};

class Collector {  // reused between frames to avoid allocations
  public:
    std::vector<Visible> inOrder;

    void Collect(const Camera& from, bool transparentToo) {
        camera = &from;
        toPixels = from.ToPixels();
        hiddenToo = transparentToo;
        // The groups stay allocated; NewGroup hands them out again from the start.
        groupsUsed = 0;
        found.clear();
        inOrder.clear();
        all = &NewGroup(true);
        for (Node* root : Service<Stage>().Roots()) Visit(*root, {.group = all, .look = {.clip = from.PixelArea()}});
        Append(*all);
    }

  private:
    void Visit(const Node& node, Above above) {
        if (!node.ActiveSelf()) return;
        // Depths add up along the tree: a node at 3 under a parent at 2 has 5. This comes before
        // the components, which use it for their groups.
        above.depth += node.Position().z;
        bool graphics = false, masks = false;
        // State is gathered before the node's graphics are added, so they get it wherever they
        // stand among the components.
        for (const auto& component : node.Components()) {
            if (component->Type().drawing == Part::None || !component->Running()) continue;
            switch (component->Type().drawing) {
                case Part::None: break;
                case Part::Graphic: graphics = true; break;
                case Part::Mask: masks = true; break;
                case Part::Canvas: {
                    auto& canvas = static_cast<const Canvas&>(*component);
                    // Only the outermost canvas decides whether the camera sees it; if not, its
                    // whole subtree is left out.
                    if (!above.inCanvas && !canvas.IsSeenBy(*camera)) return;
                    // The exchange also records that there is a canvas now. A nested one that
                    // doesn't override leaves its graphics in the group they were in.
                    if (std::exchange(above.inCanvas, true) && !canvas.overrides) break;
                    above.group = &Open(*all, canvas.sorting, above.depth, false);
                    above.onCanvas = true;
                    break;
                }
                case Part::SortingGroup: {
                    auto& group = static_cast<const SortingGroup&>(*component);
                    above.group = &Open((above.onCanvas && !group.inTree) || group.atRoot ? *all : *above.group,
                                        group.sorting, above.depth, true);
                    // Graphics below with their own sorting now stay in this group; on a canvas,
                    // Add would put them into the outermost one.
                    above.onCanvas = false;
                    break;
                }
                case Part::TransparencyGroup: {
                    auto& group = static_cast<const TransparencyGroup&>(*component);
                    if (group.hidden) return;
                    // Two groups of 0.5 give 0.25. Negative values count as 0.
                    above.look.opacity *= std::max(0.0f, group.opacity);
                    above.look.catchesHits &= group.catchesHits;
                    break;
                }
            }
        }
        // A product of 0 stays 0 further down, so the subtree can be skipped.
        if (above.look.opacity == 0 && !hiddenToo) return;
        // The camera's layers filter just this node's graphics; its children are still visited. An
        // empty list admits every layer.
        if (graphics &&
            (camera->layers.empty() || std::ranges::find(camera->layers, node.layer) != camera->layers.end())) {
            for (const auto& component : node.Components()) {
                if (component->Type().drawing == Part::Graphic && component->Running())
                    Add(static_cast<Graphic&>(*component), above);
            }
        }
        // Comes after the node's own graphics, so a mask clips its children but not itself. Nested
        // masks intersect, starting from the clip that Collect sets.
        if (masks) above.look.clip = above.look.clip->Intersect((toPixels * node.World()).Around(node.LocalRect()));
        for (size_t i = 0; i < node.ChildCount(); ++i) Visit(node.Child(i), above);
    }

    void Add(Graphic& graphic, const Above& above) {
        static const Sorting plain;
        const Sorting* own = graphic.OwnSorting();
        // Put records found.size() as the graphic's index, so it must run before the push_back
        // below.
        Put(own && above.onCanvas ? *all : *above.group, own ? *own : plain, above.depth, nullptr);
        found.push_back(above.look);
        found.back().graphic = &graphic;
    }

    Group& NewGroup(bool sorted) {
        Group& group = groupsUsed < groups.size() ? groups[groupsUsed] : groups.emplace_back();
        ++groupsUsed;
        group.items.clear();
        group.sorted = sorted;
        return group;
    }
    Group& Open(Group& where, const Sorting& sorting, float depth, bool sorted) {
        Group& group = NewGroup(sorted);
        Put(where, sorting, depth, &group);
        return group;
    }
    void Put(Group& where, const Sorting& sorting, float depth, Group* group) {
        where.items.push_back(
            {Sorting::LayerIndex(sorting.layer), sorting.order, depth, where.items.size(), found.size(), group});
    }

    // A nested group is written out in full at its own place, so nothing from outside gets between
    // its items. Unsorted groups keep the order in which Visit filled them.
    void Append(Group& group) {
        if (group.sorted) std::ranges::sort(group.items, std::less<>());
        for (const Item& item : group.items) {
            if (item.group)
                Append(*item.group);
            else
                inOrder.push_back(found[item.graphic]);
        }
    }

    const Camera* camera = nullptr;
    Affine toPixels;
    bool hiddenToo = false;
    Group* all = nullptr;
    // A deque, because items and `all` point to groups, and growing a vector would move them.
    std::deque<Group> groups;
    size_t groupsUsed = 0;
    std::vector<Visible> found;  // in tree order
};

}  // namespace

const std::vector<Visible>& FindVisible(const Camera& camera, bool transparentToo) {
    auto& collector = Service<Collector>();
    collector.Collect(camera, transparentToo);
    return collector.inOrder;
}
