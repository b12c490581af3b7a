/*
 * Keeps the registry of screen classes and manages the screens of one kind on one canvas. Get
 * looks for a registered view, then for one placed on the canvas, and otherwise creates one from
 * its layout; it stores the result in `views` under the layout name, or the class name if none is
 * given. The separate list `open` records what is on display: Join adds a screen at the end, Leave
 * removes it, and for pages the two also hide the covered page and bring back the uncovered one.
 */
#include "Framework/Ui/ViewFactory.h"

#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"
#include "Framework/ResourceAsset.h"
#include "Framework/Ui/PlainLayout.h"
#include "Framework/Ui/ViewCanvas.h"

// ---- registered classes ---------------------------------------------------------------------------------------------

static std::vector<ScreenClass>& Known() {
    // Built on first use, so an Add that runs during static initialization finds it ready whatever
    // the order of the source files.
    static std::vector<ScreenClass> all;
    return all;
}

void ScreenClass::Add(const ScreenClass& screen) { Known().push_back(screen); }
const std::vector<ScreenClass>& ScreenClass::All() { return Known(); }

const ScreenClass* ScreenClass::Find(std::string_view name) {
    auto found = std::ranges::find(Known(), name, [](const ScreenClass& screen) { return screen.type->name; });
    return found == Known().end() ? nullptr : &*found;
}

static std::string AddressOf(ViewKind kind, std::string_view name) {
    // Indexed by ViewKind, so the order must match the enum, as must that of Layers below. A Popup
    // named "SettingPopup" gives "UI/Popups/SettingPopup".
    constexpr std::string_view folders[] = {"UI/Views/", "UI/Popups/", "UI/Pages/"};
    return fmt::format("{}{}", folders[static_cast<size_t>(kind)], name);
}

std::string ScreenClass::Address(std::string_view name) const {
    return AddressOf(kind, name.empty() ? type->name : name);
}

const ScreenClass& ScreenClass::Drawing(const TypeInfo& record) {
    const ScreenClass* found = nullptr;
    for (const ScreenClass& screen : Known()) {
        // A popup or page wins over a plain view.
        if (screen.record != &record || (found && screen.kind == ViewKind::View)) continue;
        if (found && found->kind != ViewKind::View) {
            throw std::logic_error(
                fmt::format("both {} and {} draw a {}", found->type->name, screen.type->name, record.name));
        }
        // Reached by the first match, or by a popup or page that replaces a plain view found
        // earlier.
        found = &screen;
    }
    if (!found) throw std::logic_error(fmt::format("no screen draws a {}", record.name));
    return *found;
}

// ---- creating and finding -------------------------------------------------------------------------------------------

static constexpr std::string_view Layers[] = {"Views", "Popups", "Pages"};

ViewFactory::ViewFactory(ViewCanvas& canvas, ViewKind kind)
    : kind(kind), layer(canvas.Layer(Layers[static_cast<size_t>(kind)])), canvas(canvas) {
    // Supplies a plain layout only for a class's own address; a special layout name gets an empty
    // string. The function captures nothing, so it doesn't matter which factory set it last.
    // Without a slash, rfind gives npos, and adding 1 wraps to 0, which keeps the whole address.
    Layout::SetAuthor([](std::string_view address) {
        const ScreenClass* screen = ScreenClass::Find(address.substr(address.rfind('/') + 1));
        return screen && screen->Address() == address ? PlainLayout(*screen) : std::string();
    });
}

ViewBase* ViewFactory::FindExact(const ComponentType& type, std::string_view name) {
    std::string_view key = name.empty() ? type.name : name;
    // The entry can outlive its view; an empty reference falls through to the search.
    if (auto known = views.find(key); known != views.end() && known->second) return known->second.Get();

    // Adopts a view that was placed on this canvas. One that is part of another view must be asked for by its node's
    // name.
    ViewBase* found = nullptr;
    for (ViewBase* view : canvas.node.GetAllBelow<ViewBase>()) {
        if (&view->Type() != &type || view->OwnCanvas()) continue;
        if (name.empty() && view->node.Parent()->GetAbove<ViewBase>()) continue;
        // A node with the wanted name wins at once. Without a name, the first other candidate is
        // kept as a fallback while the search goes on.
        if (view->node.name == key) return view;
        if (name.empty() && !found) found = view;
    }
    return found;
}

ViewBase* ViewFactory::Find(const ComponentType& type, std::string_view name) {
    ViewBase* exact = FindExact(type, name);
    if (exact || !name.empty()) return exact;
    // The class may be registered under the name of a special layout, which FindExact doesn't try
    // when no name is given.
    for (const auto& [layout, view] : views) {
        if (view && &view->Type() == &type) return view.Get();
    }
    return nullptr;
}

ViewBase& ViewFactory::Create(const ComponentType& type, std::string_view name, Node* parent) {
    std::string address = AddressOf(kind, name.empty() ? type.name : name);
    // Without its special layout, a screen still has that of its class, or a plain one.
    if (!name.empty() && !Service<Assets>().Load<Layout>(address)) address = AddressOf(kind, type.name);
    Ref<Node> node = ResourceAsset::InstantiateAsset(address, true);
    // Deactivated before it joins the canvas, so the screen doesn't appear until it is shown.
    node->SetActive(false);
    node->SetParent(parent ? *parent : layer, Keep::Local);
    auto* view = static_cast<ViewBase*>(node->Find(type));
    if (!view) {
        Log::Once(LogLevel::Error, fmt::format("{}: the root has no {}", node->source->where, type.name));
        view = static_cast<ViewBase*>(&node->Add(type));
    }
    view->Regist(canvas, name.empty() ? type.name : name);
    view->Load();
    return *view;
}

ViewBase& ViewFactory::Get(const ComponentType& type, std::string_view name, Node* parent) {
    ViewBase* view = FindExact(type, name);
    if (!view) view = &Create(type, name, parent);
    // A new key starts with an empty reference, which differs from `view` and so leads into the
    // branch below. `parent` matters only when Create runs; a view that was found stays where it
    // is.
    auto& known = views[std::string(name.empty() ? type.name : name)];
    if (known != view) {  // Newly created, or placed in the scene.
        known = view;
        view->Regist(canvas, name.empty() ? type.name : name);
        view->Load();
    }
    return *view;
}

void ViewFactory::Release(ViewBase& view) {
    std::erase_if(views, [&](const auto& entry) { return entry.second == &view; });
    // Held by reference because the node may be gone after FreeInstance; the check below relies on
    // that.
    Ref<Node> node = view.node;
    view.OnRelease();
    ResourceAsset::FreeInstance(node);
    if (node && node->IsBelow(canvas.node)) node->Destroy();  // It didn't come from a pool.
}

void ViewFactory::Release() {
    // Takes the map's content out first, because Release(view) erases from `views` and would
    // otherwise invalidate this loop.
    for (auto& [name, view] : std::exchange(views, {})) {
        if (view) Log::Guard(name, [&] { Release(*view); });
    }
}

// ---- open screens ---------------------------------------------------------------------------------------------------

void ViewFactory::Join(ViewBase& view) {
    // Dead references must go first, since the loop below dereferences each page.
    std::erase(open, nullptr);
    if (kind == ViewKind::Page) {
        for (const Ref<ViewBase>& page : open) page->SetVisible(false);
    }
    open.emplace_back(view);
    view.node.ToFront();
}

void ViewFactory::Leave(ViewBase& view) {
    bool wasThere = std::erase(open, &view) > 0;
    std::erase(open, nullptr);
    // With pages A, B and C open, leaving C shows B again. Popups don't hide each other, so they
    // need nothing here.
    if (!wasThere || kind != ViewKind::Page || open.empty()) return;
    Ref<ViewBase> uncovered = open.back();
    uncovered->SetVisible(true);
    uncovered->node.ToFront();
}

void ViewFactory::CloseAll() {
    // Walks over a copy, so a Hide that leads to Leave can't disturb the loop.
    std::vector<Ref<ViewBase>> all = open;
    for (auto view = all.rbegin(); view != all.rend(); ++view) {
        if (*view) (*view)->Hide();
    }
}
