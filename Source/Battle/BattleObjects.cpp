/*
 * Turns the address of a replicated object into its parts, and decides which peer may spawn or
 * despawn one. Acquire defers objects until `open` is set, checks the address against the set from
 * Addresses, and then picks the parts by address. Units and monsters also get a scene from Body; a
 * unit's class comes from the registry that Registration fills, a monster's from the tables. A new
 * kind of object needs both an entry in Addresses and a branch in Acquire, or it is refused.
 */
#include "Battle/BattleObjects.h"

#include "Battle/Field/BattleController.h"
#include "Battle/Field/Body.h"
#include "Battle/Field/NetAOEObject.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Ledger.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/StaticsController.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Rules/WaveRewardController.h"
#include "Battle/Units/Monster.h"
#include "Battle/Units/PlayerUnit_5013.h"
#include "Battle/Units/UnitModel.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Monsters.h"
#include "Engine/Log.h"
#include "Framework/ResourceAsset.h"

namespace {

constexpr auto ControllerAddress = "NetController/InGameController";

// The map is local to the function so that it is constructed on first use. A Registration that
// runs during static initialization therefore finds it ready, whatever the order of the source
// files.
auto& Classes() {
    static std::map<std::string, unit::Make, std::less<>> classes;
    return classes;
}

// Searches the rows in order and returns the first match, or null if no row has the name.
template <class Row>
const Row* Named(std::string_view name) {
    for (const Row& row : Row::Items())
        if (row.SpecificName == name) return &row;
    return nullptr;
}
template <class Row>
bool IsOneOf(int monsterId) {
    return std::ranges::any_of(Row::Items(), [&](const Row& row) { return row.MonsterId == monsterId; });
}

// "Monster/monster_1003" looks up the row named "monster_1003", as the prefix has 8 characters.
// Null means that the address is no monster's.
const Table::Monster* MonsterAt(std::string_view address) {
    return address.starts_with("Monster/") ? Named<Table::Monster>(address.substr(8)) : nullptr;
}

// Creates the scene for a unit or monster. When nobody watches, the animator is switched off and
// the face is left out, so a headless match doesn't pay for them. A layout without a body
// controller or animator is accepted.
Node& Body(const std::string& address) {
    Node& scene = *ResourceAsset::InstantiateAsset(UnitModel::LayoutOf(address));
    bool watched = Screens().Watched();
    if (auto* body = scene.GetBelow<UnitBodyController>(); body && body->GetAnimator()) {
        body->GetAnimator()->SetEnabled(watched);
    }
    if (watched) UnitModel::ShowFace(scene, address);
    return scene;
}

Own<PlayerUnit> MakeUnit(const std::string& address) {  // A skin uses the class of its unit.
    // "Player/player_unit_5002" leaves "5002", which leads to the class PlayerUnit_5002. For a
    // skin the lookup is repeated with the UnitId of its row.
    std::string name = address.substr(std::string_view("Player/player_unit_").size());
    Node& scene = Body(address);
    auto made = Classes().find("PlayerUnit_" + name);
    if (const auto* skin = Named<Table::UnitSkin>("player_unit_" + name)) {
        made = Classes().find("PlayerUnit_" + std::to_string(skin->UnitId));
    }
    // A unit without a registered class of its own gets the general PlayerUnit.
    return made == Classes().end() ? Make<PlayerUnit>(scene) : made->second(scene);
}

Own<Monster> MakeMonster(const std::string& address, const Table::Monster& row) {
    Node& scene = Body(address);
    // The order matters: a hunt or challenge monster keeps its special class even if its row is
    // also marked as a boss.
    if (IsOneOf<Table::HuntMonster>(row.Id)) return Make<HuntMonster>(scene);
    if (IsOneOf<Table::ChallengeMonster>(row.Id)) return Make<ChallengeMonster>(scene);
    if (row.Id == Table::RewardMonsterConfig::Get().UnitId) return Make<RewardMonster>(scene);
    return row.IsBoss ? Own<Monster>(Make<BossMonster>(scene)) : Make<Monster>(scene);
}

}  // namespace

// A name that is already registered keeps its first class, because emplace doesn't overwrite.
unit::Registration::Registration(std::string_view name, Make make) { Classes().emplace(name, make); }

std::set<std::string> BattleObjects::Addresses() {
    std::set<std::string> all{ControllerAddress, PlayerContainer::PlayerTemplatePath, PlayerUnit_5013_Energy::Address};
    for (const auto& row : Table::PlayerUnit::Items()) all.insert("Player/" + row.SpecificName);
    for (const auto& row : Table::UnitSkin::Items()) all.insert("Player/" + row.SpecificName);
    // Reverses the naming in MakeUnit: "PlayerUnit_5002" is cut at the underscore and becomes
    // "Player/player_unit_5002". Units that the tables list as well are merged by the set.
    for (const auto& [name, make] : Classes()) all.insert("Player/player_unit" + name.substr(name.find('_')));
    for (const auto& row : Table::Monster::Items()) all.insert("Monster/" + row.SpecificName);
    for (std::string& area : Service<Assets>().List<Layout>(NetAOEObject::Folder)) all.insert(std::move(area));
    return all;
}

// A unit comes from its user or from the peer that owns its player; everything else comes from the host.
bool BattleObjects::MaySpawn(const Replica& replica, const Caller& sender) {
    const auto& players = Controllers::GetOrNew<PlayerContainer>();
    const NetPlayer* player = players.GetNetPlayer(replica.user);
    if (replica.address.starts_with("Player/")) {
        // While this peer is still loading, the players are not spawned here and the host owns them.
        return sender.user == replica.user || (player ? player->Root().Authority() == sender.player : sender.host);
    }
    if (replica.address != PlayerContainer::PlayerTemplatePath) return sender.host;
    // The host may add a player object only for a user who has none yet, and only while a seat is
    // free.
    return sender.host && !player && std::cmp_less(players.GetPlayerCount(), NetPlayer::Seats);
}

// The players and the controllers last as long as the session.
bool BattleObjects::MayDespawn(const NetObject& object) {
    return !object.Part<NetPlayer>() && !object.Part<InGameController>();
}

// Retry leaves the object for a later attempt, whereas Failed rejects it. Nothing is added to the
// object before its address is known to be valid.
ObjectProvider::Answer BattleObjects::Acquire(NetObject& object) {
    const std::string& address = object.Address();
    if (!open) return Answer::Retry;
    // The set is built once, on the first call after the battlefield has opened, and reused for
    // later objects.
    if (addresses.empty()) addresses = Addresses();
    if (!addresses.contains(address)) {
        Log::Error("unknown battle object {}", address);
        return Answer::Failed;
    }
    if (address == PlayerContainer::PlayerTemplatePath) {
        object.Add<NetPlayer>();
    } else if (address == ControllerAddress && !InGameController::Instance()) {  // A match has only one.
        object.Add<Ledger>();  // First, so that the last grants are applied before the result is summed up.
        object.Add<InGameController>();
        object.Add<WaveController>();
        object.Add<BoardController>();
        object.Add<StaticsController>();
        object.Add<WaveRewardController>();
        object.Add<BattleController>();
    } else if (address == PlayerUnit_5013_Energy::Address) {
        // This branch has to come before the one for "Player/player_unit_", whose prefix the
        // energy's address shares; otherwise the energy would be built as a unit with a body.
        object.Add<PlayerUnit_5013_Energy>();
    } else if (address.starts_with(NetAOEObject::Folder)) {
        object.Add<NetAOEObject>();
    } else if (address.starts_with("Player/player_unit_")) {
        // The class is chosen at run time, so the finished part is handed over as a Behaviour
        // instead of being named as a template argument.
        object.Add(Own<Behaviour>(MakeUnit(address)));
    } else if (const auto* monster = MonsterAt(address)) {
        object.Add(Own<Behaviour>(MakeMonster(address, *monster)));
    } else {
        // A second controller object ends up here: its address is valid, but the instance already
        // exists and no later branch matches it.
        Log::Error("the match already has its {}", address);
        return Answer::Failed;
    }
    return Answer::Ready;
}
