/*
 * Compares what the player owns with the lists of seen ids in their config. RulesOf() gives each
 * SeenKind its config list, a function that collects the owned ids and an optional test for
 * newness, and the public functions work from that row. Without a login Owned() is empty, so the
 * queries answer false before they touch the role.
 */
#include "OutGame/Seen.h"

#include "OutGame/Controller/User.h"
#include "OutGame/OutGameClient.h"

namespace {

using Ids = std::vector<int>;

Ids Unlocked(const auto& collection) {
    Ids ids;
    for (const auto& [id, entry] : collection)
        if (entry.level > 0) ids.push_back(id);
    return ids;
}

Ids Rewarded(const auto& items) {
    Ids ids;
    for (const auto& item : items)
        if (item.isRewarded) ids.push_back(item.id);
    return ids;
}

Ids Skins(const GDRole& role) {
    Ids ids;
    for (const auto& [id, unit] : role.units) ids.insert(ids.end(), unit.skins.begin(), unit.skins.end());
    return ids;
}

struct Rules {
    Ids GDConfig::* seen;
    Ids (*owned)(const GDRole&);
    bool (GDRole::*isNew)(int) const;  // Null if everything owned counts as new.

    bool IsUnseen(const GDRole& role, int ownedId) const {
        return (!isNew || (role.*isNew)(ownedId)) && !Has(role.config.*seen, ownedId);
    }
};

// The enum's value is the index, so the rows must stay in the order of SeenKind: Relic is 2 and
// takes the third row. A new kind needs its row at the matching place.
const Rules& RulesOf(SeenKind kind) {
    static constexpr Rules all[] = {
        {&GDConfig::seenUnitList, [](const GDRole& role) { return Unlocked(role.units); }, &GDRole::IsUnitNew},
        {&GDConfig::seenSkinList, Skins, nullptr},
        {&GDConfig::seenRelicList, [](const GDRole& role) { return Unlocked(role.relics); }, &GDRole::RelicIsNew},
        {&GDConfig::seenProfileList, [](const GDRole& role) { return Rewarded(role.profileList); },
         &GDRole::IsProfileNew},
        {&GDConfig::seenFrameList, [](const GDRole& role) { return Rewarded(role.frameList); }, &GDRole::IsFrameNew},
    };
    return all[static_cast<size_t>(kind)];
}

Ids Owned(SeenKind kind) { return OutGameClient::IsLoggedIn() ? RulesOf(kind).owned(OutGameClient::Role()) : Ids(); }

bool Mark(SeenKind kind, const Ids& ids) {
    bool added = false;
    // The edit reports whether it changed anything, so that an unchanged config isn't saved. The
    // seen list grows during the loop, which means that an id given twice is added once.
    Controller::User::TrySaveConfig([&](GDConfig& config) {
        Ids& seen = config.*RulesOf(kind).seen;
        for (int id : ids) {
            if (Has(seen, id)) continue;
            seen.push_back(id);
            added = true;
        }
        return added;
    });
    return added;
}

}  // namespace

bool MarkSeen(SeenKind kind, int id) { return Has(Owned(kind), id) && Mark(kind, {id}); }
bool MarkAllSeen(SeenKind kind) { return Mark(kind, Owned(kind)); }

bool IsUnseen(SeenKind kind, int id) {
    return Has(Owned(kind), id) && RulesOf(kind).IsUnseen(OutGameClient::Role(), id);
}

bool HasUnseen(SeenKind kind) {
    return std::ranges::any_of(Owned(kind), [=](int id) { return RulesOf(kind).IsUnseen(OutGameClient::Role(), id); });
}
