/*
 * Holds the loaded scenes and the persistent root, and calls their components' hooks from the main
 * loop. Begin() enters a component in up to three lists; Update() empties the start list before it
 * runs the update list, and LateUpdate() runs its own list in the Late phase. The lists hold Refs,
 * so a component destroyed by another's hook turns up as null and is dropped. There is at least
 * one scene from construction on, which keeps activeScene a valid index.
 */
#include "Engine/Scene/Stage.h"

#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Ui/Image.h"

Stage::Stage() {
    persistent = NewRoot("Persistent");
    scenes.push_back({"", NewRoot("")});
    hooks.push_back(Loop().On(Phase::Update, Action<>(this, &Stage::Update)));
    hooks.push_back(Loop().On(Phase::Late, Action<>(this, &Stage::LateUpdate)));
}

Stage::~Stage() {
    // Done here because the members would go in reverse order, the persistent root before the
    // scenes and both after the hook lists.
    for (Scene& scene : scenes) scene.root.Reset();
    persistent.Reset();
}

Own<Node> Stage::NewRoot(std::string name) {
    auto root = Make<Node>(std::move(name));
    root->activeAbove = true;
    root->built = true;
    return root;
}

// ---- scenes ---------------------------------------------------------------------------------------------------------

Task<bool> Stage::Load(std::string address, Mode mode) {
    co_await PaintPictures(address);
    auto layout = Service<Assets>().Load<Layout>(address);
    if (!layout) co_return false;
    // Without a slash, rfind gives npos, and npos + 1 wraps to 0, so the whole address becomes the
    // name.
    std::string name = address.substr(address.rfind('/') + 1);
    std::vector<Scene> ended;
    if (mode == Mode::Replace) ended = std::exchange(scenes, {});
    scenes.push_back({name, NewRoot(name)});
    activeScene = scenes.size() - 1;
    ended.clear();  // the old scene's hooks see the new, still empty scene
    layout->Build(*scenes.back().root);
    co_return true;
}

bool Stage::Unload(std::string_view name) {
    auto it = std::ranges::find(scenes, name, &Scene::name);
    if (it == scenes.end()) return false;
    // Erasing shifts the indices, so the active scene is found again by name. With A, B, C loaded
    // and B active, unloading A first gives index 1 (C), then 0 (B). If no scene of that name is
    // left, the last one stays active.
    std::string active = ActiveScene();
    // Held until the return, so its nodes end when the list and the active index are in order
    // again.
    Own<Node> ended = std::move(it->root);
    scenes.erase(it);
    if (scenes.empty()) scenes.push_back({"", NewRoot("")});
    activeScene = scenes.size() - 1;
    SetActiveScene(active);
    return true;
}

std::vector<std::string> Stage::Loaded() const {
    std::vector<std::string> names;
    for (const Scene& scene : scenes) names.push_back(scene.name);
    return names;
}

std::string Stage::ActiveScene() const { return scenes[activeScene].name; }

bool Stage::SetActiveScene(std::string_view name) {
    auto it = std::ranges::find(scenes, name, &Scene::name);
    if (it == scenes.end()) return false;
    activeScene = static_cast<size_t>(it - scenes.begin());
    return true;
}

Node& Stage::Root() { return *scenes[activeScene].root; }
Node& Stage::Persistent() { return *persistent; }

std::vector<Node*> Stage::Roots() const {
    std::vector<Node*> roots;
    for (const Scene& scene : scenes) roots.push_back(scene.root.Get());
    roots.push_back(persistent.Get());
    return roots;
}

// ---- hooks ----------------------------------------------------------------------------------------------------------

void Stage::Begin(Component& component) {
    uint32_t hooks = component.type->hooks;
    if ((hooks & ComponentType::Start) && !component.started) starting.push_back(component);
    // The flag means "still in the list", so a component disabled and enabled again between two
    // passes is not entered twice.
    if ((hooks & ComponentType::Update) && !std::exchange(component.listed, true)) updating.push_back(component);
    if ((hooks & ComponentType::LateUpdate) && !std::exchange(component.listedLate, true))
        updatingLate.push_back(component);
}

// Calls the hook on the running components and drops the rest. Components enabled meanwhile wait for the next frame.
void Stage::ForEach(std::vector<Ref<Component>>& list, void (Component::*hook)(), bool Component::* listed) {
    size_t count = list.size(), kept = 0;
    for (size_t i = 0; i < count; ++i) {
        // A copy, since the hook may enable components and so reallocate the list.
        Ref<Component> component = list[i];
        if (component && component->running) Log::Guard(component->type->name, [&] { (*component.*hook)(); });
        if (component && component->running)
            list[kept++] = component;
        else if (component)
            (*component).*listed = false;
    }
    // Closes the gap before the entries added meanwhile. With 5 entries, 2 dropped and 1 added,
    // positions 3 and 4 are erased and 4 entries remain.
    list.erase(list.begin() + static_cast<ptrdiff_t>(kept), list.begin() + static_cast<ptrdiff_t>(count));
}

void Stage::Update() {
    // Repeats until nothing is added, so components enabled by an OnStart are started in this
    // frame too.
    while (!starting.empty()) {
        for (const Ref<Component>& component : std::exchange(starting, {})) {
            if (!component || !component->running || component->started) continue;
            component->started = true;
            Log::Guard(component->type->name, [&] { component->OnStart(); });
        }
    }
    ForEach(updating, &Component::OnUpdate, &Component::listed);
}

void Stage::LateUpdate() { ForEach(updatingLate, &Component::OnLateUpdate, &Component::listedLate); }

void Stage::Broadcast(uint32_t hook, void (Component::*call)(bool), bool value) {
    // Collected first, because a listener may add or destroy nodes while others are still to be
    // called.
    std::vector<Ref<Component>> listeners;
    for (Component* component : FindAll<Component>()) {
        if (component->running && (component->type->hooks & hook)) listeners.emplace_back(component);
    }
    for (const Ref<Component>& component : listeners) {
        if (component) Log::Guard(component->type->name, [&] { (*component.*call)(value); });
    }
}

void Stage::AppPause(bool paused) { Broadcast(ComponentType::AppPause, &Component::OnAppPause, paused); }
void Stage::AppFocus(bool focused) { Broadcast(ComponentType::AppFocus, &Component::OnAppFocus, focused); }
