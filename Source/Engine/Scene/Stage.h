// The root of the scene graph: the loaded scenes, and the nodes that survive scene changes.
// It runs the per-frame hooks of components in the order in which they were enabled.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Engine/MainLoop.h"
#include "Engine/Scene/Node.h"

class Camera;

class Stage {
  public:
    Stage();
    ~Stage();

    // ---- scenes; a scene is a layout, and its name is the last part of the layout's address
    enum class Mode { Replace, Add };
    Task<bool> Load(std::string address, Mode mode = Mode::Replace);  // logs an error and gives false if it is missing
    bool Unload(std::string_view name);
    std::vector<std::string> Loaded() const;
    std::string ActiveScene() const;
    bool SetActiveScene(std::string_view name);

    Node& Root();        // the active scene's root, the default parent of new nodes
    Node& Persistent();  // its descendants survive scene changes
    std::vector<Node*> Roots() const;

    Ref<Camera> MainCamera;  // the most recently enabled camera with `main` set

    // ---- searches over all scenes, inactive nodes included, in tree order
    template <class T>
    T* Find() {
        auto all = FindAll<T>();
        return all.empty() ? nullptr : all.front();
    }
    template <class T>
    std::vector<T*> FindAll(std::string_view layer = {});

    // Called when the application goes to the background or comes back, and when it loses or gains the focus.
    void AppPause(bool paused);
    void AppFocus(bool focused);

  private:
    friend class Component;
    friend class Node;
    struct Scene {
        std::string name;
        Own<Node> root;
    };
    void Begin(Component& component);
    void Update();
    void LateUpdate();
    void ForEach(std::vector<Ref<Component>>& list, void (Component::*hook)(), bool Component::* listed);
    void Broadcast(uint32_t hook, void (Component::*call)(bool), bool value);
    Own<Node> NewRoot(std::string name);

    std::vector<Scene> scenes;
    size_t activeScene = 0;
    Own<Node> persistent;
    std::vector<Ref<Component>> starting, updating, updatingLate;
    std::vector<Subscription> hooks;
};

template <class T>
std::vector<T*> Stage::FindAll(std::string_view layer) {
    std::vector<T*> found;
    for (Node* root : Roots()) {
        for (T* match : root->GetAllBelow<T>()) {
            if (layer.empty() || dynamic_cast<Component&>(*match).node.layer == layer) found.push_back(match);
        }
    }
    return found;
}
