// How a component gets hold of what stands below its node. Views have this; any other component may inherit it, too.
//     WIDGET(Label, waveText);             the Label of the node "waveText", or of the first one in it
//     OPTIONAL_WIDGET(Node, newRecord);    a hidden stand-in when the layout has none
//     WIDGETS(ItemView, items, 10);        all nodes "items", else all that the node "items" holds; 10 where nothing is
//     drawn yet VALUE(float, duration, 0.3f);        unless the layout says otherwise: "WaveStartView": {"duration":
//     0.5}
// They are real references, there from the constructor on, and stay safe to use when the widget ends before its owner.
// The names are those of the owner's own nodes: what a nested view holds is its own affair. A missing widget is made on
// the spot from UI/Kit/<type>, so that every screen runs; where a layout was drawn, it is logged as a mistake.
#pragma once

#include <stdexcept>
#include <vector>

#include "Engine/Reflect.h"
#include "Engine/Scene/Node.h"

// Widgets that are filled together.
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

    // One widget for each item, as far as they go; the others are hidden. Views get the record that `make` returns for
    // the item (without `make`: the item itself); anything else is handed over: [](Label& label, const Reward& reward)
    // {...}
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
    static constexpr bool LooksAround = true;  // whatever else is on its node is there before it

    Bindings();

    struct Wanted {  // a widget that a class asks for
        std::string name, type;
        std::string address;  // of its ready piece; empty when there is none
        Vec2 size{0, 0};
        int count = 0;  // above 0: a list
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
    struct Kind {  // of widget
        std::string_view name;
        Object* (*get)(Node&);  // on this node
        Object* (*add)(Node&);  // null when it can't be made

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
    std::vector<Name> names;  // while the widgets are bound
    std::vector<Value> values;
    std::vector<Pin> pins;
};

#define WIDGET(Type, name) Type& name = this->template BindWidget<Type>(#name, #Type)
#define OPTIONAL_WIDGET(Type, name) Type& name = this->template BindWidget<Type>(#name, #Type, true)
#define WIDGETS(Type, name, ...) \
    const WidgetList<Type> name = this->template BindWidgets<Type>(#name, #Type __VA_OPT__(, ) __VA_ARGS__)
#define VALUE(Type, name, ...) Type name = this->template BindValue<Type>(#name, &name __VA_OPT__(, ) __VA_ARGS__)
