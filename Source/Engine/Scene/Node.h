// A thing on the stage: a place in a tree, with a position and components. Nodes carry no behaviour of their own.
// Every node can have a rectangle (a size, and anchors that tie it to its parent's rectangle); user interfaces are
// built from those, the battlefield mostly does without.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Engine/Geometry.h"
#include "Engine/Scene/Component.h"

enum class Keep { Local, World };  // which placement stays when the parent changes

class Node final : public Object {
  public:
    explicit Node(std::string name = {}) : name(std::move(name)) {}
    void Destroy();  // gone at once for everybody; its memory follows later

    std::string name;
    std::string tag;
    std::string layer = "Default";  // for physics, cameras and look-ups
    bool ignoreLayout = false;      // A row, column or grid on its parent neither places nor measures it.

    // ---- the tree
    Node* Parent() const { return parent; }
    size_t ChildCount() const { return children.size(); }
    Node& Child(size_t index) const { return *children.at(index); }
    std::vector<Ref<Node>> Children() const;  // a copy: children may come and go while it is walked
    Node& AddChild(std::string name);
    Node& AddChild(Own<Node> tree);
    void SetParent(Node& parent, Keep keep = Keep::World);
    size_t SiblingIndex() const;
    void SetSiblingIndex(size_t index);
    void ToFront() { SetSiblingIndex(SIZE_MAX); }
    void DestroyChildren();
    // changes whenever children come, go, change places, appear or disappear
    uint32_t Family() const { return family; }
    Node* Find(std::string_view path) const;       // "ButtonRoot/Icon", children only; null when there is none
    Node* FindBelow(std::string_view name) const;  // anywhere below, the nearest level first
    bool IsBelow(const Node& other) const;         // itself included

    // ---- activity
    bool ActiveSelf() const { return active; }
    bool Active() const { return activeAbove && active; }  // it and all above it
    void SetActive(bool value);
    void Show(bool on = true) { SetActive(on); }  // as one says it of a widget

    // ---- components
    template <class T, class... A>
    T& Add(A&&... args);
    template <class T>
    T* Get() const;  // of this class, a derived one, or an interface; null when there is none
    template <class T>
    T& GetOrAdd() {
        T* found = Get<T>();
        return found ? *found : Add<T>();
    }
    template <class T>
    T* GetBelow() const;  // on it or below, parents before their children; inactive ones too
    template <class T>
    T* GetAbove() const;  // on it or the nearest node above
    template <class T>
    std::vector<T*> GetAllBelow() const;
    Component& Add(const ComponentType& type);
    Component* Find(const ComponentType& type) const;  // of exactly this class
    void Remove(Component& component);
    const std::vector<Own<Component>>& Components() const { return components; }

    // ---- placement; of a node with a rectangle the position is that of its pivot
    Vec3 Position() const;
    void SetPosition(Vec3 local);
    void SetPosition(Vec2 local) { SetPosition(Vec3(local, depth)); }
    float Rotation() const { return rotation; }
    void SetRotation(float degrees);
    Vec2 Scale() const { return scale; }
    void SetScale(Vec2 value);
    void SetScale(float value) { SetScale(Vec2(value, value)); }
    // a further scale about the middle of its rectangle, for looks that must leave Scale() alone
    void SetSwell(float value);

    const Affine& World() const;  // from local points to the world
    Vec3 WorldPosition() const;
    void SetWorldPosition(Vec3 position);
    void SetWorldPosition(Vec2 position) { SetWorldPosition(Vec3(position, WorldPosition().z)); }
    float WorldRotation() const { return World().Degrees(); }
    void SetWorldRotation(float degrees);
    Vec2 ToLocal(Vec2 world) const { return World().Inverse().Apply(world); }

    // ---- the rectangle
    struct Frame {
        Vec2 anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f};  // parts of the parent's rectangle
        Vec2 pivot{0.5f, 0.5f};
        Vec2 position{0, 0};  // of the pivot, from its place between the anchors
        Vec2 size{0, 0};      // added to the distance between the anchors
    };
    bool HasFrame() const { return framed; }
    const Frame& GetFrame() const { return frame; }
    void SetFrame(const Frame& value);
    Vec2 AnchoredPosition() const { return frame.position; }
    void SetAnchoredPosition(Vec2 position);
    Vec2 Size() const;        // as it stands now, whatever the anchors
    void SetSize(Vec2 size);  // keeps the anchors and changes what they add
    void SetWidth(float width) { SetSize({width, Size().y}); }
    void SetHeight(float height) { SetSize({Size().x, height}); }
    Rect LocalRect() const { return {-frame.pivot * Size(), Size()}; }
    Vec2 WorldCenter() const { return World().Apply(LocalRect().Center()); }

    std::shared_ptr<const struct LayoutNode> source;  // how it was built, if from a layout

    uint32_t Version() const { return version; }  // changes whenever the node's world placement or size may have

  private:
    friend class Stage;
    friend class Component;
    void OnEnd() override;
    void Attach(Own<Component> component, const ComponentType& type);
    Own<Node> TakeChild(Node& child);
    void Created();  // the creation hooks of a finished tree
    void ActivityChanged();
    void Moved();

    Node* parent = nullptr;
    std::vector<Own<Node>> children;
    std::vector<Own<Component>> components;
    uint32_t family = 0;
    bool active = true;
    bool activeAbove = false;  // stands on the stage, below active nodes only
    bool built = false;        // the creation hooks have run, or run as components are added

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
