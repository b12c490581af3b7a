/*
 * Sets up a small scene and shows single screens in it with example data. Examples and set-up
 * steps register themselves in static lists while the program starts. The constructor builds the
 * scene, loads the tables and then runs the steps, which can therefore use both. Show() picks the
 * factory and layout, fills the view's record and only then shows it. LooseWires() is independent
 * of this and checks the wires of a given tree.
 */
#include "Framework/Ui/Rehearsal.h"

#include "Data/RowInJson.h"
#include "Data/TableInfo.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Motion/Animator.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Ui/Button.h"
#include "Engine/Ui/Image.h"
#include "Engine/Ui/ScrollArea.h"
#include "Engine/Ui/Slider.h"
#include "Engine/Ui/TextInput.h"
#include "Engine/Ui/Toggle.h"

// A static inside a function exists from its first use on, so static initialisers in other source
// files can add to it in any order.
static std::vector<ScreenExample>& ListedExamples() {
    static std::vector<ScreenExample> all;
    return all;
}

// The result is always true; DEFINE_SCREEN_EXAMPLE needs a value to initialise its static constant
// with.
bool ScreenExample::Add(const ScreenExample& example) {
    ListedExamples().push_back(example);
    return true;
}

std::string ScreenExample::FullName() const {
    return name.empty() ? std::string(screen->name) : fmt::format("{}_{}", screen->name, name);
}

std::vector<ScreenExample> ScreenExample::All() {
    std::vector<ScreenExample> all = ListedExamples();
    for (const ScreenClass& screen : ScreenClass::All()) {
        bool listed = std::ranges::find(all, screen.type, &ScreenExample::screen) != all.end();
        // The record's own example is added even next to listed ones. A screen without any example
        // gets an entry without `fill`, which shows the default record. With Filled and Empty
        // listed and no example of its own, MailPopup yields just MailPopup_Empty and
        // MailPopup_Filled.
        if (screen.example || !listed) all.push_back({.screen = screen.type, .fill = screen.example});
    }
    std::ranges::sort(all, {}, &ScreenExample::FullName);
    return all;
}

// A multimap, because several steps may share an order; those run in the order of their
// registration.
static std::multimap<int, void (*)()>& Needs() {
    static std::multimap<int, void (*)()> all;
    return all;
}

Rehearsal::Need::Need(int order, void (*prepare)()) { Needs().emplace(order, prepare); }

static void MakeScene() {
    Node& root = Service<Stage>().Root();
    root.AddChild("Camera").Add<Camera>();
    Build("UI/PersistantCanvas", root);
    auto& canvas = root.AddChild("CanvasRoot").Add<CanvasRoot>();
    Node& ground = canvas.node.AddChild("ground");
    ground.SetFrame({.anchorMin = {0, 0}, .anchorMax = {1, 1}});
    ground.Add<Image>().Load("UI/Night");
    // Puts the ground ahead of the children that the canvas already has.
    ground.SetSiblingIndex(0);
}

Rehearsal::Rehearsal() {
    MakeScene();
    TableSheetHelper::LoadTable();
    for (const auto& [order, prepare] : Needs()) prepare();
}

ViewBase& Rehearsal::Show(const ScreenClass& screen, std::string_view record) {
    return Show(ScreenExample{.screen = screen.type, .fill = screen.example}, record);
}

ViewBase& Rehearsal::Show(const ScreenExample& example, std::string_view record) {
    // The class must be registered, as the result of Find() is dereferenced unchecked.
    const ScreenClass& screen = *ScreenClass::Find(example.screen->name);
    // The name of an example doubles as that of a layout. If no such layout exists, as for a plain
    // "Filled", the empty name is passed on instead.
    bool isLayout = Service<Assets>().Has<Layout>(screen.Address(example.name));
    ViewBase& view = CanvasRoot::Instance()->FactoryOf(screen.kind).Get(*screen.type, isLayout ? example.name : "");
    // With a given record `fill` is not called, so changes that the example makes to the player's
    // data don't happen either.
    if (!record.empty())
        ReadJson(Json::Parse(record, "record"), *screen.record, view.RecordData(), {"record", true, ReadRowPointer});
    else if (example.fill)
        example.fill(view.RecordData());
    view.Show();
    return view;
}

std::vector<std::string> Rehearsal::LooseWires(const Node& tree) {
    std::vector<std::string> loose;
    auto test = [&](const Component& from, const Wire& wire) {
        // Unset wires are skipped; a set one is looked up from the node of its own component.
        if (wire && !wire.Receiver(from.node)) {
            loose.push_back(fmt::format("{}: the {} of '{}' calls {}{}{}, which nobody has",
                                        from.node.source ? from.node.source->where : "", from.Type().name,
                                        from.node.name, wire.target, wire.target.empty() ? "" : ".", wire.operation));
        }
    };
    for (const Button* button : tree.GetAllBelow<Button>()) test(*button, button->click);
    for (const Toggle* toggle : tree.GetAllBelow<Toggle>()) test(*toggle, toggle->change);
    for (const Slider* slider : tree.GetAllBelow<Slider>()) test(*slider, slider->change);
    for (const ScrollArea* area : tree.GetAllBelow<ScrollArea>()) test(*area, area->scroll);
    for (const TextInput* input : tree.GetAllBelow<TextInput>())
        test(*input, input->change), test(*input, input->submit);
    for (const Animator* animator : tree.GetAllBelow<Animator>()) {
        for (const Animator::Clip& clip : animator->Clips()) {
            for (const Motions::Event& event : animator->Find(clip.name)->events)
                test(*animator, {.operation = event.call});
        }
    }
    return loose;
}
