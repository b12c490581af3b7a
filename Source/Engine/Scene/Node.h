// A node of the scene graph, with a transform and components. Nodes have no behaviour of their own.
// A node can also have a rectangle (a size, and anchors in its parent's rectangle). The UI is built from those; the
// battlefield mostly does without.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Engine/Geometry.h"
#include "Engine/Scene/Component.h"

enum class Keep { Local, World };  // which transform is preserved when the parent changes

class Node final : public Object {
  public:
    explicit Node(std::string name = {}) : name(std::move(name)) {}
    void Destroy();  // every Ref becomes null at once; the memory is freed later

    std::string name;
    std::string tag;
    std::string layer = "Default";  // for physics, cameras and look-ups
    bool ignoreLayout = false;      // A row, column or grid on its parent neither places nor measures it.

    // ---- the tree
    Node* Parent() const { return parent; }
    size_t ChildCount() const { return children.size(); }
    Node& Child(size_t index) const { return *children.at(index); }
    std::vector<Ref<Node>> Children() const;  // a copy, so that children may be added or removed during iteration
    Node& AddChild(std::string name);
    Node& AddChild(Own<Node> tree);
    void SetParent(Node& parent, Keep keep = Keep::World);
    size_t SiblingIndex() const;
    void SetSiblingIndex(size_t index);
    void ToFront() { SetSiblingIndex(SIZE_MAX); }
    void DestroyChildren();
    // A counter that changes whenever a child is added, removed, reordered, activated or deactivated.
    uint32_t Family() const { return family; }
    Node* Find(std::string_view path) const;       // "ButtonRoot/Icon", starting at a direct child; null if absent
    Node* FindBelow(std::string_view name) const;  // any descendant, breadth first
    bool IsBelow(const Node& other) const;         // also true for the node itself

    // ---- activity
    bool ActiveSelf() const { return active; }
    bool Active() const { return activeAbove && active; }  // it and all its ancestors are active
    void SetActive(bool value);
    void Show(bool on = true) { SetActive(on); }  // the same call as on widgets

    // ---- components
    template <class T, class... A>
    T& Add(A&&... args);
    template <class T>
    T* Get() const;  // of this class, a subclass or an interface; null if absent
    template <class T>
    T& GetOrAdd() {
        T* found = Get<T>();
        return found ? *found : Add<T>();
    }
    template <class T>
    T* GetBelow() const;  // on this node or a descendant, depth first, including inactive ones
    template <class T>
    T* GetAbove() const;  // on this node or the nearest ancestor
    template <class T>
    std::vector<T*> GetAllBelow() const;
    Component& Add(const ComponentType& type);
    Component* Find(const ComponentType& type) const;  // of exactly this class
    void Remove(Component& component);
    const std::vector<Own<Component>>& Components() const { return components; }

    // ---- transform; a node with a rectangle is positioned by its pivot
    Vec3 Position() const;
    void SetPosition(Vec3 local);
    void SetPosition(Vec2 local) { SetPosition(Vec3(local, depth)); }
    float Rotation() const { return rotation; }
    void SetRotation(float degrees);
    Vec2 Scale() const { return scale; }
    void SetScale(Vec2 value);
    void SetScale(float value) { SetScale(Vec2(value, value)); }
    // An extra scale about the rectangle's centre, for effects that must not touch Scale().
    void SetSwell(float value);

    const Affine& World() const;  // local to world
    Vec3 WorldPosition() const;
    void SetWorldPosition(Vec3 position);
    void SetWorldPosition(Vec2 position) { SetWorldPosition(Vec3(position, WorldPosition().z)); }
    float WorldRotation() const { return World().Degrees(); }
    void SetWorldRotation(float degrees);
    Vec2 ToLocal(Vec2 world) const { return World().Inverse().Apply(world); }

    // ---- the rectangle
    struct Frame {
        Vec2 anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f};  // fractions of the parent's rectangle
        Vec2 pivot{0.5f, 0.5f};
        Vec2 position{0, 0};  // of the pivot, relative to the anchors
        Vec2 size{0, 0};      // added to the distance between the anchors
    };
    bool HasFrame() const { return framed; }
    const Frame& GetFrame() const { return frame; }
    void SetFrame(const Frame& value);
    Vec2 AnchoredPosition() const { return frame.position; }
    void SetAnchoredPosition(Vec2 position);
    Vec2 Size() const;        // the actual size, whatever the anchors
    void SetSize(Vec2 size);  // sets the actual size and keeps the anchors
    void SetWidth(float width) { SetSize({width, Size().y}); }
    void SetHeight(float height) { SetSize({Size().x, height}); }
    Rect LocalRect() const { return {-frame.pivot * Size(), Size()}; }
    Vec2 WorldCenter() const { return World().Apply(LocalRect().Center()); }

    std::shared_ptr<const struct LayoutNode> source;  // the layout node that it was built from, if any

    uint32_t Version() const { return version; }  // changes whenever the world transform or size may have changed

  private:
    friend class Stage;
    friend class Component;
    void OnEnd() override;
    void Attach(Own<Component> component, const ComponentType& type);
    Own<Node> TakeChild(Node& child);
    void Created();  // runs OnCreate for a finished tree
    void ActivityChanged();
    void Moved();

    Node* parent = nullptr;
    std::vector<Own<Node>> children;
    std::vector<Own<Component>> components;
    uint32_t family = 0;
    bool active = true;
    bool activeAbove = false;  // attached to the stage, with all ancestors active
    bool built = false;        // OnCreate has run; components added from now on get it at once

    float depth = 0;
    float rotation = 0;
    Vec2 scale{1, 1};
    float swell = 1;
    Frame frame;
    bool framed = false;
    mutable bool placed = false;
    mutable Affine world;
    uint32_t version = 0;
};

namespace component {
// The node that the component under construction will belong to.
class Building {
  public:
    explicit Building(Node& node);
    ~Building();
    static Node& Current();

  private:
    Node* outer;
};
}  // namespace component

template <class T, class... A>
T& Node::Add(A&&... args) {
    component::Building building(*this);
    auto made = Make<T>(std::forward<A>(args)...);
    T& result = *made;
    Attach(std::move(made), component::TypeOfComponent<T>());
    return result;
}

template <class T>
T* Node::Get() const {
    for (const auto& component : components) {
        if (auto* found = dynamic_cast<T*>(component.Get())) return found;
    }
    return nullptr;
}

template <class T>
T* Node::GetBelow() const {
    if (T* found = Get<T>()) return found;
    for (const auto& child : children) {
        if (T* found = child->GetBelow<T>()) return found;
    }
    return nullptr;
}

template <class T>
T* Node::GetAbove() const {
    for (const Node* node = this; node; node = node->parent) {
        if (T* found = node->Get<T>()) return found;
    }
    return nullptr;
}

template <class T>
std::vector<T*> Node::GetAllBelow() const {
    std::vector<T*> found;
    auto visit = [&](auto& self, const Node& at) -> void {
        for (const auto& component : at.components) {
            if (auto* match = dynamic_cast<T*>(component.Get())) found.push_back(match);
        }
        for (const auto& child : at.children) self(self, *child);
    };
    visit(visit, *this);
    return found;
}
