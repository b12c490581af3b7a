/*
 * Caps how many objects of each named group are active, with all groups held in one shared
 * service. Showing an object creates its group on first use and moves the oldest entries from the
 * shown list to the hidden list, where a timestamp delays their return.
 */
#include "Framework/VisiblePoolMgr.h"

#include "Engine/MainLoop.h"

namespace {

struct Group {
    struct Hidden {
        Ref<Node> object;
        GameSeconds since;
    };
    size_t maxShowCount;
    GameSeconds reAddDelay;
    std::vector<Ref<Node>> shown;  // Oldest first.
    std::vector<Hidden> hidden;

    void Remove(Node* object) {  // Also removes destroyed objects.
        std::erase_if(shown, [&](const Ref<Node>& o) { return !o || o == object; });
        std::erase_if(hidden, [&](const Hidden& h) { return !h.object || h.object == object; });
    }

    void MakeRoom(size_t added) {
        // With a limit of 3 and 3 shown, adding 1 gives 4 and hides one object. The check for an
        // empty list ends the loop when the limit is 0.
        while (!shown.empty() && shown.size() + added > maxShowCount) {
            Ref<Node> oldest = shown.front();
            shown.erase(shown.begin());
            hidden.push_back({oldest, Loop().GameTime()});
            if (oldest) oldest->SetActive(false);
        }
    }

    void Add(Node& object) {
        auto record = std::ranges::find(hidden, Ref(object), &Hidden::object);
        if (record != hidden.end() && Loop().GameTime() - record->since < reAddDelay) return;
        // An object that is already shown keeps its place in the order, so showing it again
        // doesn't make it newer.
        if (std::ranges::find(shown, Ref(object)) == shown.end()) {
            // Drops the object's own hidden record; otherwise the loop below would deactivate it
            // again.
            Remove(&object);
            MakeRoom(1);
            shown.emplace_back(object);
        }
        object.SetActive(true);
        // The copy keeps the loop valid if SetActive leads to a change of the list.
        for (const Hidden& h : std::vector(hidden)) {  // Includes objects that other code has reactivated.
            if (h.object) h.object->SetActive(false);
        }
    }
};

struct Groups {
    std::map<std::string, Group, std::less<>> all;
};

}  // namespace

void VisiblePoolMgr::ShowObject(bool isShow, Node& object, std::string_view name, size_t maxShowCount,
                                GameSeconds reAddDelay) {
    auto& groups = Service<Groups>().all;
    auto group = groups.find(name);
    if (group == groups.end()) {
        // Hiding must not create a group, because that call would then fix its limits.
        if (!isShow) return;
        group = groups.emplace(name, Group{maxShowCount, reAddDelay, {}, {}}).first;
    }
    if (isShow)
        group->second.Add(object);
    else
        group->second.Remove(&object);
}

void VisiblePoolMgr::SetMaxShowCount(std::string_view name, size_t count) {
    auto& groups = Service<Groups>().all;
    auto group = groups.find(name);
    if (group == groups.end()) return;
    group->second.maxShowCount = count;
    group->second.MakeRoom(0);
}

void VisiblePoolMgr::ClearAllObject() { Service<Groups>().all.clear(); }
