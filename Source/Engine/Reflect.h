// Run-time reflection of plain records and enumerations.
// A record is an aggregate without bases, constructors or macros. TypeOf<T>() describes it, and everything that walks
// records (equality, text, JSON, the wire notation, table rows, replicated state) is plain code over TypeInfo.
#pragma once

#include <array>
#include <boost/pfr.hpp>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <variant>
#include <vector>

#include "Engine/Object.h"
#include "Engine/OrderedMap.h"

// ---- names ----------------------------------------------------------------------------------------------------------

namespace reflect {

template <class T>
struct Wrapper {
    const T value;
};
#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wundefined-internal"  // of records in unnamed namespaces
template <class T>
extern const Wrapper<T> Phantom;  // never defined, only named
#pragma clang diagnostic pop

consteval std::string_view LastWord(std::string_view pretty) {
    pretty = pretty.substr(0, pretty.find_last_not_of("] ") + 1);
    return pretty.substr(pretty.find_last_of(".:> ") + 1);
}
template <auto Member>
consteval std::string_view MemberName() {
    std::string_view name = LastWord(__PRETTY_FUNCTION__);  // "... [Member = &Phantom<X>.value.configId]"
    if (name.ends_with('_')) name.remove_suffix(1);         // default_ is the member "default", a C++ keyword
    return name;
}
template <class T>
consteval std::string_view FullName() {  // "... [T = Table::PlayerUnit]"
    std::string_view pretty = __PRETTY_FUNCTION__;
    pretty.remove_prefix(pretty.find("T = ") + 4);
    return pretty.substr(0, pretty.size() - 1);
}
template <class E, E... V>
constexpr std::string_view EnumeratorList() {  // "... V = <EGrade::None, EGrade::Common, (EGrade)7>]"
    return __PRETTY_FUNCTION__;
}
template <class E, int First, int... I>
constexpr std::string_view EnumeratorList(std::integer_sequence<int, I...>) {
    return EnumeratorList<E, static_cast<E>(First + I)...>();
}

}  // namespace reflect

// The class name without namespaces and template arguments: "PlayerUnit". Keys, paths and registries use it.
template <class T>
consteval std::string_view NameOf() {
    std::string_view name = reflect::FullName<std::remove_cvref_t<T>>();
    name = name.substr(0, name.find('<'));
    return name.substr(name.rfind(':') + 1);
}

// ---- what a record is -----------------------------------------------------------------------------------------------

namespace reflect {
template <class T>
struct IsArray : std::false_type {};
template <class T, size_t N>
struct IsArray<std::array<T, N>> : std::true_type {};
template <class T>
struct IsMaybe : std::false_type {};
template <class T>
struct IsMaybe<std::optional<T>> : std::true_type {};
template <class T>
struct IsMaybe<std::shared_ptr<T>> : std::true_type {};
template <class T>
struct IsMaybe<std::unique_ptr<T>> : std::true_type {};
template <class T>
struct IsRef : std::false_type {};
template <class T>
struct IsRef<Ref<T>> : std::true_type {
    using Target = T;
};
template <class T>
struct IsVariant : std::false_type {};
template <class... T>
struct IsVariant<std::variant<T...>> : std::true_type {};
// Matches glm's vectors.
template <class T>
concept VectorLike = requires(const T& t) {
    typename T::value_type;
    { T::length() } -> std::same_as<int>;
    t[0];
};
template <class T>
concept MapLike = requires(T t) {
    typename T::mapped_type;
    t.find(std::declval<typename T::key_type>());
};
template <class T>
concept ListLike = !MapLike<T> && !std::same_as<T, std::string> && requires(T t) {
    t.emplace_back();
    t.clear();
    t[0];
};
}  // namespace reflect

template <class T>
concept Record = std::is_class_v<T> && std::is_aggregate_v<T> && !reflect::IsArray<T>::value;

template <class R, class F>
void ForEachField(R&& record, F&& f) {  // f(name, member), in order of declaration
    using T = std::remove_cvref_t<R>;
    static_assert(Record<T>);
    boost::pfr::for_each_field(record, [&]<class M, size_t I>(M& member, std::integral_constant<size_t, I>) {
        f(reflect::MemberName<&boost::pfr::get<I>(reflect::Phantom<T>.value)>(), member);
    });
}

// ---- run-time descriptions ------------------------------------------------------------------------------------------

struct TypeInfo;
using TypeRef = const TypeInfo& (*)();  // resolved lazily, so that a record may contain itself

struct FieldInfo {
    std::string_view name;
    size_t offset = 0;
    TypeRef type = nullptr;

    void* In(void* record) const { return static_cast<char*>(record) + offset; }
    const void* In(const void* record) const { return static_cast<const char*>(record) + offset; }
};

struct EnumInfo {
    std::vector<std::pair<int64_t, std::string_view>> values;  // ascending

    std::string_view Name(int64_t value) const;  // empty when the value has no name
    std::optional<int64_t> Value(std::string_view name) const;
};

struct TypeInfo {
    enum class Kind : uint8_t { Bool, Int, Float, Text, Enum, Record, List, Map, Maybe, Variant, Opaque };

    Kind kind = Kind::Opaque;
    bool isSigned = false;      // Int and Enum
    uint32_t size = 0;          // sizeof the type
    std::string_view name;      // class name without namespace
    std::string_view fullName;  // with namespace

    std::span<const FieldInfo> fields;  // Record
    const FieldInfo* Field(std::string_view name) const;
    const EnumInfo* (*enumeration)() = nullptr;  // Enum

    TypeRef item = nullptr;  // element of List, content of Maybe, value of Map
    TypeRef key = nullptr;   // Map

    size_t fixedCount = 0;                             // List: above 0 for std::array
    size_t (*count)(const void*) = nullptr;            // List, Map
    const void* (*at)(const void*, size_t) = nullptr;  // List
    void* (*append)(void*) = nullptr;                  // List: adds a default element and returns it
    void (*resize)(void*, size_t) = nullptr;           // List: new elements are default ones
    void (*clear)(void*) = nullptr;                    // List, Map, Maybe; Record: resets to its defaults
    const void* (*content)(const void*) = nullptr;     // Maybe: null when empty
    void* (*emplace)(void*) = nullptr;                 // Maybe: creates a default value and returns it
    void (*each)(const void*, void* context, void (*)(void* context, const void* key, const void* value)) = nullptr;
    const void* (*find)(const void*, const void* key) = nullptr;  // Map
    void* (*insert)(void*, const void* key) = nullptr;            // Map: finds or adds
    void (*erase)(void*, const void* key) = nullptr;              // Map

    std::span<const TypeRef> alternatives;         // Variant
    size_t (*index)(const void*) = nullptr;        // Variant
    const void* (*active)(const void*) = nullptr;  // Variant
    void* (*select)(void*, size_t) = nullptr;      // Variant: switches to that alternative, default-constructed

    bool (*equal)(const void*, const void*) = nullptr;  // Opaque; if null, a value equals only itself
    Object* (*target)(const void*) = nullptr;           // Ref (an Opaque): its object or null
    void (*refer)(void*, Object*) = nullptr;            // Ref: assigns; null if the object is of another type
    bool (*parse)(void*, std::string_view) = nullptr;   // a record that has a short text form, such as "#FF8800"
    std::string (*print)(const void*) = nullptr;        // set if the record is also written in that form

    // Access to scalars of any width. Stores saturate.
    int64_t ReadInt(const void* value) const;
    void StoreInt(void* value, int64_t number) const;
    double ReadFloat(const void* value) const;
    void StoreFloat(void* value, double number) const;
};

template <class T>
const TypeInfo& TypeOf();

bool Equal(const TypeInfo& type, const void* a, const void* b);
std::string ToText(const TypeInfo& type, const void* value);  // Name { Id = 5, Names = [a, b] }

template <class T>
bool Equal(const T& a, const T& b) {
    return Equal(TypeOf<T>(), &a, &b);
}
template <class T>
std::string ToText(const T& value) {
    return ToText(TypeOf<T>(), &value);
}

// Every record can be compared; one that declares its own operator keeps that.
template <Record T>
bool operator==(const T& a, const T& b) {
    return Equal(TypeOf<T>(), &a, &b);
}

// ---- enumerations ---------------------------------------------------------------------------------------------------

// Values outside this range have no name. Specialise it for an enumeration with a wider range:
//     template <> inline constexpr EnumBounds EnumRange<EErrorCode> = {-1, 9000};
struct EnumBounds {
    int first, last;
};
template <class E>
inline constexpr EnumBounds EnumRange =
    std::is_signed_v<std::underlying_type_t<E>> ? EnumBounds{-2, 127} : EnumBounds{0, 127};

namespace reflect {
EnumInfo ParseEnumerators(std::string_view pretty, int first);
}

template <class E>
const EnumInfo& EnumOf() {
    constexpr EnumBounds range = EnumRange<E>;
    static const EnumInfo info = reflect::ParseEnumerators(
        reflect::EnumeratorList<E, range.first>(std::make_integer_sequence<int, range.last - range.first + 1>{}),
        range.first);
    return info;
}
template <class E>
std::string_view EnumName(E value) {
    return EnumOf<E>().Name(static_cast<int64_t>(value));
}
template <class E>
std::optional<E> EnumValue(std::string_view name) {
    auto value = EnumOf<E>().Value(name);
    return value ? std::optional(static_cast<E>(*value)) : std::nullopt;
}

// ---- how descriptions are made --------------------------------------------------------------------------------------

namespace reflect {

template <class T>
std::span<const FieldInfo> FieldsOf() {
    static const auto fields = [] {
        std::array<FieldInfo, boost::pfr::tuple_size_v<T>> list;
        alignas(T) static std::byte storage[sizeof(T)];  // only addresses are taken
        T& record = reinterpret_cast<T&>(storage);
        size_t i = 0;
        ForEachField(record, [&]<class M>(std::string_view name, M& member) {
            list[i++] = {name, static_cast<size_t>(reinterpret_cast<std::byte*>(&member) - storage),
                         &TypeOf<std::remove_cv_t<M>>};
        });
        return list;
    }();
    return fields;
}

template <class T>
void DescribeList(TypeInfo& info) {
    info.item = &TypeOf<typename T::value_type>;
    info.count = [](const void* list) -> size_t { return static_cast<const T*>(list)->size(); };
    info.at = [](const void* list, size_t i) -> const void* { return &(*static_cast<const T*>(list))[i]; };
    if constexpr (IsArray<T>::value) {
        info.fixedCount = std::tuple_size_v<T>;
    } else {
        static_assert(!std::same_as<T, std::vector<bool>>,
                      "a vector<bool> has no elements to point at: use std::deque<bool>");
        info.append = [](void* list) -> void* { return &static_cast<T*>(list)->emplace_back(); };
        info.resize = [](void* list, size_t count) { static_cast<T*>(list)->resize(count); };
        info.clear = [](void* list) { static_cast<T*>(list)->clear(); };
    }
}

template <class T>
void DescribeVector(TypeInfo& info) {
    info.item = &TypeOf<typename T::value_type>;
    info.fixedCount = T::length();
    info.count = [](const void*) -> size_t { return T::length(); };
    info.at = [](const void* v, size_t i) -> const void* { return &(*static_cast<const T*>(v))[static_cast<int>(i)]; };
}

template <class T>
void DescribeMap(TypeInfo& info) {
    using K = typename T::key_type;
    info.key = &TypeOf<K>;
    info.item = &TypeOf<typename T::mapped_type>;
    info.count = [](const void* map) -> size_t { return static_cast<const T*>(map)->size(); };
    info.clear = [](void* map) { static_cast<T*>(map)->clear(); };
    info.each = [](const void* map, void* context, void (*visit)(void*, const void*, const void*)) {
        for (const auto& [key, value] : *static_cast<const T*>(map)) visit(context, &key, &value);
    };
    info.find = [](const void* map, const void* key) -> const void* {
        const T& m = *static_cast<const T*>(map);
        auto it = m.find(*static_cast<const K*>(key));
        return it == m.end() ? nullptr : &it->second;
    };
    info.insert = [](void* map, const void* key) -> void* {
        return &(*static_cast<T*>(map))[*static_cast<const K*>(key)];
    };
    info.erase = [](void* map, const void* key) { static_cast<T*>(map)->erase(*static_cast<const K*>(key)); };
}

template <class T>
void DescribeMaybe(TypeInfo& info) {
    using V = std::remove_cvref_t<decltype(*std::declval<T&>())>;
    info.item = &TypeOf<V>;
    info.content = [](const void* maybe) -> const void* {
        const T& m = *static_cast<const T*>(maybe);
        return m ? &*m : nullptr;
    };
    info.clear = [](void* maybe) { static_cast<T*>(maybe)->reset(); };
    info.emplace = [](void* maybe) -> void* {
        T& m = *static_cast<T*>(maybe);
        if constexpr (std::same_as<T, std::optional<V>>)
            m.emplace();
        else if constexpr (std::copy_constructible<T>)
            m = std::make_shared<V>();
        else
            m = T(new V());
        return const_cast<std::remove_const_t<V>*>(&*m);
    };
}

template <class... A>
void DescribeVariant(TypeInfo& info, const std::variant<A...>*) {
    using T = std::variant<A...>;
    static constexpr TypeRef types[] = {&TypeOf<A>...};
    info.alternatives = types;
    info.index = [](const void* v) -> size_t { return static_cast<const T*>(v)->index(); };
    info.active = [](const void* v) -> const void* {
        return std::visit([](const auto& x) -> const void* { return &x; }, *static_cast<const T*>(v));
    };
    info.select = [](void* v, size_t i) -> void* {
        T& variant = *static_cast<T*>(v);
        size_t n = 0;
        (void)((n++ == i ? (variant.template emplace<A>(), true) : false) || ...);
        return const_cast<void*>(std::visit([](const auto& x) -> const void* { return &x; }, variant));
    };
}

template <class T>
TypeInfo Describe() {
    using Kind = TypeInfo::Kind;
    TypeInfo info;
    info.name = NameOf<T>();
    info.fullName = FullName<T>();
    info.size = sizeof(T);
    if constexpr (std::same_as<T, bool>) {
        info.kind = Kind::Bool;
    } else if constexpr (std::is_integral_v<T>) {
        info.kind = Kind::Int;
        info.isSigned = std::is_signed_v<T>;
    } else if constexpr (std::is_floating_point_v<T>) {
        info.kind = Kind::Float;
    } else if constexpr (std::is_enum_v<T>) {
        info.kind = Kind::Enum;
        info.isSigned = std::is_signed_v<std::underlying_type_t<T>>;
        info.enumeration = [] { return &EnumOf<T>(); };
    } else if constexpr (std::same_as<T, std::string>) {
        info.kind = Kind::Text;
    } else if constexpr (IsVariant<T>::value) {
        info.kind = Kind::Variant;
        DescribeVariant(info, static_cast<const T*>(nullptr));
    } else if constexpr (IsMaybe<T>::value) {
        info.kind = Kind::Maybe;
        DescribeMaybe<T>(info);
    } else if constexpr (MapLike<T>) {
        info.kind = Kind::Map;
        DescribeMap<T>(info);
    } else if constexpr (VectorLike<T>) {
        info.kind = Kind::List;
        DescribeVector<T>(info);
    } else if constexpr (IsArray<T>::value || ListLike<T>) {
        info.kind = Kind::List;
        DescribeList<T>(info);
    } else if constexpr (Record<T>) {
        info.kind = Kind::Record;
        info.fields = FieldsOf<T>();
        if constexpr (std::default_initializable<T> && std::is_move_assignable_v<T>) {
            info.clear = [](void* record) { *static_cast<T*>(record) = T{}; };
        }
        if constexpr (requires(T& t, std::string_view text) {
                          { t.Parse(text) } -> std::same_as<bool>;
                      }) {
            info.parse = [](void* record, std::string_view text) { return static_cast<T*>(record)->Parse(text); };
            if constexpr (requires(const T& t) {
                              { t.Text() } -> std::same_as<std::string>;
                          }) {
                info.print = [](const void* record) { return static_cast<const T*>(record)->Text(); };
            }
        }
    } else {
        info.kind = Kind::Opaque;
        if constexpr (IsRef<T>::value) {
            info.target = [](const void* ref) -> Object* { return static_cast<const T*>(ref)->Get(); };
            info.refer = [](void* ref, Object* object) {
                *static_cast<T*>(ref) = dynamic_cast<typename IsRef<T>::Target*>(object);
            };
        }
        if constexpr (std::equality_comparable<T>) {
            info.equal = [](const void* a, const void* b) {
                return *static_cast<const T*>(a) == *static_cast<const T*>(b);
            };
        } else if constexpr (std::constructible_from<bool, const T&>) {  // callbacks: two empty ones are equal
            info.equal = [](const void* a, const void* b) {
                return !*static_cast<const T*>(a) && !*static_cast<const T*>(b);
            };
        }
    }
    return info;
}

}  // namespace reflect

template <class T>
const TypeInfo& TypeOf() {
    static const TypeInfo info = reflect::Describe<T>();
    return info;
}
