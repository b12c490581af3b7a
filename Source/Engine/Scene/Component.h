// Base class of everything that gives a node its appearance, behaviour or input. The engine calls only the hooks that a
// class overrides. `node` and its children can be used from the constructor on.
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

// Run-time description of a component class.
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
    Own<Component> (*make)() = nullptr;  // null if it can't be created by name
    bool last = false;                   // created after the node's other components; set by T::LooksAround

    // Parses a layout's values once, to be applied to every instance. Missing values are taken from `base`. Null if the
    // class has no authored values.
    std::shared_ptr<const void> (*read)(const Json&, const JsonReading&, const void* base) = nullptr;
    void (*apply)(Component&, const std::shared_ptr<const void>& authored) = nullptr;

    static void Add(const ComponentType& type);               // keeps the reference; a duplicate name aborts start-up
    static const ComponentType* Find(std::string_view name);  // null when unknown
    [[noreturn]] static void ThrowUnregistered(std::string_view name);
};

class Component : public Object {
  public:
    Node& node;

    bool Enabled() const { return enabled; }
    void SetEnabled(bool value);              // turns the per-frame and input hooks on or off
    bool Running() const { return running; }  // enabled and on an active node
    const ComponentType& Type() const { return *type; }
    void Show(bool on = true);  // activates or deactivates the whole node

    // Calls an operation by name, as a layout's buttons and animations do. Returns false if there is no such operation.
    bool Invoke(std::string_view operation, std::string_view argument = {});
    bool Has(std::string_view operation) const;
    const std::vector<class Operation*>& Operations() const { return operations; }

    // Hooks. They are public so that the engine can detect overrides; a subclass may make its own private.
    virtual void OnCreate() {}      // once, even if inactive, after its tree is built and its authored values are set
    virtual void OnEnable() {}      // whenever it starts running
    virtual void OnStart() {}       // once, before its first OnUpdate
    virtual void OnUpdate() {}      // every frame while it runs
    virtual void OnLateUpdate() {}  // after tasks and tweens
    virtual void OnDisable() {}     // whenever it stops running
    virtual void OnDestroy() {}     // once, while it is still intact
    virtual void OnPointerDown(const PointerEvent&) {}
    virtual void OnPointerUp(const PointerEvent&) {}  // sent to the receiver of the press, wherever it is released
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
    void Refresh();  // starts or stops running to match its state

    const ComponentType* type = nullptr;
    std::shared_ptr<const void> authored;  // the values from its layout
    std::vector<class Operation*> operations;
    bool enabled = true;
    bool running = false;
    bool created = false;
    bool started = false;
    bool listed = false;      // in the stage's update list
    bool listedLate = false;  // in the stage's late-update list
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
        // braces force left-to-right evaluation
        std::tuple<std::decay_t<A>...> values{Take<std::decay_t<A>>(argument)...};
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

// ---- registration ---------------------------------------------------------------------------------------------------

namespace component {

// An overridden hook has another member pointer type than Component's, or is inaccessible from here.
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
                // The class parses the JSON itself.
                if constexpr (std::same_as<Authored, Json>)
                    *values = values->With(json);
                else
                    ReadJson(json, TypeOf<Authored>(), values.get(), reading);
                return values;
            };
            t.apply = [](Component& component, const std::shared_ptr<const void>& authored) {
                auto values = std::static_pointer_cast<const Authored>(authored);
                // The class keeps the shared values.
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

// The type of a class with a REGISTER_COMPONENT, else null. Unlike TypeOfComponent, it doesn't make every file that
// names the class compile its constructor and the reader of its layout values again.
template <class T>
inline const ComponentType* registered = nullptr;

template <class T>
const ComponentType& RegisteredType() {
    if (!registered<T>) ComponentType::ThrowUnregistered(NameOf<T>());
    return *registered<T>;
}

template <class T>
struct Registration {
    Registration() { ComponentType::Add(*(registered<T> = &TypeOfComponent<T>())); }
};

}  // namespace component

// Put this in the class's .cpp so that layouts can name it. A class with a record `Authored` and a function
// `Apply(const Authored&)` takes its values from the layout: "Image": {"picture": "ui/panel"}.
#define REGISTER_COMPONENT(Class) static const ::component::Registration<Class> Class##Registration
