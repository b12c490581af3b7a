// Creates, finds and keeps the screens of one kind (views, popups or pages) on one canvas; it never shows them. A
// screen's class name is also its layout's name, as in UI/Popups/SettingPopup; another name selects another layout.
// Most callers only need Open() in View.h.
#pragma once

#include "Framework/Ui/ViewBase.h"

enum class ViewKind : uint8_t { View, Popup, Page };

// A class registered with REGISTER_SCREEN.
struct ScreenClass {
    const ComponentType* type;
    ViewKind kind;
    const TypeInfo* record;
    void (*example)(void* record);  // Fills the record from Param::Example(); null if there is none.

    std::string Address(std::string_view name = {}) const;  // The layout's address; `name` replaces the class name.
    static void Add(const ScreenClass& screen);
    static const std::vector<ScreenClass>& All();
    static const ScreenClass* Find(std::string_view name);
    // Throws unless exactly one screen draws this record type.
    static const ScreenClass& Drawing(const TypeInfo& record);
};

class ViewFactory {
  public:
    ViewFactory(ViewCanvas& canvas, ViewKind kind);
    const ViewKind kind;
    Node& layer;  // The default parent of its screens.

    template <class T>  // Returns the registered instance, else one placed on this canvas, else a new one.
    T& Get(std::string_view name = {}, Node* parent = nullptr) {
        return static_cast<T&>(Get(component::RegisteredType<T>(), name, parent));
    }
    template <class T>  // Never creates one. Without a name it accepts any layout of the class.
    T* Find(std::string_view name = {}) {
        return static_cast<T*>(Find(component::RegisteredType<T>(), name));
    }
    template <class T>  // Creates an instance that isn't registered; the caller keeps track of it.
    T& CreateInstance(std::string_view name = {}, Node* parent = nullptr) {
        return static_cast<T&>(Create(component::RegisteredType<T>(), name, parent));
    }

    ViewBase& Get(const ComponentType& type, std::string_view name = {}, Node* parent = nullptr);
    ViewBase* Find(const ComponentType& type, std::string_view name = {});
    void Release(ViewBase& view);
    void Release();  // Releases all registered screens.

    // ---- the list of open popups, or the page stack
    int GetCount() const { return static_cast<int>(open.size()); }
    ViewBase* GetCurrent() const { return open.empty() ? nullptr : open.back().Get(); }
    void CloseAll();  // Closes the newest first.
    void Join(ViewBase& view);
    void Leave(ViewBase& view);

  private:
    ViewBase* FindExact(const ComponentType& type, std::string_view name);
    ViewBase& Create(const ComponentType& type, std::string_view name, Node* parent);

    ViewCanvas& canvas;
    std::map<std::string, Ref<ViewBase>, std::less<>> views;
    std::vector<Ref<ViewBase>> open;  // The newest is last.
};
