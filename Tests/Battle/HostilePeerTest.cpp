// One peer of a running match sends well-formed but forged messages: spawns at every address of BattleObjects, state
// changes, every call of every object, despawns, and control messages. New classes are covered without a change here.
// HOSTILE_PEER_SEEDS=1-50 plays those seeds instead of the usual ones; run it under the sanitizers after larger
// changes.
#include <gtest/gtest.h>

#include <bit>

#include "Battle/Rules/WaveController.h"
#include "Battle/Rules/WaveRewardController.h"
#include "Data/Tables/Monsters.h"
#include "Engine/Random.h"
#include "Mutator.h"
#include "Ring.h"
#include "Seeds.h"

namespace {

using Words = std::vector<uint32_t>;

// Writes messages in the name of `hostile`, which is no longer stepped, against the state that the relay holds.
class Forger {
  public:
    // Everything is read once from the hostile client's runner, inside Do() because the runner
    // belongs to that client's loop. The samples are copies, so they stay usable after the real
    // objects change or vanish. The class stored under "" describes the runner's common object,
    // which Call() addresses without an object id.
    Forger(CoOp& battle, match::Client& hostile, uint32_t seed) : battle(battle), hostile(hostile) {
        random.Seed(seed);
        hostile.Do([&] {
            Runner& runner = *ClientSession::Runner();
            self = runner.Local();
            session = runner.Session().name;
            for (const NetObject* object : runner.Objects()) samples.push_back(*runner.Shared().Find(object->Id()));
            classes[""] = Describe(runner.Common());
            for (const std::string& address : BattleObjects::Addresses()) Learn(runner, address);
        });
    }

    // Each entry draws from 20 numbers: 0 to 2 is a spawn, 3 to 18 a call, and 19 adds nothing. A
    // spawn without room also adds nothing, so a packet can end up empty. At most one change and
    // one despawn follow the entries.
    void SendPacket() {
        PacketWriter packet;
        for (int entries = random.Range(1, 4); entries > 0; --entries) {
            int kind = random.Below(20);
            if (kind < 3 && HasRoom()) Spawn(packet);
            if (kind >= 3 && kind < 19) Call(packet);
        }
        if (random.Below(2)) Change(packet);
        if (random.Below(4) == 0) Despawn(packet);
        // The message is a zero byte followed by the packet. One time in ten the argument of
        // Take() is wild; the unsigned shift clears the top bit, so 0xFFFFFFFF becomes INT32_MAX
        // and the int is never negative.
        hostile.Inject('\0' + packet.Take(random.Below(10) ? 1000 : static_cast<int>(Wild() >> 1)));
    }

    // The relay forwards or ignores these.
    void SendAllowedControlMessage() {
        // Either offers an object of its own to the other player or requests one. 3 - self.value
        // turns player 1 into 2 and 2 into 1. Objects that follow the host are never offered.
        const Replica* own = AnyOwn();
        if (own && !own->followsHost && random.Below(2))
            hostile.Inject(relay::Write(relay::Authority{own->id, {3 - self.value}}));
        else
            hostile.Inject(relay::Write(relay::Request{Any().id, {random.Range(0, 3)}}));
    }

    // A guest is disconnected for each of these.
    void SendHostsControlMessage() {
        // The numbers 2 and 3 both end in the default, so half of these messages are about the
        // door.
        switch (random.Below(4)) {
            case 0: return hostile.Inject(relay::Write(relay::Master{self}));
            case 1: return hostile.Inject(relay::Write(relay::Authority{samples[0].id, self}));
            default: return hostile.Inject(relay::Write(relay::Door{.open = false, .locked = random.Below(2) == 0}));
        }
    }

  private:
    // What a call message needs: the part and the number that select the call, and the parameter
    // types in the order in which their words are written.
    struct Signature {
        int part, number;
        std::vector<TypeRef> parameters;
    };
    // What is needed to imitate the objects of one address: the words of a fresh object, and every
    // call that its parts accept.
    struct Class {
        Words state;
        std::vector<Signature> calls;
    };

    static Class Describe(const NetObject& object) {
        Class found{object.InitialState(), {}};
        for (const auto& part : object.Parts()) {
            // Call numbers start at 1 and start again for each part, so a call is identified only
            // by part and number together.
            for (int number = 1; const CallBase* call : part->Calls())
                found.calls.push_back({part->Index(), number++, call->Parameters()});
        }
        return found;
    }

    // Prefers an object that is already in the match. For other addresses it builds one around a
    // replica of its own, only to read its description; it is released at the end.
    void Learn(Runner& runner, const std::string& address) {
        addresses.push_back(address);
        auto live = std::ranges::find(runner.Objects(), address, &NetObject::Address);
        if (live != runner.Objects().end()) return void(classes[address] = Describe(**live));
        BattleObjects provider;
        provider.open = true;
        auto replica = std::make_shared<Replica>();
        replica->address = address;
        auto object = Make<NetObject>(runner, replica);
        // An address that isn't ready is reported and still described, so one failure doesn't hide
        // those of later addresses. It also keeps the guest's test from playing its rounds, as
        // that loop checks HasFailure().
        EXPECT_EQ(provider.Acquire(*object), ObjectProvider::Answer::Ready) << address;
        classes[address] = Describe(*object);
    }

    // Every entry is equally likely, so duplicates in a list raise the chance of a value. The list
    // must not be empty. The result refers into the list.
    template <class List>
    const auto& Pick(const List& list) {
        return list[static_cast<size_t>(random.Below(std::size(list)))];
    }
    // Reads the relay's objects instead of the hostile client's, which go stale because that
    // client is no longer stepped. The pointers are good only until the relay drops an object, so
    // they aren't kept from one packet to the next.
    std::vector<const Replica*> All() const {
        std::vector<const Replica*> all;
        for (const auto& [id, replica] : battle.Core().Find(session)->objects) all.push_back(replica.get());
        return all;
    }
    // Beyond half of the session's capacity the relay disconnects a guest that spawns, which would end the test early.
    bool HasRoom() const {
        // Counts only what the relay holds already, not the spawns written into the current
        // packet. The gap between two fifths and a half leaves space for those.
        size_t words = 0;
        for (const Replica* replica : All()) words += replica->words.size();
        return words < SharedState::MostWords * 2 / 5;
    }
    const Replica& Any() {  // The early objects are the players and controllers, which have the most calls.
        auto all = All();
        if (random.Below(2)) all.resize(std::min<size_t>(all.size(), 3));
        // The vector is local, but its entries point to the relay's replicas, so the returned
        // reference outlives it.
        return *Pick(all);
    }
    // Null if the hostile player owns nothing. Half of the time only the first eight are
    // considered, so that the early objects are still chosen often after many spawns.
    const Replica* AnyOwn() {
        auto own = All();
        std::erase_if(own, [&](const Replica* replica) { return replica->owner != self; });
        if (random.Below(2)) own.resize(std::min<size_t>(own.size(), 8));
        return own.empty() ? nullptr : Pick(own);
    }

    // Returns the bits of one word: random bits and the id of an existing object in one case of
    // eight each, a float in two, and a number from the list in the other four.
    uint32_t Wild() {
        constexpr int Bound = 1 << 27;
        // Mixes small values, both ends of the int range and ids that mean something in the match,
        // such as 1003, 1005 and 5003, which SetUp() uses as well. A value that passes the first
        // checks reaches deeper code than random bits would.
        static constexpr int Numbers[]{0,    1,    1,    2,     3,     7,     17,     18,        -1,
                                       -2,   80,   101,  105,   201,   255,   1003,   1005,      5003,
                                       5004, 9101, 9999, 40043, 50032, Bound, -Bound, INT32_MAX, INT32_MIN};
        static constexpr float Floats[]{0.5f, -1, 100, 1e-30f, -1e-30f, 1e15f, -1e15f, 3e38f, INFINITY, -INFINITY, NAN};
        switch (random.Below(8)) {
            case 0: return random.Next();
            case 1: return static_cast<uint32_t>(Any().id.value);
            case 2:
            case 3: return std::bit_cast<uint32_t>(Pick(Floats));
            default: return static_cast<uint32_t>(Pick(Numbers));
        }
    }

    // The same word may be hit twice, and an empty list is left alone. With 1000 words, three of
    // four draws fall in the last 250; with 250 or fewer, every draw covers the whole list.
    void Mutate(Words& words, int count) {
        while (count-- > 0 && !words.empty()) {
            // A large object starts with long texts and lists; its numbers come last.
            int size = static_cast<int>(words.size()), from = random.Below(4) ? std::max(size - 250, 0) : 0;
            words[static_cast<size_t>(random.Range(from, size))] = Wild();
        }
    }

    // Starts from a real object of the same family, so that most spawns are only slightly wrong.
    void Spawn(PacketWriter& packet) {
        Replica made = Pick(samples);
        // "Monster/1003" gives "Monster/". Without a slash, npos + 1 wraps to 0 and the family is
        // empty, which every address matches.
        std::string family = made.address.substr(0, made.address.find('/') + 1);
        bool isActor = family == "Player/" || family == "Monster/";
        if (random.Below(2)) {
            // Draws until the family fits, so the addresses must contain at least one of each
            // sample's family.
            do made.address = Pick(addresses);
            while (!made.address.starts_with(family));
            // Keeps the sample's words as far as the new class has them and fills up with that
            // class's initial state. From 10 words to 12, the last two are the declared ones; from
            // 10 to 8, two are cut off.
            const Words& declared = classes[made.address].state;
            for (size_t i = made.words.size(); i < declared.size(); ++i) made.words.push_back(declared[i]);
            made.words.resize(declared.size());
            // The first word of an actor has to agree with the number in its address:
            // "Monster/1003" gives 1003. Otherwise nearly every actor would be inconsistent before
            // anything is mutated.
            if (isActor)
                made.words[0] =
                    static_cast<uint32_t>(std::atoi(made.address.c_str() + made.address.find_first_of("0123456789")));
        }
        // The owner goes above the count bits and the counter below them. The counter is raised
        // before use, so forged objects start at 10'001 and stay clear of real ones with lower
        // counts.
        made.id = {self.value << ObjectId::CountBits | ++spawned};
        made.owner = self;
        made.followsHost = random.Below(4) == 0;
        // The second word of an actor repeats the object's id, so it has to follow the new one.
        if (isActor) made.words[1] = static_cast<uint32_t>(made.id.value);
        if (random.Below(5) == 0) made.user = Pick(Users);
        if (random.Below(30) == 0) made.address += "_1";
        if (random.Below(30) == 0) made.words.push_back(0);
        // Comes last, so that it can also spoil the words that were just made consistent.
        Mutate(made.words, random.Range(0, 3));
        packet.Spawn(made);
    }

    // Most changes start from the original state; otherwise one refused value would make all later ones fail.
    void Change(PacketWriter& packet) {
        const Replica* own = AnyOwn();
        if (!own) return;
        Replica before = *own;
        // try_emplace stores the words only when an object is chosen for the first time; later
        // calls get that first copy back, whatever has been changed since.
        Words& original = originals.try_emplace(own->id.value, own->words).first->second;
        Words words = random.Below(4) ? original : own->words;
        Mutate(words, random.Range(1, 4));
        packet.Change(before, words);
    }

    // Forged objects are despawned freely, which makes room for new spawns. Real ones go only once
    // in 30 times, so that calls and changes keep finding them.
    void Despawn(PacketWriter& packet) {
        const Replica* own = AnyOwn();
        bool isReal = own && std::ranges::count(samples, own->id, &Replica::id);
        if (own && (!isReal || random.Below(30) == 0)) packet.Despawn(own->id);
    }

    void Call(PacketWriter& packet) {
        // One call in 20 has no target. It uses the class stored under "" and an empty object id.
        const Replica* target = random.Below(20) ? &Any() : nullptr;
        auto known = classes.find(target ? target->address : "");
        // The relay may hold an object with an address that was never learned, such as one with
        // "_1" appended by Spawn().
        if (known == classes.end() || known->second.calls.empty()) return;
        const Signature& call = Pick(known->second.calls);
        Words arguments;
        for (TypeRef type : call.parameters) Append(arguments, type());
        packet.Call(target ? target->id : ObjectId{}, call.part, call.number, arguments);
    }

    // Writes one argument in the layout of its type, going down into records and lists. Only
    // numbers become wild; the structure stays valid, so that the message is decoded and the call
    // itself gets tested.
    void Append(Words& words, const TypeInfo& type) {
        using enum TypeInfo::Kind;
        if (type.kind == Text) {
            std::string text = Pick(Users);
            uint32_t packed[16];
            // Pack() returns the end of what it wrote, which bounds the copy. The buffer must hold
            // the longest text in Users.
            words.insert(words.end(), packed, Pack(type, &text, packed, std::end(packed)));
        } else if (type.kind == Record) {
            for (const FieldInfo& field : type.fields) Append(words, field.type());
        } else if (type.kind == Enum) {
            // Picks among the declared values only.
            words.push_back(static_cast<uint32_t>(Pick(type.enumeration()->values).first));
        } else if (type.kind == Opaque) {
            // An object id from the relay, followed by a word that is 1 once in ten times and
            // otherwise 0.
            words.insert(words.end(), {static_cast<uint32_t>(Any().id.value), random.Below(10) == 0});
        } else if (type.kind == List && !type.fixedCount) {
            // The count comes first, then a single item. Lists with a fixed count have no count
            // word and are filled in the last branch.
            words.push_back(1);
            Append(words, type.item());
        } else {
            for (int i = WordsOf(type); i > 0; --i) words.push_back(Wild());
        }
    }

    // Serves both as the users of spawned objects and as text arguments. "1" and "2" are the
    // seated players and are listed twice to come up more often; "3" isn't seated. The last one
    // holds markup and bytes that can't occur in UTF-8.
    static constexpr const char* Users[]{"1", "2", "1", "2", "3", "", "<size=999>\xff\xfe"};

    CoOp& battle;
    match::Client& hostile;
    Random random;
    PlayerId self;
    std::string session;
    std::vector<Replica> samples;  // The real objects; the first three are the controller and the players.
    std::vector<std::string> addresses;
    std::map<std::string, Class> classes;
    std::map<int32_t, Words> originals;
    int spawned = 10'000;
};

// The order of the members matters: the battle is built from the watcher and the wave group, so
// both are declared before it.
struct HostilePeer : testing::TestWithParam<uint32_t> {
    static constexpr int Rounds = 60, PacketsPerRound = 25;

    Watcher watcher;
    // Odd seeds play group 2 and even seeds group 1, so consecutive seeds cover both.
    int waveGroup = 1 + static_cast<int>(GetParam() % 2);  // Only group 2 has a hunt.
    CoOp battle{waveGroup, &watcher, &watcher};
    match::Client &host = battle.first, &guest = battle.second;
    std::optional<QuietConsole> quiet;  // Refusals are expected.

    // Fills the match before a Forger is made in the test's body, because only objects that exist
    // by then become samples.
    void SetUp() override {
        battle.RunUntil([&] { return host.Wave() == 1; });
        for (match::Client* client : {&host, &guest}) {
            client->Do([&] {
                for (int unitId : {1005, 1005, 1005, 4003, 4004, 3002, 5003}) client->Summon(unitId);
                client->Player().AddPoint(1000);
                client->Player().AddSpecialPoint(100);
                client->Player().ChallengeBossCooltime = TavrinTimer{};
            });
        }
        host.Send(1003, 1e6f);
        host.Do([] {
            InGameController::Instance()->ChallengeMonsterSpawn();
            WaveRewardController::Instance()->StartReward(10);
        });
        battle.Run(2);
        // The peers must agree before anything is forged. A failure here keeps the test's body
        // from running.
        ASSERT_EQ(battle.Differences(), "");
        quiet.emplace();
    }

    // Pumps the relay first, so that a message injected just before reaches the honest client in
    // the same pass. The hostile client is left out on purpose; CoOp::Step() would run it too.
    void Step(match::Client& honest, int count, RealSeconds passed) {
        while (count-- > 0) {
            battle.PumpRelay(passed);
            honest.Step(passed);
        }
    }

    // Everything on the host that a guest must not change. The guest may summon a challenge boss of their own.
    std::map<std::string, Words> Protected() {
        return host.Do([] {
            const Runner& runner = *ClientSession::Runner();
            const NetPlayer& own = *PlayerContainer::LocalPlayer();
            auto seats = static_cast<uint32_t>(Controllers::GetOrNew<PlayerContainer>().GetPlayerCount());
            // The order of these words matters to the guest's test, which reads word 1, whether
            // the session is open.
            std::map<std::string, Words> all{{"session",
                                              {runner.Host(), runner.Session().open, runner.Session().locked, seats,
                                               static_cast<uint32_t>(own.GetCount())}}};
            for (const NetObject* object : runner.Objects()) {
                const auto* challenge = object->Part<ChallengeMonster>();
                if (challenge && challenge->Mine() && challenge->SourcePlayer.Get().Get() != &own) continue;
                // User "2" is the guest, whose own objects may change. Monsters stay in the
                // comparison whoever their user is.
                if (object->User() == "2" && !object->Part<Monster>()) continue;
                // The id is part of the key, so an object that was replaced by another of the same
                // address counts as a difference.
                all[fmt::format("{} #{}", object->Address(), object->Id().value)].assign(object->State().begin(),
                                                                                         object->State().end());
            }
            return all;
        });
    }
    void ExpectUnchanged(const std::map<std::string, Words>& before) {
        auto now = Protected();
        // Equal sizes are needed as well: the loop finds added and changed objects, but one that
        // vanished shows only in the count.
        EXPECT_EQ(now.size(), before.size());
        for (const auto& [name, words] : now) EXPECT_TRUE(before.contains(name) && before.at(name) == words) << name;
    }
};

// No time passes while the guest sends, so the guest caused any change. Between rounds the host plays on.
TEST_P(HostilePeer, GuestChangesNothingButItsOwn) {
    Forger forger(battle, guest, GetParam());
    for (int round = 0; round < Rounds && !HasFailure(); ++round) {
        // Delivers what is still in flight from the last round, which would otherwise be blamed on
        // the forged packets.
        Step(host, 2, RealSeconds(0));
        auto before = Protected();
        for (int i = 0; i < PacketsPerRound; ++i) {
            forger.SendPacket();
            Step(host, 1, RealSeconds(0));
        }
        ExpectUnchanged(before);
        // Sent after the comparison, because these messages may rightly change who runs an object.
        if (round % 4 == 0) forger.SendAllowedControlMessage();
        Step(host, 4, RealSeconds(0.025));
    }
    ASSERT_EQ(host.Do([] { return ClientSession::Runner()->Players().size(); }), 2u)
        << "the forgeries were well-formed";

    // Taken before the guest is disconnected, to compare with afterwards.
    Words session = Protected()["session"];
    forger.SendHostsControlMessage();
    Step(host, 200, RealSeconds(0.025));  // The host takes over what the guest has left.
    ASSERT_TRUE(host.Started());
    // Only this word is compared, since the number of seats may change when the guest leaves.
    EXPECT_EQ(Protected()["session"][1], session[1]);
    EXPECT_EQ(host.Do([] { return ClientSession::Runner()->Players().size(); }), 1u);
}

// A host may decide almost anything, even the end of the match. The guest must survive it, and the takeover after it.
TEST_P(HostilePeer, HostCannotCrashTheGuest) {
    Forger forger(battle, host, GetParam());
    auto plays = [&] { return guest.Started(); };
    for (int round = 0; round < Rounds && plays(); ++round) {
        for (int i = 0; i < PacketsPerRound; ++i) {
            forger.SendPacket();
            Step(guest, 1, RealSeconds(0));
        }
        if (round % 4 == 0) forger.SendAllowedControlMessage();
        Step(guest, 4, RealSeconds(0.025));
        // The match may have ended during these steps, and then there is no player left to look
        // at.
        if (!plays()) break;
        guest.Do([&] {
            EXPECT_EQ(Controllers::GetOrNew<PlayerContainer>().GetPlayerCount(), 2);
            EXPECT_TRUE(guest.Player().IsMine());
        });
    }
    // Not a forged packet but plain text. The 200 steps after it give the guest 5 seconds to go on
    // alone.
    host.Inject("nonsense");
    Step(guest, 200, RealSeconds(0.025));
    // Still playing is a pass. If the match has ended, the guest gets another 2.5 seconds and must
    // have reported its result exactly once.
    if (plays()) return;
    Step(guest, 100, RealSeconds(0.025));
    EXPECT_EQ(guest.results.size(), 1u);
}

// The damage is set on the second client, while the monster was sent by the first and is checked
// there. More than one attack must have happened, or unchanged health would prove nothing.
TEST(HostileStats, NegativeAttackDamageDoesNotHealMonsters) {
    CoOp battle;
    Monster& monster = battle.first.Send(1001, 1e6f);
    PlayerUnit& unit = battle.second.Summon(1005);
    unit.Status_AttackRange = 100;
    unit.Status_AttackDamage = UnitStatusData{.baseValue = -1000};
    battle.Run(4);
    ASSERT_GT(unit.AttackCount, 1);
    EXPECT_EQ(monster.CurrentHp.Get(), monster.MaxHp.Get());
}

// Both tests of the fixture run once per seed, and the seed becomes part of the test's name, so a
// failure tells which one to repeat.
INSTANTIATE_TEST_SUITE_P(Seed, HostilePeer, testing::ValuesIn(Seeds("HOSTILE_PEER_SEEDS", {1, 2, 3, 4})),
                         testing::PrintToStringParamName());

}  // namespace
