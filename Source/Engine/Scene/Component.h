// The base of everything that gives a node looks, behaviour or input. Override the hooks that you need: only those are
// ever called. `node` is there from the constructor on, and so are the node's children.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "Engine/Action.h"
#include "Engine/Json.h"
#include "Engine/Object.h"

class Node;
struct PointerEvent;  // Engine/Ui/Pointer.h
class Component;
class Graphic;  // Engine/Draw
class Canvas;
class SortingGroup;
class TransparencyGroup;
class Mask;

// What the engine knows about a component class.
struct ComponentType {
    enum Hook : uint32_t {
        Create = 1,
        Enable = 2,
        Start = 4,
        Update = 8,
        LateUpdate = 16,
        Disable = 32,
        Destroy = 64,
        PointerDown = 128,
        PointerUp = 256,
        PointerClick = 512,
        PointerDrag = 1024,
        AppPause = 2048,
        AppFocus = 4096,
    };

    std::string_view name;
    uint32_t hooks = 0;
    enum class Part : uint8_t { None, Graphic, Canvas, SortingGroup, TransparencyGroup, Mask } drawing = Part::None;
    Own<Component> (*make)() = nullptr;  // null when it can't be made by name
    bool last = false;                   // made after the others that its layout puts on a node; T says LooksAround

    // A layout's values: read once, applied to every copy. Null when the class takes none.
    // what is missing is the base's
    std::shared_ptr<const void> (*read)(const Json&, const JsonReading&, const void* base) = nullptr;
    void (*apply)(Component&, const std::shared_ptr<const void>& authored) = nullptr;

    static void Add(const ComponentType& type);  // it stays there; twice the same name stops the program's start
    static const ComponentType* Find(std::string_view name);  // null when unknown
};

class Component : public Object {
  public:
    Node& node;

    bool Enabled() const { return enabled; }
    void SetEnabled(bool value);              // stops the per-frame and input hooks, not calls of its functions
    bool Running() const { return running; }  // enabled, on an active node
    const ComponentType& Type() const { return *type; }
    void Show(bool on = true);  // its node, with all that is on it

    // Calls an operation by name, as buttons and animations of a layout do. False when there is none of that name.
    bool Invoke(std::string_view operation, std::string_view argument = {});
    bool Has(std::string_view operation) const;
    const std::vector<class Operation*>& Operations() const { return operations; }

    // Hooks. They are public here so that the engine can see which ones a class overrides; a class may hide its own.
    virtual void OnCreate() {}      // once, when its tree is complete and its authored values are set, active or not
    virtual void OnEnable() {}      // whenever it begins to run
    virtual void OnStart() {}       // once, before its first OnUpdate
    virtual void OnUpdate() {}      // every frame while it runs
    virtual void OnLateUpdate() {}  // after tasks and tweens
    virtual void OnDisable() {}     // whenever it stops running
    virtual void OnDestroy() {}     // once, while everything of it is still there
    virtual void OnPointerDown(const PointerEvent&) {}
    virtual void OnPointerUp(const PointerEvent&) {}  // goes to whoever got the press, wherever it ends
    virtual void OnPointerClick(const PointerEvent&) {}
    virtual void OnPointerDrag(const PointerEvent&) {}  // every frame in which the pressed pointer moved
    virtual void OnAppPause(bool /*paused*/) {}
    virtual void OnAppFocus(bool /*focused*/) {}

  protected:
    Component();

  private:
    friend class Node;
    friend class Stage;
    friend class Operation;
    friend class Layout;
    void OnEnd() final;
    void Refresh();  // begins or stops running when it should

    const ComponentType* type = nullptr;
    std::shared_ptr<const void> authored;  // what its layout told it
    std::vector<class Operation*> operations;
    bool enabled = true;
    bool running = false;
    bool created = false;
    bool started = false;
    bool listed = false;      // among those with an OnUpdate
    bool listedLate = false;  // among those with an OnLateUpdate
};

// Makes a function callable by name from layouts and animations:
//     OPERATION(OnClickNumber);
//     void OnClickNumber(int number);       or a Task<>; none, one or two plain arguments
class Operation {
  public:
    template <class C, class R, class... A>
    Operation(Component& owner, std::string_view name, R (C::*method)(A...)) : name(name) {
        call = [&owner, method](std::string_view argument) { Apply(static_cast<C&>(owner), method, argument); };
        owner.operations.push_back(this);
    }
    Operation(const Operation&) = delete;

    std::string_view name;
    std::function<void(std::string_view)> call;

  private:
    static std::string_view NextArgument(std::string_view& rest);
    static void ReadArgument(std::string_view text, const TypeInfo& type, void* value);
    template <class T>
    static T Take(std::string_view& rest) {
        T value{};
        ReadArgument(NextArgument(rest), TypeOf<T>(), &value);
        return value;
    }
    template <class C, class R, class... A>
    static void Apply(C& object, R (C::*method)(A...), std::string_view argument) {
        std::tuple<std::decay_t<A>...> values{Take<std::decay_t<A>>(argument)...};  // braces: read from left to right
        std::apply(
            [&](auto&... v) {
                if constexpr (std::is_void_v<R>)
                    (object.*method)(v...);
                else if constexpr (std::same_as<R, Task<>>)
                    HandlerWatch::Started((object.*method)(v...));
                else
                    (object.*method)(v...).Detach();
            },
            values);
    }
};
#define OPERATION(method) \
    ::Operation method##Operation { *this, #method, &std::remove_pointer_t<decltype(this)>::method }

// ---- how a class becomes known --------------------------------------------------------------------------------------

namespace component {

// A class that declares the hook itself has a member function of its own, or one that can't be seen from here.
#define HOOK_IS_INHERITED(hook) requires { requires std::same_as<decltype(&T::hook), decltype(&Component::hook)>; }
template <class T>
constexpr uint32_t HooksOf() {
    using C = ComponentType;
    return (HOOK_IS_INHERITED(OnCreate) ? 0 : C::Create) | (HOOK_IS_INHERITED(OnEnable) ? 0 : C::Enable) |
           (HOOK_IS_INHERITED(OnStart) ? 0 : C::Start) | (HOOK_IS_INHERITED(OnUpdate) ? 0 : C::Update) |
           (HOOK_IS_INHERITED(OnLateUpdate) ? 0 : C::LateUpdate) | (HOOK_IS_INHERITED(OnDisable) ? 0 : C::Disable) |
           (HOOK_IS_INHERITED(OnDestroy) ? 0 : C::Destroy) | (HOOK_IS_INHERITED(OnPointerDown) ? 0 : C::PointerDown) |
           (HOOK_IS_INHERITED(OnPointerUp) ? 0 : C::PointerUp) |
           (HOOK_IS_INHERITED(OnPointerClick) ? 0 : C::PointerClick) |
           (HOOK_IS_INHERITED(OnPointerDrag) ? 0 : C::PointerDrag) | (HOOK_IS_INHERITED(OnAppPause) ? 0 : C::AppPause) |
           (HOOK_IS_INHERITED(OnAppFocus) ? 0 : C::AppFocus);
}
#undef HOOK_IS_INHERITED

template <class T>
constexpr ComponentType::Part DrawingPartOf() {
    using Part = ComponentType::Part;
    return std::is_base_of_v<Graphic, T>             ? Part::Graphic
           : std::is_base_of_v<Canvas, T>            ? Part::Canvas
           : std::is_base_of_v<SortingGroup, T>      ? Part::SortingGroup
           : std::is_base_of_v<TransparencyGroup, T> ? Part::TransparencyGroup
           : std::is_base_of_v<Mask, T>              ? Part::Mask
                                                     : Part::None;
}

template <class T>
const ComponentType& TypeOfComponent() {
    static const ComponentType type = [] {
        ComponentType t{.name = NameOf<T>(), .hooks = HooksOf<T>(), .drawing = DrawingPartOf<T>()};
        if constexpr (std::default_initializable<T>) t.make = [] { return Own<Component>(new T()); };
        t.last = requires { T::LooksAround; };
        if constexpr (requires { typename T::Authored; }) {
            using Authored = typename T::Authored;
            t.read = [](const Json& json, const JsonReading& reading, const void* base) -> std::shared_ptr<const void> {
                auto values = base ? std::make_shared<Authored>(*static_cast<const Authored*>(base))
                                   : std::make_shared<Authored>();
                // the class reads it by itself
                if constexpr (std::same_as<Authored, Json>)
                    *values = values->With(json);
                else
                    ReadJson(json, TypeOf<Authored>(), values.get(), reading);
                return values;
            };
            t.apply = [](Component& component, const std::shared_ptr<const void>& authored) {
                auto values = std::static_pointer_cast<const Authored>(authored);
                // to keep them
                if constexpr (requires(T& t) { t.Apply(values); })
                    static_cast<T&>(component).Apply(std::move(values));
                else
                    static_cast<T&>(component).Apply(*values);
            };
        }
        return t;
    }();
    return type;
}

template <class T>
struct Registration {
    Registration() { ComponentType::Add(TypeOfComponent<T>()); }
};

}  // namespace component

// In the class's .cpp: layouts may name it. A class with a record `Authored` and a function `Apply(const Authored&)`
// takes its values from the layout: "Image": {"picture": "ui/panel"}.
#define REGISTER_COMPONENT(Class) static const ::component::Registration<Class> Class##Registration
