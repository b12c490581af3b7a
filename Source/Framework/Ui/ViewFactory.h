// Makes, finds and keeps the screens of one kind on one canvas: its plain views, its popups, or its pages. Screens are
// known by their class name, which is also the name of their layout: UI/Popups/SettingPopup. Another look of a class
// has a name of its own. Nothing is shown here. Most callers need none of this: Open() in View.h finds the screen and
// its factory.
#pragma once

#include "Framework/Ui/ViewBase.h"

enum class ViewKind : uint8_t { View, Popup, Page };

// A class that REGISTER_SCREEN has made known.
struct ScreenClass {
    const ComponentType* type;
    ViewKind kind;
    const TypeInfo* record;
    void (*example)(void* record);  // fills it as Param::Example() says; null when there is none

    std::string Address(std::string_view name = {}) const;  // of its layout, or of one that goes by another name
    static void Add(const ScreenClass& screen);
    static const std::vector<ScreenClass>& All();
    static const ScreenClass* Find(std::string_view name);
    static const ScreenClass& Drawing(const TypeInfo& record);  // throws unless exactly one screen draws such records
};

class ViewFactory {
  public:
    ViewFactory(ViewCanvas& canvas, ViewKind kind);
    const ViewKind kind;
    Node& layer;  // where its screens stand

    template <class T>  // the one that there is, in a loaded scene if need be, else a new one
    T& Get(std::string_view name = {}, Node* parent = nullptr) {
        return static_cast<T&>(Get(component::RegisteredType<T>(), name, parent));
    }
    template <class T>  // null when there is none yet
    T* Find(std::string_view name = {}) {
        return static_cast<T*>(Find(component::RegisteredType<T>(), name));
    }
    template <class T>  // one more, which only its owner knows
    T& CreateInstance(std::string_view name = {}, Node* parent = nullptr) {
        return static_cast<T&>(Create(component::RegisteredType<T>(), name, parent));
    }

    ViewBase& Get(const ComponentType& type, std::string_view name = {}, Node* parent = nullptr);
    ViewBase* Find(const ComponentType& type, std::string_view name = {});
    void Release(ViewBase& view);
    void Release();  // all

    // ---- the open popups, and the stack of pages
    int GetCount() const { return static_cast<int>(open.size()); }
    ViewBase* GetCurrent() const { return open.empty() ? nullptr : open.back().Get(); }
    void CloseAll();  // the newest first
    void Join(ViewBase& view);
    void Leave(ViewBase& view);

  private:
    ViewBase& Create(const ComponentType& type, std::string_view name, Node* parent);

    ViewCanvas& canvas;
    std::map<std::string, Ref<ViewBase>, std::less<>> views;
    std::vector<Ref<ViewBase>> open;  // the newest last
};
