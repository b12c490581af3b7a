// Ownership and weak references.
//   Own<T>   the single owner; destroying it ends the object
//   Ref<T>   a weak reference; it is null once the object has ended
// An ended object is null for every Ref at once, but its memory is freed only at the end of the frame, after its last
// coroutine has unwound. An object may therefore end itself inside one of its own methods.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <utility>

class Object;
namespace task {
class Routine;
}

namespace life {

struct Record {  // the control block; it outlives the object while a Ref holds it
    Object* object;
    task::Routine* routines = nullptr;  // the object's running member coroutines; they keep its memory
    uint32_t refs = 0;
    uint32_t pins = 0;  // see Pin
    bool alive = true;
};

void End(Object* object);  // marks it dead and cancels its coroutines; FreeEnded frees the memory
void FreeEnded();          // the main loop calls it once a frame
[[noreturn]] void ThrowGone(const char* where);

}  // namespace life

class Object {
  public:
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;

    bool Alive() const { return life->alive; }
    life::Record* Life() const { return life; }

  protected:
    Object();
    virtual ~Object();

    // Called once when the object ends, while it is still usable. Release what it owns here.
    virtual void OnEnd() {}

  private:
    friend void life::End(Object*);
    friend void life::FreeEnded();
    life::Record* life;
};

template <class T>
class Ref {
  public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* object) : object(object), record(object ? object->Life() : nullptr) { Hold(); }
    Ref(T& object) : Ref(&object) {}
    Ref(const Ref& other) : object(other.object), record(other.record) { Hold(); }
    Ref(Ref&& other) noexcept
        : object(std::exchange(other.object, nullptr)), record(std::exchange(other.record, nullptr)) {}
    template <class U>
        requires std::convertible_to<U*, T*>
    Ref(const Ref<U>& other) : Ref(static_cast<T*>(other.Get())) {}
    ~Ref() { Drop(); }
    Ref& operator=(Ref other) noexcept {
        std::swap(object, other.object);
        std::swap(record, other.record);
        return *this;
    }

    T* Get() const { return record && record->alive ? object : nullptr; }  // null once the object has ended
    explicit operator bool() const { return record && record->alive; }
    T* operator->() const { return &**this; }
    T& operator*() const {
        if (!*this) life::ThrowGone(__PRETTY_FUNCTION__);
        return *object;
    }
    template <class U>
    Ref<U> As() const {
        return Ref<U>(dynamic_cast<U*>(Get()));
    }  // null if the object is of another type

    bool operator==(const Ref& other) const { return Get() == other.Get(); }  // all dead references equal null
    bool operator==(const T* other) const { return Get() == other; }
    bool operator==(std::nullptr_t) const { return !*this; }

  private:
    void Hold() {
        if (record) ++record->refs;
    }
    void Drop() {
        if (record && --record->refs == 0 && !record->object) delete record;
    }

    T* object = nullptr;
    life::Record* record = nullptr;
};

// Keeps an object's memory, but not the object, alive: a plain reference stays safe to use after the object has ended.
class Pin {
  public:
    explicit Pin(Object& object) : record(object.Life()) { ++record->pins; }
    Pin(Pin&& other) noexcept : record(std::exchange(other.record, nullptr)) {}
    Pin& operator=(Pin&& other) noexcept {
        std::swap(record, other.record);
        return *this;
    }
    ~Pin() {
        if (record) --record->pins;
    }

  private:
    life::Record* record;
};

template <class T>
class Own {
  public:
    Own() = default;
    Own(std::nullptr_t) {}
    explicit Own(T* object) : object(object) {}
    template <class U>
        requires std::convertible_to<U*, T*>
    Own(Own<U>&& other) noexcept : object(other.Release()) {}
    Own(Own&& other) noexcept : object(other.Release()) {}
    ~Own() { Reset(); }
    Own& operator=(Own other) noexcept {
        std::swap(object, other.object);
        return *this;
    }

    T* Get() const { return object; }
    T* operator->() const { return object; }
    T& operator*() const { return *object; }
    explicit operator bool() const { return object != nullptr; }

    T* Release() { return std::exchange(object, nullptr); }
    void Reset() {
        if (T* ended = Release()) life::End(ended);
    }

  private:
    T* object = nullptr;
};

template <class T, class... A>
Own<T> Make(A&&... args) {
    return Own<T>(new T(std::forward<A>(args)...));
}
