/*
 * Keeps a tree of nodes, their components and their cached world transforms consistent while hooks
 * change it. A tree assembled on its own waits until AddChild puts it under a built node: Created
 * then runs OnCreate through it, and ActivityChanged lets the components start. Setters of the
 * transform end in Moved, which drops cached results, and World computes them again on demand.
 * Loops that call hooks run by index or over a list moved out beforehand, since a hook may change
 * the list.
 */
#include "Engine/Scene/Node.h"

#include <algorithm>
#include <stdexcept>

#include "Engine/Log.h"
#include "Engine/Scene/Stage.h"

// ---- components -----------------------------------------------------------------------------------------------------

namespace component {

namespace {
Node* building = nullptr;
}

// Remembers the outer node, so that a component's constructor can add components to another node
// and then go on with its own.
Building::Building(Node& node) : outer(std::exchange(building, &node)) {}
Building::~Building() { building = outer; }
Node& Building::Current() {
    if (!building) throw std::logic_error("components must be created with Node::Add");
    return *building;
}

}  // namespace component

void Node::Attach(Own<Component> made, const ComponentType& type) {
    Component& component = *made;
    component.type = &type;
    components.push_back(std::move(made));
    // Created does the rest once the tree is built. The flag below is set before the hook runs, so
    // that Created skips this component.
    if (!built) return;
    component.created = true;
    if (type.hooks & ComponentType::Create) Log::Guard(type.name, [&] { component.OnCreate(); });
    component.Refresh();
}

Component& Node::Add(const ComponentType& type) {
    component::Building building(*this);
    auto made = type.make();
    Component& component = *made;
    Attach(std::move(made), type);
    return component;
}

Component* Node::Find(const ComponentType& type) const {
    auto it = std::ranges::find(components, &type, [](const auto& component) { return component->type; });
    return it == components.end() ? nullptr : it->Get();
}

void Node::Remove(Component& component) {
    auto it = std::ranges::find(components, &component, &Own<Component>::Get);
    if (it == components.end()) return;
    // Taken out of the list first, so hooks that run as it ends no longer find it on the node. It
    // ends when this function returns.
    Own<Component> ended = std::move(*it);
    components.erase(it);
}

void Node::Created() {
    if (built) return;
    // Set first: what OnCreate adds from here on is created at once by Attach or AddChild, and the
    // loops then pass over it. Refresh is left to AddChild, which calls ActivityChanged after the
    // whole subtree is created.
    built = true;
    for (size_t i = 0; i < components.size(); ++i) {
        Component& component = *components[i];
        if (component.created) continue;  // just added by another component's hook
        component.created = true;
        if (component.type->hooks & ComponentType::Create)
            Log::Guard(component.type->name, [&] { component.OnCreate(); });
    }
    for (size_t i = 0; i < children.size(); ++i) children[i]->Created();
}

// ---- lifetime -------------------------------------------------------------------------------------------------------

void Node::Destroy() {
    if (!Alive()) return;
    if (!parent) throw std::logic_error("only its owner can destroy a root node");
    Own<Node> ended = parent->TakeChild(*this);
}

void Node::OnEnd() {
    // Components stop running while siblings, children and parent are all still there; then the
    // components end, then the children. The parent is cleared last because SetActive and the
    // hooks may still use it.
    SetActive(false);
    for (auto& component : std::exchange(components, {})) component.Reset();
    DestroyChildren();
    parent = nullptr;
}

void Node::DestroyChildren() {
    // `family` rises with every change to the child list, and through SetActive with a child's own
    // flag. Code that edits `children` must keep this up.
    ++family;
    for (auto& child : std::exchange(children, {})) child.Reset();
}

// ---- the tree -------------------------------------------------------------------------------------------------------

std::vector<Ref<Node>> Node::Children() const {
    std::vector<Ref<Node>> list;
    list.reserve(children.size());
    for (const auto& child : children) list.emplace_back(*child);
    return list;
}

// Leaves the child's `parent` set, so its ending hooks can still reach it. The caller must attach
// the child elsewhere or let it end.
Own<Node> Node::TakeChild(Node& child) {
    auto it = std::ranges::find(children, &child, &Own<Node>::Get);
    if (it == children.end()) return {};  // all children are being destroyed, and one has destroyed a later one
    Own<Node> taken = std::move(*it);
    ++family;
    children.erase(it);
    return taken;
}

Node& Node::AddChild(std::string childName) { return AddChild(Make<Node>(std::move(childName))); }

Node& Node::AddChild(Own<Node> tree) {
    Node& child = *tree;
    child.parent = this;
    children.push_back(std::move(tree));
    ++family;
    child.Moved();
    if (built) child.Created();
    // An OnCreate hook may have destroyed the child.
    if (child.Alive()) child.ActivityChanged();
    return child;
}

void Node::SetParent(Node& newParent, Keep keep) {
    if (&newParent == parent) return;
    if (!parent || newParent.IsBelow(*this))
        throw std::logic_error("can't parent a node to its own subtree, or reparent a root");
    // Measured before the parent changes. `parent` is then set ahead of AddChild because
    // SetPosition subtracts the anchor point in the new parent. With Keep::World, a node at world
    // depth 5 gets depth 3 under a parent at 2.
    Affine before = World();
    float depthBefore = WorldPosition().z;
    Own<Node> me = parent->TakeChild(*this);
    parent = &newParent;
    if (keep == Keep::World) {
        Affine local = newParent.World().Inverse() * before;
        rotation = local.Degrees();
        scale = local.Scale();
        SetPosition(Vec3(local.x, local.y, depthBefore - newParent.WorldPosition().z));
    }
    newParent.AddChild(std::move(me));
}

size_t Node::SiblingIndex() const {
    if (!parent) return 0;
    return static_cast<size_t>(std::ranges::find(parent->children, this, &Own<Node>::Get) - parent->children.begin());
}

void Node::SetSiblingIndex(size_t index) {
    if (!parent) return;
    auto& siblings = parent->children;
    ++parent->family;
    auto from = siblings.begin() + static_cast<ptrdiff_t>(SiblingIndex());
    auto to = siblings.begin() + static_cast<ptrdiff_t>(std::min(index, siblings.size() - 1));
    // Shifts the nodes in between by one: in a b c d, moving a to 2 gives b c a d, and moving d to
    // 1 gives a d b c.
    if (from < to)
        std::rotate(from, from + 1, to + 1);
    else
        std::rotate(to, from, from + 1);
}

Node* Node::Find(std::string_view path) const {
    std::string_view first = path.substr(0, path.find('/'));
    for (const auto& child : children) {
        if (child->name != first) continue;
        return first.size() == path.size() ? child.Get() : child->Find(path.substr(first.size() + 1));
    }
    return nullptr;
}

// Searches level by level, so the match nearest to this node wins, and within a level the first
// one met. The node itself isn't tested.
Node* Node::FindBelow(std::string_view wanted) const {
    std::vector<const Node*> level{this};
    while (!level.empty()) {
        std::vector<const Node*> next;
        for (const Node* node : level) {
            for (const auto& child : node->children) {
                if (child->name == wanted) return child.Get();
                next.push_back(child.Get());
            }
        }
        level = std::move(next);
    }
    return nullptr;
}

bool Node::IsBelow(const Node& other) const {
    const Node* node = this;
    while (node && node != &other) node = node->parent;
    return node != nullptr;
}

void Node::SetActive(bool value) {
    if (active == value) return;
    active = value;
    if (parent) ++parent->family;
    ActivityChanged();
}

void Node::ActivityChanged() {
    // Called when this node's flag or its parent has changed. The components' hooks may modify the tree.
    activeAbove = parent ? parent->Active() : activeAbove;
    // Turns false if a hook destroys this node, which ends both loops before they touch its lists.
    Ref<Node> self = *this;
    for (size_t i = 0; self && i < components.size(); ++i) components[i]->Refresh();
    for (size_t i = 0; self && i < children.size(); ++i) {
        if (children[i]->activeAbove != Active()) children[i]->ActivityChanged();
    }
}

// ---- transform ------------------------------------------------------------------------------------------------------

void Node::Moved() {
    ++version;
    // World computes the parents first, so a cached child implies cached parents. Moving a node
    // ten times between two reads therefore walks its subtree once.
    if (!placed) return;  // then no descendant has a cached transform either
    placed = false;
    for (const auto& child : children) child->Moved();
}

// The point between the anchors that a framed node's position is relative to, in the parent's local space.
static Vec2 AnchorPoint(const Node::Frame& frame, const Node* parent) {
    if (!parent || !parent->HasFrame()) return {0, 0};
    Rect area = parent->LocalRect();
    Vec2 low = area.min + frame.anchorMin * area.size, high = area.min + frame.anchorMax * area.size;
    return low + (high - low) * frame.pivot;
}

Vec3 Node::Position() const { return {framed ? AnchorPoint(frame, parent) + frame.position : frame.position, depth}; }

void Node::SetPosition(Vec3 local) {
    Vec2 flat{local.x, local.y};
    frame.position = framed ? flat - AnchorPoint(frame, parent) : flat;
    depth = local.z;
    Moved();
}

void Node::SetRotation(float degrees) {
    rotation = degrees;
    Moved();
}

void Node::SetScale(Vec2 value) {
    scale = value;
    Moved();
}

void Node::SetSwell(float value) {
    if (swell == value) return;
    swell = value;
    Moved();
}

const Affine& Node::World() const {
    if (!placed) {
        Affine local = Affine::Make(Vec2(Position()), rotation, scale);
        if (swell != 1) {
            // Keeps the centre in place: with swell 1.2 and the centre at x 50, the shift is 50 *
            // -0.2 = -10, and 50 * 1.2 - 10 is 50 again. `scale` stays untouched, but children
            // grow too, as they build on this transform.
            Vec2 stays = LocalRect().Center() * (1 - swell);
            local = local * Affine{swell, 0, 0, swell, stays.x, stays.y};
        }
        world = parent ? parent->World() * local : local;
        placed = true;
    }
    return world;
}

Vec3 Node::WorldPosition() const {
    float z = 0;
    for (const Node* node = this; node; node = node->parent) z += node->depth;
    return {World().x, World().y, z};
}

void Node::SetWorldPosition(Vec3 position) {
    Vec2 local = parent ? parent->ToLocal(Vec2(position)) : Vec2(position);
    float above = parent ? parent->WorldPosition().z : 0;
    SetPosition(Vec3(local, position.z - above));
}

void Node::SetWorldRotation(float degrees) { SetRotation(degrees - (parent ? parent->WorldRotation() : 0)); }

void Node::SetFrame(const Frame& value) {
    frame = value;
    // From now on frame.position counts from the anchor point instead of the parent's origin.
    framed = true;
    Moved();
}

void Node::SetAnchoredPosition(Vec2 position) {
    framed = true;
    frame.position = position;
    Moved();
}

Vec2 Node::Size() const {
    if (frame.anchorMin == frame.anchorMax || !parent || !parent->framed) return frame.size;
    // Anchors 0.25 to 0.75 in a parent 400 wide add 200, so a frame.size.x of 10 gives 210. An
    // axis with equal anchors adds 0.
    return frame.size + (frame.anchorMax - frame.anchorMin) * parent->Size();
}

void Node::SetSize(Vec2 size) {
    framed = true;
    // Takes off the part that the anchors add: for a width of 300 with 200 from the anchors,
    // frame.size.x becomes 100.
    frame.size = size - (Size() - frame.size);
    Moved();
}
