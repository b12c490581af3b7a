// Binds the members of a component to the nodes below it, by name. Views have this; any component may inherit it.
//     WIDGET(Label, waveText);            the Label on the node "waveText", or the first one below that node
//     OPTIONAL_WIDGET(Node, newRecord);   a hidden placeholder if the layout has no such node
//     WIDGETS(ItemView, items, 10);       all nodes named "items", else the children of "items"; 10 in a plain layout
//     VALUE(float, duration, 0.3f);       the layout may override it: "WaveStartView": {"duration": 0.5}
// Widgets are plain references. They are valid from the constructor on and stay safe to use if the widget is destroyed
// before its owner. The search doesn't enter nested views. A missing widget is created from UI/Kit/<type>, so that
// every screen runs; if the screen has a layout file, that is logged as an error.
#pragma once

#include <stdexcept>
#include <vector>

#include "Engine/Reflect.h"
#include "Engine/Scene/Node.h"

// A fixed list of widgets that are filled together.
template <class T>
class WidgetList {
  public:
    size_t size() const { return widgets.size(); }
    T& operator[](size_t index) const { return *widgets.at(index); }

    struct Iterator {
        T* const* at;
        T& operator*() const { return **at; }
        Iterator& operator++() { return ++at, *this; }
        bool operator==(const Iterator&) const = default;
    };
    Iterator begin() const { return {widgets.data()}; }
    Iterator end() const { return {widgets.data() + widgets.size()}; }

    void Only(int index) const {
        for (size_t i = 0; i < size(); ++i) (*this)[i].Show(static_cast<int>(i) == index);
    }
    void First(int count) const {
        for (size_t i = 0; i < size(); ++i) (*this)[i].Show(static_cast<int>(i) < count);
    }

    // Fills one widget per item and hides the rest; surplus items are dropped. `make` returns the record of a view
    // (default: the item itself), or it takes the widget too: [](Label& label, const Reward& reward) {...}
    template <class Items, class F = std::identity>
    void Fill(const Items& items, F&& make = {}) const {
        size_t used = 0;
        for (const auto& item : items) {
            if (used == size()) break;
            T& widget = (*this)[used++];
            if constexpr (std::invocable<F&, T&, decltype(item)>)
                widget.Show(true), make(widget, item);
            else
                widget.Display(make(item));
        }
        while (used < size()) (*this)[used++].Show(false);
    }

    std::vector<T*> widgets;
};

class Bindings {
  public:
    static constexpr bool LooksAround = true;  // Created after the other components of its node.

    Bindings();

    struct Wanted {  // A widget that a class declares.
        std::string name, type;
        std::string address;  // The widget's default layout; empty if there is none.
        Vec2 size{0, 0};
        int count = 0;  // Above 0 for a list.
    };
    static std::vector<Wanted> Ask(const ComponentType& type, std::vector<std::string>& operations);

    template <class T>
    T& BindWidget(std::string_view name, std::string_view type, bool optional = false) {
        return static_cast<T&>(Bind(name, Kind::Of<T>(type), optional));
    }
    template <class T>
    WidgetList<T> BindWidgets(std::string_view name, std::string_view type, int count = 4) {
        WidgetList<T> list;
        for (Object* widget : BindAll(name, Kind::Of<T>(type), count)) list.widgets.push_back(static_cast<T*>(widget));
        return list;
    }
    template <class T>
    T BindValue(std::string_view name, T* place, std::type_identity_t<T> otherwise = {}) {
        values.push_back({name, &TypeOf<T>(), place});
        return otherwise;
    }

  protected:
    void SetValues(const Json& authored);
    void FinishBinding() { names = {}; }

  private:
    struct Kind {  // How to find and create one widget type.
        std::string_view name;
        Object* (*get)(Node&);  // Looks on this node only.
        Object* (*add)(Node&);  // Null if the type can't be created.

        template <class T>
        static Kind Of(std::string_view name) {
            if constexpr (std::same_as<T, Node>) {
                return {name, [](Node& node) -> Object* { return &node; }, nullptr};
            } else {
                Kind kind{name, [](Node& node) -> Object* { return node.Get<T>(); }, nullptr};
                if constexpr (std::default_initializable<T>)
                    kind.add = [](Node& node) -> Object* { return &node.Add(component::RegisteredType<T>()); };
                return kind;
            }
        }
    };
    struct Value {
        std::string_view name;
        const TypeInfo* type;
        void* place;
    };
    struct Name {
        std::string_view name;
        Node* node;
        int level;
    };

    Object& Bind(std::string_view name, const Kind& kind, bool optional);
    std::vector<Object*> BindAll(std::string_view name, const Kind& kind, int count);
    std::span<const Name> Find(std::string_view name);
    static Object* Look(Node& at, const Kind& kind);
    Object& Make(Node& parent, std::string_view name, const Kind& kind, int count = 0);
    Object& Hold(Object& widget);
    void Miss(std::string_view name, const Kind& kind) const;

    Node& root;
    std::vector<Name> names;  // A lookup cache, used only while binding.
    std::vector<Value> values;
    std::vector<Pin> pins;
};

#define WIDGET(Type, name) Type& name = this->template BindWidget<Type>(#name, #Type)
#define OPTIONAL_WIDGET(Type, name) Type& name = this->template BindWidget<Type>(#name, #Type, true)
#define WIDGETS(Type, name, ...) \
    const WidgetList<Type> name = this->template BindWidgets<Type>(#name, #Type __VA_OPT__(, ) __VA_ARGS__)
#define VALUE(Type, name, ...) Type name = this->template BindValue<Type>(#name, &name __VA_OPT__(, ) __VA_ARGS__)
