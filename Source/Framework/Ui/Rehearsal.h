// Shows one screen in isolation, for `draw` and the test of all screens. It sets up a camera, both canvases and the
// tables. A screen is shown with its record's `static Param Example()`, else with the default record, unless its .cpp
// lists examples. Those may also change the player's data:
//     SCREEN_EXAMPLE(MailPopup, Filled) { return {.tab = 1}; }
//     SCREEN_EXAMPLE(MailPopup, Empty) { OutGameClient::Role().mails.clear(); return {}; }
//     BATTLE_EXAMPLE(RecipePopup, Ready) { return {PlayerContainer::LocalPlayer()}; }      during a match
// An example that is named after another layout of the class is shown in that layout:
//     SCREEN_EXAMPLE(UnitItemView, UnitItemViewSmall) { return UnitItemParam::Example(); }
#pragma once

#include "Framework/Ui/ViewCanvas.h"

struct ScreenExample {
    const ComponentType* screen;
    std::string_view name;  // Empty for the record's own example.
    bool inBattle = false;
    void (*fill)(void* record) = nullptr;

    std::string FullName() const;  // "MailPopup_Empty"
    static bool Add(const ScreenExample& example);
    static std::vector<ScreenExample> All();  // At least one per registered screen, sorted by name.
};

#define SCREEN_EXAMPLE(Class, Name) DEFINE_SCREEN_EXAMPLE(Class, Name, false)
#define BATTLE_EXAMPLE(Class, Name) DEFINE_SCREEN_EXAMPLE(Class, Name, true)
#define DEFINE_SCREEN_EXAMPLE(Class, Name, inBattle)                                                              \
    static Class::Param Class##Name##Example();                                                                   \
    [[maybe_unused]] static const bool Class##Name##Added =                                                       \
        ScreenExample::Add({&component::TypeOfComponent<Class>(), #Name, inBattle,                                \
                            [](void* record) { *static_cast<Class::Param*>(record) = Class##Name##Example(); }}); \
    static Class::Param Class##Name##Example()

class Rehearsal {
  public:
    // Registers a set-up step that a library's screens need, such as a logged-in player. Lower orders run first.
    //     static const Rehearsal::Need player(10, LogIn);
    struct Need {
        Need(int order, void (*prepare)());
    };

    Rehearsal();
    // Both show the screen on the current scene's canvas. `record` is JSON, and replaces the example's record.
    static ViewBase& Show(const ScreenExample& example, std::string_view record = {});
    ViewBase& Show(const ScreenClass& screen, std::string_view record = {});

    // Lists the wires of a layout whose operation no component has.
    static std::vector<std::string> LooseWires(const Node& tree);
};
