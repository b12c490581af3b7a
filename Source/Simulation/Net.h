// Replicated state and replicated calls. A Behaviour declares each in one line:
//     Net<int64_t> CurrentHp{this, "CurrentHp"};
//     Call<int> Rpc_Move{this, &PlayerUnit::Move, From::Owner};
// The order of declaration is the order on the wire. The owner's writes reach every peer before the calls of the same
// tick. Other peers may write too, but the owner's next packet, sent every tick, overwrites their values.
#pragma once

#include <algorithm>
#include <cstring>
#include <optional>
#include <span>
#include <stdexcept>

#include "Simulation/NetObject.h"
#include "Simulation/Pack.h"

// ---- state ----------------------------------------------------------------------------------------------------------

namespace net {
template <class T>
constexpr bool IsWord = std::is_arithmetic_v<T> && sizeof(T) <= 4;

template <class T>
consteval bool IsOfWords() {  // True for a record of word-sized numbers, which gets a fast path.
    if constexpr (Record<T>) {
        return []<size_t... I>(std::index_sequence<I...>) {
            return (IsWord<boost::pfr::tuple_element_t<I, T>> && ...);
        }(std::make_index_sequence<boost::pfr::tuple_size_v<T>>());
    } else {
        return false;
    }
}

template <class T>
void TakeWord(T& value, uint32_t word) {
    if constexpr (std::same_as<T, bool>)
        value = word != 0;
    else if constexpr (std::is_integral_v<T>)
        value = static_cast<T>(word);
    else
        value = std::bit_cast<T>(word);
}
template <class T>
uint32_t ToWord(T value) {
    if constexpr (std::is_integral_v<T>)
        return static_cast<uint32_t>(value);
    else
        return std::bit_cast<uint32_t>(value);
}
}  // namespace net

// What a peer accepts from the owner of a property. See also Behaviour::IsStateValid.
enum class NetRule {
    Bounded,    // Numbers must be of a sane size (InRange in Pack.h).
    Fixed,      // Bounded, and it must not change after the spawn.
    Unbounded,  // Any value; for seeds and object ids.
};

class NetProperty {
  public:
    NetProperty(const NetProperty&) = delete;
    NetProperty& operator=(const NetProperty&) = delete;
    std::string_view Name() const { return name; }
    // The first property of `part` whose value breaks its rule, or null. `before` is the part's last accepted state,
    // or null at the spawn.
    static const NetProperty* FindViolation(const Behaviour& part, const uint32_t* before);

  protected:
    // The value is `count` elements of `width` words, after a word for the length if it is `counted`.
    struct Shape {
        TypeRef element = nullptr;  // Null for text.
        size_t width = 1, count = 1;
        bool counted = false;
    };
    NetProperty(Behaviour* owner, const char* name, Shape shape, NetRule rule = NetRule::Bounded);

    uint32_t* Words() const {  // Throws while the object is not spawned.
        if (!owner->words) ThrowUnspawned();
        return owner->words + offset;
    }
    uint32_t* Initial() const { return owner->initial.data() + offset; }
    void Read(const TypeInfo& type, void* value, const uint32_t* from) const;

    template <class T>
    static size_t Width() {
        if constexpr (std::is_arithmetic_v<T>) return sizeof(T) > 4 ? 2 : 1;
        static const auto width = static_cast<size_t>(WordsOf(TypeOf<T>()));
        return width;
    }
    template <class T>
    T Load(const uint32_t* from) const {
        if constexpr (std::same_as<T, bool>)
            return *from != 0;
        else if constexpr (std::is_integral_v<T> && sizeof(T) <= 4)
            return static_cast<T>(*from);
        else {
            T value{};
            if constexpr (std::is_arithmetic_v<T>)
                std::memcpy(&value, from, sizeof value);
            else if constexpr (net::IsOfWords<T>())
                boost::pfr::for_each_field(value, [&](auto& member) { net::TakeWord(member, *from++); });
            else
                Read(TypeOf<T>(), &value, from);
            return value;
        }
    }
    template <class T>
    static void Store(const T& value, uint32_t* to) {
        if constexpr (std::is_integral_v<T> && sizeof(T) <= 4)
            *to = static_cast<uint32_t>(value);
        else if constexpr (std::is_arithmetic_v<T>)
            std::memcpy(to, &value, sizeof value);
        else if constexpr (net::IsOfWords<T>())
            boost::pfr::for_each_field(value, [&](const auto& member) { *to++ = net::ToWord(member); });
        else
            Pack(TypeOf<T>(), &value, to, to + Width<T>());
    }

  private:
    friend class Changes;
    // The next property of `part` after `previous` (null for the first) that differs from `before`, or null.
    static const NetProperty* NextChanged(const Behaviour& part, const uint32_t* before, const NetProperty* previous);
    bool IsInRange() const;
    [[noreturn]] void ThrowUnspawned() const;
    Behaviour* owner;
    const char* name;
    size_t offset, size;
    TypeRef element;
    bool counted;
    NetRule rule;
};

template <class T>  // T is a number, bool, enum, Vec3, a plain record of these, or a Ref to a Behaviour.
class Net : public NetProperty {
  public:
    Net(Behaviour* owner, const char* name, const T& initial = {}, NetRule rule = NetRule::Bounded)
        : NetProperty(owner, name, {TypeOf<T>, Width<T>()}, rule) {
        Store(initial, Initial());
    }
    Net(Behaviour* owner, const char* name, NetRule rule) : Net(owner, name, T{}, rule) {}
    T Get() const { return Load<T>(Words()); }
    operator T() const { return Get(); }
    auto operator->() const {  // Accesses the members of a record, or of the target of a Ref.
        struct Held {
            T value;
            const T* operator->() const { return &value; }
        };
        if constexpr (reflect::IsRef<T>::value)
            return Get();
        else
            return Held{Get()};
    }
    Net& operator=(const T& value) {
        Store(value, Words());
        return *this;
    }
    Net& operator=(const Net& other) { return *this = other.Get(); }
    template <class F>
    void Edit(F&& change) {  // Modifies a record in place: hp.Edit([](Hp& hp) { hp.now -= 5; })
        T value = Get();
        change(value);
        *this = value;
    }
    Net& operator+=(const T& more) { return *this = static_cast<T>(Get() + more); }
    Net& operator-=(const T& less) { return *this = static_cast<T>(Get() - less); }
    Net& operator++() { return *this += T(1); }
    Net& operator--() { return *this -= T(1); }
};

namespace net {
std::string LoadText(const uint32_t* words, size_t characters);
void StoreText(std::string_view text, uint32_t* words, size_t characters);
}  // namespace net

template <size_t N>  // A string of at most N characters; longer ones are truncated.
class NetText : public NetProperty {
  public:
    NetText(Behaviour* owner, const char* name, NetRule rule = NetRule::Bounded)
        : NetProperty(owner, name, {nullptr, 1, N, true}, rule) {}
    std::string Get() const { return net::LoadText(Words(), N); }
    operator std::string() const { return Get(); }
    bool operator==(std::string_view other) const { return Get() == other; }
    NetText& operator=(std::string_view text) {
        net::StoreText(text, Words(), N);
        return *this;
    }
    NetText& operator=(const NetText& other) { return *this = other.Get(); }
};

template <class T, size_t N>
class NetArray : public NetProperty {
  public:
    NetArray(Behaviour* owner, const char* name) : NetProperty(owner, name, {TypeOf<T>, Width(), N}) {
        for (size_t i = 0; i < N; ++i) Store(T{}, Initial() + i * Width());
    }
    static constexpr size_t Size() { return N; }
    T operator[](size_t i) const { return Load<T>(At(i)); }
    void Set(size_t i, const T& value) { Store(value, At(i)); }

  private:
    static size_t Width() { return NetProperty::Width<T>(); }
    uint32_t* At(size_t i) const {
        if (i >= N) throw std::out_of_range("array index out of range");
        return Words() + i * Width();
    }
};

template <class T, size_t N>  // Holds up to N elements.
class NetList : public NetProperty {
  public:
    NetList(Behaviour* owner, const char* name) : NetProperty(owner, name, {TypeOf<T>, Width(), N, true}) {}
    size_t Size() const { return std::min<size_t>(*Words(), N); }
    bool Empty() const { return Size() == 0; }
    bool Full() const { return Size() == N; }
    T operator[](size_t i) const { return Load<T>(At(i, Size())); }
    std::vector<T> Get() const {  // Returns a copy, so the list may change during iteration.
        std::vector<T> all;
        for (size_t i = 0, count = Size(); i < count; ++i) all.push_back((*this)[i]);
        return all;
    }
    bool Contains(const T& value) const {
        auto all = Get();
        return std::ranges::find(all, value) != all.end();
    }
    void Set(size_t i, const T& value) { Store(value, At(i, Size())); }
    void Add(const T& value) {  // Throws when the list is full.
        size_t size = Size();
        Store(value, At(size, N));
        *Words() = static_cast<uint32_t>(size + 1);
    }
    void RemoveAt(size_t i) {  // Keeps the order of the other elements.
        size_t size = Size();
        uint32_t* hole = At(i, size);
        std::fill(std::copy(hole + Width(), Words() + 1 + size * Width(), hole), Words() + 1 + size * Width(), 0);
        *Words() = static_cast<uint32_t>(size - 1);
    }
    void Clear() { std::fill_n(Words(), 1 + N * Width(), 0); }

  private:
    static size_t Width() { return NetProperty::Width<T>(); }
    uint32_t* At(size_t i, size_t end) const {
        if (i >= end) throw std::out_of_range("list index out of range");
        return Words() + 1 + i * Width();
    }
};

template <class K, class V>
struct NetEntry {
    K key{};
    V value{};
};

template <class K, class V, size_t N>  // Holds up to N entries in insertion order.
class NetMap : public NetList<NetEntry<K, V>, N> {
  public:
    using NetList<NetEntry<K, V>, N>::NetList;
    std::optional<V> Find(const K& key) const {
        size_t i = IndexOf(key);
        return i < this->Size() ? std::optional((*this)[i].value) : std::nullopt;
    }
    bool Contains(const K& key) const { return IndexOf(key) < this->Size(); }
    void Set(const K& key, const V& value) {  // Throws when the key is new and the map is full.
        size_t i = IndexOf(key);
        if (i < this->Size())
            NetList<NetEntry<K, V>, N>::Set(i, {key, value});
        else
            this->Add({key, value});
    }
    void Remove(const K& key) {
        if (size_t i = IndexOf(key); i < this->Size()) this->RemoveAt(i);
    }

  private:
    size_t IndexOf(const K& key) const {
        size_t i = 0;
        for (size_t size = this->Size(); i < size && !((*this)[i].key == key); ++i) {
        }
        return i;
    }
};

// Detects changes in a Behaviour's state for one observer. The state at construction does not count as a change.
//     for (const NetProperty* property : changes.Poll()) if (property == &Wave) ...
class Changes {
  public:
    explicit Changes(const Behaviour& behaviour);
    std::vector<const NetProperty*> Poll();  // Returns the changes since the last poll, in declaration order.

  private:
    const Behaviour& behaviour;
    std::vector<uint32_t> seen;
};

// ---- calls ----------------------------------------------------------------------------------------------------------

enum class From {
    Owner,  // The peer that owns the object, or the user for whom it was spawned.
    Host,
    Any,
};

struct Caller {  // The sender of a call; identical on every peer.
    PlayerId player;
    int tick = 0;           // The sender's tick.
    std::string_view user;  // The user id that the relay has authenticated.
    bool host = false;
    bool owner = false;  // Satisfies From::Owner.
    bool local = false;  // The sender is this peer.

    bool MayActFor(std::string_view userId) const { return host || user == userId; }
};

class CallBase {
  public:
    static constexpr size_t MostBytes = 512, HeaderBytes = 8, MostWords = (MostBytes - HeaderBytes) / 4;

    virtual std::vector<TypeRef> Parameters() const = 0;

  protected:
    CallBase(Behaviour* owner, From from);
    CallBase(const CallBase&) = delete;
    virtual ~CallBase() = default;

    virtual void Run(const Caller& caller, std::span<const uint32_t> arguments) = 0;
    bool Send(const uint32_t* begin, const uint32_t* end);
    bool Take(const TypeInfo& type, void* value, const uint32_t*& from, const uint32_t* end) const;
    void ReportMalformed(const Caller& caller) const;

    Behaviour* owner;

  private:
    friend Runner;
    bool Allows(const Caller& caller) const;
    int number;  // Starts at 1.
    From from;
};

// A call that runs on every peer: immediately on the sender, and elsewhere after the sender's state of that tick.
// Calling it returns false, and does nothing, if the sender is not allowed or the arguments exceed 512 bytes. A Ref
// argument is null on a peer that does not know its target.
template <class... A>
class Call final : public CallBase {
  public:
    template <class B>
    Call(Behaviour* owner, void (B::*body)(A...), From from) : CallBase(owner, from), plain(static_cast<Plain>(body)) {}
    template <class B>
    Call(Behaviour* owner, void (B::*body)(const Caller&, A...), From from)
        : CallBase(owner, from), full(static_cast<Full>(body)) {}

    std::vector<TypeRef> Parameters() const override { return {TypeOf<std::remove_cvref_t<A>>...}; }

    bool operator()(const std::type_identity_t<A>&... arguments) {
        uint32_t words[MostWords];
        uint32_t* end = words;
        ((end = Pack(TypeOf<std::remove_cvref_t<A>>(), &arguments, end, words + MostWords)), ...);
        return Send(words, end);
    }

  private:
    using Plain = void (Behaviour::*)(A...);
    using Full = void (Behaviour::*)(const Caller&, A...);

    void Run(const Caller& caller, std::span<const uint32_t> words) override {
        std::tuple<std::remove_cvref_t<A>...> values;
        const uint32_t *from = words.data(), *end = from + words.size();
        auto take = [&]<class T>(T& value) { return Take(TypeOf<T>(), &value, from, end); };
        bool whole = std::apply([&](auto&... value) { return (take(value) && ...); }, values);
        if (!whole || from != end) return ReportMalformed(caller);
        std::apply([&](auto&... value) { full ? (owner->*full)(caller, value...) : (owner->*plain)(value...); },
                   values);
    }

    Plain plain = nullptr;
    Full full = nullptr;
};
