/*
 * Keeps a map for lookup by id and a vector for the order of registration. Add and Remove change
 * both together and raise `version`, which tells derived lists to rebuild.
 */
#include "Battle/Field/Actor.h"

#include <algorithm>

#include "Engine/Log.h"
#include "Engine/Scene/Node.h"

bool IsValid(const IActor* actor) {
    return actor && actor->IsValidate() && actor->SceneObject() && actor->SceneObject()->ActiveSelf();
}

void ActorContainer::Add(IActor& actor) {
    int id = actor.ActorId();
    if (id == 0) return Log::Error("演员错误 :{}", actor.SceneObject() ? actor.SceneObject()->name : "");
    if (!actors.try_emplace(id, &actor).second) return;
    order.push_back(&actor);
    ++version;
}

void ActorContainer::Remove(IActor& actor) {
    auto place = actors.find(actor.ActorId());
    if (place == actors.end()) return;
    // Must come before the map's erase, which invalidates `place`.
    std::erase(order, place->second);
    actors.erase(place);
    ++version;
}

IActor* ActorContainer::Get(int actorId) const {
    auto place = actors.find(actorId);
    return place == actors.end() ? nullptr : place->second;
}

void ActorContainer::AllDestroy() {
    // Loops over a copy, because freeing an actor can change `order`.
    for (IActor* actor : std::vector(order)) {
        if (std::ranges::find(order, actor) == order.end()) continue;  // Freeing an earlier actor removed it.
        Log::Guard("freeing an actor", [&] { actor->FreeInstance(); });
    }
}
