/*
 * Runs one peer's side of a session. Pump is the heartbeat: it takes in the relay's messages, runs
 * the ticks that are due, calls the Frame hooks and sends a packet with this peer's changes and
 * calls. `shared` holds the replicated state, `live` owns the objects built from it, `objects`
 * lists the introduced ones in order, and `waiting` holds arrived spawns whose resources are not
 * ready. A session without a relay takes the same path, with a welcome message made up locally and
 * no connection. An end requested during Pump is recorded in `ending` and carried out when Pump
 * finishes.
 */
#include "Simulation/Runner.h"

#include <algorithm>

#include "Engine/Log.h"
#include "Engine/Numbers.h"

namespace {
constexpr RealSeconds PingInterval{1};
constexpr uint64_t LatestTick = 1 << 26;  // About 13 days. Rules add durations to the tick of a call.
constexpr PlayerId Alone{1};              // The local player in a session without a relay.
}  // namespace

// Holds back AfterSpawned until the outermost batch ends, so objects spawned together have all had
// their Spawned hook by then. A spawn inside a Spawned hook raises `batches` to 2, and its
// destructor leaves the work to the outer one. The list is moved out before the loop, so a hook
// that spawns starts a fresh batch instead of growing the list being walked.
struct Runner::Batch {
    Runner& runner;
    explicit Batch(Runner& runner) : runner(runner) { ++runner.batches; }
    ~Batch() {
        if (--runner.batches > 0) return;
        for (const Ref<NetObject>& object : std::exchange(runner.batch, {})) {
            if (object) runner.Hook(*object, &Behaviour::AfterSpawned);
        }
    }
};

// The common object has id 0 and an empty replica of its own that is not in `shared`. It exists
// from the start but is opened by the welcome message.
Runner::Runner(ObjectProvider& provider, RunnerEvents& events, Dial dial)
    : provider(provider),
      events(events),
      dial(std::move(dial)),
      common(Make<NetObject>(*this, std::make_shared<Replica>())) {}

// ---- entering and leaving -------------------------------------------------------------------------------------------

bool Runner::Connect(const Endpoint& endpoint, RealSeconds longestSilence) {
    // A lobby connection leaves the phase at Connected, so a later Start may reuse it. Any phase
    // beyond that throws.
    if (phase > Phase::Connected) throw std::logic_error("a runner can only be started once");
    timeout = longestSilence;
    if (connection) return true;
    lastReceived = now;
    // One interval in the past, so the first Receive sends a ping at once and the clock is
    // corrected early.
    pinged = now - PingInterval;
    phase = Phase::Connected;
    if (dial) connection = dial(endpoint);
    if (!connection) return false;
    Post(relay::Hello{
        .ticket = endpoint.ticket, .version = endpoint.version, .region = endpoint.region, .timeout = timeout.value});
    return true;
}

// Finishes when the first session list arrives, or with the reason of the end if the session
// closes before that.
Task<ShutdownReason> Runner::JoinLobby(Endpoint endpoint) {
    if (ending) co_return co_await listed;  // It was shut down before its start.
    // Passes the runner's own timeout back in, which leaves it unchanged.
    if (!Connect(endpoint, timeout))
        End(ShutdownReason::Error);
    else
        Post(relay::List{});
    co_return co_await listed;
}

Task<ShutdownReason> Runner::Start(StartArgs args) {
    if (ending) co_return co_await entered;  // It was shut down before its start.
    mode = args.mode;
    if (mode == SessionMode::Shared) {
        bool connected = Connect(args.endpoint, args.connectionTimeout);
        // Set even if dialling failed, so a second Start throws instead of trying again on a
        // runner that has ended.
        phase = Phase::Starting;
        if (connected)
            Post(relay::Join{args.session, args.properties, args.maxPlayers, args.mayCreate});
        else
            End(ShutdownReason::Error);
    } else {
        // Stricter than Connect: a runner that has already been in a lobby cannot become a local
        // session.
        if (phase != Phase::Idle) throw std::logic_error("a runner can only be started once");
        // Handled synchronously, so `entered` is already set when the co_await below is reached.
        On(relay::Welcome{
            .you = Alone,
            .master = Alone,
            .session = {.name = args.session, .properties = args.properties, .maxPlayers = args.maxPlayers},
            .players = {{Alone, args.userId}},
            .clock = 1,
        });
    }
    co_return co_await entered;
}

// The step from connected to running, for a relay session and a local one alike. The identity,
// master and clock are in place before the first PlayerJoined event, so its handler can rely on
// them.
void Runner::On(const relay::Welcome& message) {
    if (phase >= Phase::Running) throw BadMessage("duplicate welcome message");
    common->Open();
    // SendPacket walks `objects`, and the common object is not in that list. State in it would not
    // reach the other peers, so it is refused here.
    if (!common->words.empty()) throw std::logic_error("the common object cannot have state");
    phase = Phase::Running;
    local = message.you;
    shared.master = message.master;
    session = message.session;
    clock = message.clock;
    tick = static_cast<int>(clock);
    entered.Set(ShutdownReason::Ok);
    for (const auto& [player, user] : message.players) AddPlayer(player, user);
}

Task<> Runner::Shutdown(ShutdownReason reason) {
    End(reason);
    return closed.Wait();
}

// The first reason wins; later ones are ignored. During Pump the close is put off, because hooks
// and message handlers up the call stack still use the objects.
void Runner::End(ShutdownReason reason) {
    if (!ending) ending = reason;
    if (!pumping) Close();
}

void Runner::Close() {
    if (phase == Phase::Closed) return;
    if (phase == Phase::Running) SendPacket(false);  // Flush what happened before the end.
    // Set before the event, so a handler that calls Shutdown finds the runner closed and does not
    // close it twice.
    phase = Phase::Closed;
    Log::Guard("closing a session", [&] { events.Closed(*ending); });
    OnEnd();
}

void Runner::OnEnd() {  // Raises no event, because the owner is destroying the runner.
    phase = Phase::Closed;
    // Last spawned, first removed. The copy is needed because Remove erases from `objects`, and
    // its references turn null if a Despawned hook removes another object first.
    std::vector<Ref<NetObject>> all(objects.rbegin(), objects.rend());
    for (const Ref<NetObject>& object : all) {
        if (object) Remove(*object);
    }
    common->Close();
    connection = nullptr;
    // Ok would tell a waiting JoinLobby or Start that it had succeeded, so an ordinary shutdown
    // reaches them as Cancelled.
    ShutdownReason unfinished =
        ending.value_or(ShutdownReason::Ok) == ShutdownReason::Ok ? ShutdownReason::Cancelled : *ending;
    listed.Set(unfinished);
    entered.Set(unfinished);
    closed.Set();
}

// ---- a frame --------------------------------------------------------------------------------------------------------

template <class F>
void Runner::Each(F&& hook) {  // Visits the current objects; hooks may spawn and despawn meanwhile.
    // The end is fixed at the start, so objects spawned by a hook wait for the next walk. Remove
    // adjusts both members when an object leaves. There is one pair of them, so walks must not
    // nest; the `pumping` flag sees to that.
    walkEnd = objects.size();
    for (walkAt = 0; walkAt < walkEnd; ++walkAt) hook(*objects[walkAt]);
    walkAt = walkEnd = 0;
}

// Each part gets its own guard, labelled with the object's address.
void Runner::Hook(NetObject& object, void (Behaviour::*hook)()) {
    for (size_t i = 0; i < object.parts.size(); ++i) {
        Log::Guard(object.Address(), [&] { (*object.parts[i].*hook)(); });
    }
}

// The order matters: messages come first, so ticks work on the newest state, and the packet goes
// last, so it includes what Tick and Frame changed.
void Runner::Pump(RealSeconds passed) {
    now += passed;
    // `pumping` stops a hook from entering Pump again. The time has been added by then, so silence
    // is still measured correctly.
    if (pumping || phase == Phase::Idle || phase == Phase::Closed) return;
    pumping = true;
    if (connection) Receive();
    if (Running()) {
        int ticks = paused ? 0 : RunTicks(passed);
        Each([&](NetObject& object) { Hook(object, &Behaviour::Frame); });
        // If a tick ran, even an empty packet is sent. The other peers note its arrival in
        // `lastPackets`, which Stalled uses to tell a quiet player from a lost one.
        if (Running()) SendPacket(ticks > 0);
    }
    // What arrived together with the close has taken effect by now. It may be the end of the match.
    if (connection && (!connection->Open() || now - lastReceived > timeout)) End(ShutdownReason::Error);
    pumping = false;
    if (ending) Close();
}

int Runner::RunTicks(RealSeconds passed) {
    clock += passed.value * TickRate;
    // With `tick` at 100 and the clock moved to 103.2, three ticks are due, and the fraction stays
    // in the clock for later. A ping may have set the clock back behind `tick`; then nothing is
    // due until it catches up.
    int due = std::max(static_cast<int>(clock) - tick, 0), run = std::min(due, MostCaughtUp);
    for (int i = 0; i < run && Running(); ++i) {
        if (i > 0) SendPacket(true);  // The last tick's packet is sent after Frame(), with its changes.
        ++tick;
        // Mine() is asked at each visit, so an object that changes hands during the walk gets the
        // hook that fits its owner at that moment.
        Each([&](NetObject& object) { Hook(object, object.Mine() ? &Behaviour::Tick : &Behaviour::Replay); });
    }
    // With peers, the ticks beyond the limit are skipped, so `tick` jumps and some numbers get no
    // Tick hook.
    if (due > run && connection) tick = static_cast<int>(clock);
    if (due > run && !connection) clock = tick;  // In single mode there is no peer to keep up with.
    return run;
}

// Visits objects in the order they were introduced, so spawns are written in that order too. The
// leading zero byte marks a packet; Take treats messages without it as relay messages.
void Runner::SendPacket(bool evenEmpty) {
    if (!connection) return;
    for (NetObject* object : objects) {
        if (object->Mine()) Announce(*object);
    }
    if (evenEmpty || !packet.Empty()) connection->Send('\0' + packet.Take(tick));
}

// An exception while reading, such as BadMessage, ends the session, because the shared state may
// be half changed by then.
void Runner::Receive() {
    try {
        for (std::string message; connection && !ending && connection->Receive(message);) {
            lastReceived = now;
            Take(message);
        }
        // Called even if no message came, so objects whose provider answered Retry get another try
        // each frame.
        AdmitWaiting();
    } catch (const std::exception& error) {
        Log::Error("invalid message from the relay: {}", error.what());
        End(ShutdownReason::Error);
    }
    if (connection && !ending && now - pinged >= PingInterval) {
        pinged = now;
        Post(relay::Ping{.sent = now.value});
    }
}

void Runner::Take(const std::string& message) {
    if (!message.starts_with('\0')) {
        using namespace relay;
        return Read<Welcome, Refused, Sessions, Joined, Left, Request, Authority, Master, Door, Ping>(
            message, [&](const auto& m) { On(m); });
    }
    // Packets that arrive before the welcome message are dropped.
    if (phase == Phase::Running) TakePacket(std::string_view(message).substr(1));
}

// The loops follow the order of the sections: spawns, changes, calls, despawns. NextObject moves
// on to the next section when it returns false, so each loop must run to its end and none may be
// swapped.
void Runner::TakePacket(std::string_view bytes) {
    PacketReader in(bytes);
    PlayerId sender{static_cast<int32_t>(in.Number(ObjectId::MostPlayers))};
    // A larger tick is lowered to the limit instead of refused: 100000000 becomes 67108864, which
    // leaves room in an int for added durations.
    auto sent = static_cast<int>(std::min(in.Number(INT32_MAX), LatestTick));
    lastPackets[sender] = now;
    ObjectId id;
    while (in.NextObject(id)) TakeSpawn(*shared.ReadSpawn(in, id, sender), sender, sent);
    while (in.NextObject(id)) {
        shared.ReadChange(in, id, sender);
        // A waiting or refused object has no live counterpart. Its replica has still been updated,
        // so a waiting one starts with the new words.
        if (NetObject* object = Live(*shared.Find(id))) object->Accept();
    }
    // Undo local writes to the sender's objects, even to those that the packet did not change.
    for (NetObject* object : objects) {
        if (object->Authority() == sender) object->Revert();
    }
    // Needed before the calls, so that a call can reach an object spawned by this same packet.
    AdmitWaiting();
    while (in.NextObject(id)) {
        ReceivedCall received{SharedState::ReadCall(in, id), {}};
        const Replica* replica = id == ObjectId{} ? common->replica.get() : shared.Find(id);
        if (!replica) continue;  // It was despawned before the sender knew.
        // The rights are worked out on arrival, not when a held call finally runs, because the
        // owner may have changed by then.
        received.caller = CallerFor(sender, sent, *replica);
        if (auto* held = waiting.Get(id.value))
            held->push_back(std::move(received));
        else if (NetObject* object = Live(*replica))
            Run(*object, received);
    }
    while (in.NextObject(id)) TakeDespawn(shared.Owned(id, sender));
}

// A refused object stays in `shared`, like on the relay, so that later packets about it can still be read.
void Runner::TakeSpawn(const Replica& replica, PlayerId sender, int sent) {
    // The relay's snapshot is accepted without asking the provider. From a player, an id that is
    // still live, such as a copy left by a refused despawn, is turned down.
    bool snapshot = sender == PlayerId{};
    if (snapshot || (!Live(replica.id) && provider.MaySpawn(replica, CallerFor(sender, sent, replica))))
        waiting.emplace(replica.id.value);
    else
        Log::Once(LogLevel::Warning, fmt::format("ignored a spawn that player {} has no right to", sender.value));
}

// After a refused despawn the object remains here as a copy that no longer changes.
void Runner::TakeDespawn(const Replica& replica) {
    // Copied first, because removing the replica from `shared` may free it.
    ObjectId id = replica.id;
    NetObject* object = Live(replica);
    if (object && provider.MayDespawn(*object)) return Remove(*object);
    if (object) Log::Once(LogLevel::Warning, fmt::format("ignored the despawn of {}", object->Address()));
    shared.Remove(id);
    // Also drops the calls held for it. AdmitWaiting looks up each waiting id in `shared` without
    // a check, so an entry must not outlast its replica.
    waiting.erase(id.value);
}

// ---- players --------------------------------------------------------------------------------------------------------

std::string_view Runner::User(PlayerId player) const {
    // On(Left) keeps the entry, so the name of a player who has left can still be found.
    auto found = users.find(player);
    return found == users.end() ? std::string_view() : found->second;
}

// Returns the first player in the list who has been silent for longer than `limit`. If the relay
// is silent too, everybody's packets have stopped, so the local connection is named instead. With
// a limit of 3 s and nothing from player 2 for 4 s, the answer is player 2 while the relay still
// answers, and the local player otherwise.
std::optional<PlayerId> Runner::Stalled(RealSeconds limit) const {
    if (!connection) return std::nullopt;
    bool isRelaySilent = Silence() > PingInterval * 1.5;  // It answers every ping.
    for (PlayerId player : players) {
        RealSeconds last = player == local ? lastReceived : lastPackets.at(player);
        if (now - last > limit) return isRelaySilent ? local : player;
    }
    return std::nullopt;
}

void Runner::AddPlayer(PlayerId player, const std::string& user) {
    users[player] = user;
    // Joining counts as a first packet. Stalled reads this entry with at(), which throws if it is
    // missing.
    lastPackets[player] = now;
    players.push_back(player);
    session.players = static_cast<int>(players.size());
    Log::Guard("PlayerJoined handler", [&] { events.PlayerJoined(player); });
}

void Runner::On(const relay::Joined& message) { AddPlayer(message.player, message.user); }

void Runner::On(const relay::Left& message) {
    std::erase(players, message.player);
    session.players = static_cast<int>(players.size());
    for (NetObject* object : objects) object->requested = false;  // A refused request may succeed now.
    Log::Guard("PlayerLeft handler", [&] { events.PlayerLeft(message.player); });
}

void Runner::On(const relay::Sessions& message) {
    listed.Set(ShutdownReason::Ok);
    Log::Guard("SessionsListed handler", [&] { events.SessionsListed(message.list); });
}

void Runner::On(const relay::Door& message) {
    session.open = message.open;
    session.visible = message.visible;
    session.locked = message.locked;
}

void Runner::SetDoor(relay::Door door) {
    if (!Host()) return;
    // Applied here at once, without waiting for the relay.
    On(door);
    if (connection && Running()) Post(door);
}

// The relay read its clock at some time during the round trip, so the session clock is now between these two values.
// It is probably in the middle, but an outage may have delayed only one way, and by seconds. So a clock between them
// approaches the middle by one tick at most.
void Runner::On(const relay::Ping& message) {
    double earliest = message.clock, latest = earliest + (now.value - message.sent) * TickRate;
    // If the relay read 1000 and the round trip took 6 ticks, the bounds are 1000 and 1006 and the
    // middle is 1003. A clock at 1000.5 moves to 1001.5. One at 990 moves to 991 and is then
    // raised to 1000, and one at 1010 ends at 1006.
    clock += std::clamp((earliest + latest) / 2 - clock, -1.0, 1.0);
    clock = std::min(std::max(clock, earliest), latest);
}

// ---- authority ------------------------------------------------------------------------------------------------------
// An owner hands an object over after its last packet about it, so none of its writes are lost. While that message is
// in flight, no peer drives the object.

void Runner::SetMaster(PlayerId player) {
    if (!connection || !Running() || !Host() || player == local) return;
    SendPacket(false);
    Post(relay::Master{player});
    // Stays set until the relay's Master message arrives.
    resigning = true;
}

void Runner::On(const relay::Master& message) {
    std::vector<ObjectId> following = shared.Following();
    // Changed before SetOwner, so the AuthorityChanged hooks already see the new master.
    shared.master = message.player;
    resigning = false;
    for (NetObject* object : objects) object->requested = false;
    SetOwner(following, message.player);
}

void Runner::RequestAuthority(NetObject& object) {
    if (!connection || !Running() || object.Mine() || object.requested) return;
    object.requested = true;  // Cleared when its owner changes or a player leaves.
    SendPacket(false);        // The current owner must handle the earlier calls first.
    Post(relay::Request{object.Id(), local});
}

void Runner::On(const relay::Request& message) {
    Replica* replica = shared.Find(message.object);
    // A request that reaches a peer which no longer owns the object goes unanswered; the requester
    // may ask again once its flag is cleared.
    if (!replica || !Owns(*replica)) return;
    // Must come before the handover below. SendPacket skips objects that are not Mine(), so later
    // the last changes would not be sent.
    SendPacket(false);
    relay::Authority given{message.object, message.player};
    Post(given);
    On(given);
}

void Runner::On(const relay::Authority& message) { SetOwner({message.object}, message.player); }

// Moves all objects before the first hook runs, so that a hook can rely on owning the others too.
void Runner::SetOwner(const std::vector<ObjectId>& ids, PlayerId player) {
    std::vector<Ref<NetObject>> moved;
    for (ObjectId id : ids) {
        Replica* replica = shared.Find(id);
        if (!replica) continue;
        // The replica changes hands even if the object is waiting or was refused here, so the
        // owner's later packets pass the check in `shared`.
        PlayerId former = std::exchange(replica->owner, player);
        NetObject* object = Live(*replica);
        if (!object) continue;
        object->requested = false;
        // The replica holds what this peer last announced. As the new baseline, it makes the
        // Revert below take back just the writes made since then.
        if (former == local) object->accepted = replica->words;
        object->Revert();
        if (former != player) moved.emplace_back(*object);
    }
    for (const Ref<NetObject>& object : moved) {
        if (object) Hook(*object, &Behaviour::AuthorityChanged);
    }
}

// ---- objects --------------------------------------------------------------------------------------------------------

NetObject* Runner::Live(ObjectId id) const {
    if (id == ObjectId{}) return common.Get();
    auto found = live.find(id.value);
    return found == live.end() ? nullptr : found->second.Get();
}

// Null if the id now belongs to a refused object; see TakeDespawn.
NetObject* Runner::Live(const Replica& replica) const {
    NetObject* object = Live(replica.id);
    // Compares the replicas themselves, because an equal id is not enough.
    return object && object->replica.get() == &replica ? object : nullptr;
}

Behaviour* Runner::Find(ObjectId id, size_t part) const {
    // The common object is not found this way: id 0 gives null, as does a part number past the
    // end.
    NetObject* object = id == ObjectId{} ? nullptr : Live(id);
    return object && part < object->parts.size() ? object->parts[part].Get() : nullptr;
}

Task<Ref<NetObject>> Runner::Spawn(std::string address, SpawnArgs args) {
    if (!Running()) co_return nullptr;
    // Player 3's first object gets (3 << 20) + 1 = 3145729, and shifting that right by 20 gives 3
    // again. A failed spawn uses up its number as well.
    auto replica = std::make_shared<Replica>(Replica{
        .id = {(local.value << ObjectId::CountBits) + ++spawned},
        .owner = local,
        .address = std::move(address),
        .user = std::move(args.user),
        .place = std::bit_cast<std::array<uint32_t, 3>>(args.at),
        .words = {},
    });
    // After 1048575 spawns the next count carries into the player's bits: player 3 would get
    // 4194304, which reads as player 4's.
    if (replica->id.Spawner() != local) throw std::runtime_error("a player has spawned too many objects");
    Own<NetObject> made = Make<NetObject>(*this, replica);
    ObjectProvider::Answer answer;
    while ((answer = provider.Acquire(*made)) == ObjectProvider::Answer::Retry) {
        co_await NextFrame();
        // The session may have ended during the wait.
        if (!Running()) co_return nullptr;
    }
    if (answer == ObjectProvider::Answer::Failed) co_return nullptr;

    replica->followsHost = args.followsHost && Host();  // A guest's object stays with its spawner.
    // No co_await may follow in this scope, or the open batch would hold back AfterSpawned for
    // everything spawned in the meantime.
    Batch together(*this);
    NetObject& object = Admit(std::move(made));
    replica->words = object.words;
    shared.Add(replica);
    try {
        // Lets the caller set the initial state before the Spawned hooks run and before the object
        // is announced. If it throws, the object is taken out again and the other peers have not
        // heard of it.
        if (args.before) args.before(object);
    } catch (...) {
        Remove(object);
        throw;
    }
    Introduce(object);
    co_return object;
}

// The object is in `live` before Wake runs, so its hooks can already look it up by id. It is not
// in `objects` until Introduce, so it gets no ticks and is not sent yet.
NetObject& Runner::Admit(Own<NetObject> made) {
    NetObject& object = *made;
    live[object.Id().value] = std::move(made);
    Hook(object, &Behaviour::Wake);
    object.Open();
    return object;
}

void Runner::Discard(NetObject& object) {
    object.Close();
    // Lookups fail from here on, but `own` keeps the object alive until the provider has released
    // it.
    auto own = live.extract(object.Id().value);
    provider.Release(object);
}

// An object that became this peer's while it waited is admitted as a copy and gained afterwards. Its hooks then see a
// takeover, and do not set it up again as they would for its spawner.
void Runner::AdmitWaiting() {
    // Works in stages: admit every object that is ready, introduce them, let the batch raise
    // AfterSpawned, run the held calls, and last take over the gained objects. A hook or call can
    // thus find the others that arrived with it.
    if (waiting.empty()) return;
    std::vector<ObjectId> gained;
    std::vector<std::pair<Ref<NetObject>, std::vector<ReceivedCall>>> admitted;
    {
        Batch together(*this);
        for (auto it = waiting.begin(); it != waiting.end();) {
            Own<NetObject> made = Make<NetObject>(*this, *shared.objects.Get(it->first));
            // Stays Failed if Acquire throws. The entry is then dropped, and the object remains in
            // `shared` alone.
            auto answer = ObjectProvider::Answer::Failed;
            Log::Guard(made->Address(), [&] { answer = provider.Acquire(*made); });
            if (answer == ObjectProvider::Answer::Retry) {
                // The entry keeps its calls, but the object made for this attempt is thrown away
                // and made anew next time.
                ++it;
                continue;
            }
            if (answer == ObjectProvider::Answer::Ready) {
                if (made->Authority() == local) {
                    gained.push_back(made->Id());
                    // Without an owner, the object is nobody's while it is set up. SetOwner at the
                    // end then sees a real change of owner and calls AuthorityChanged.
                    made->replica->owner = {};
                }
                NetObject& object = Admit(std::move(made));
                // The peers know this object already. If this peer gains it, Announce must write a
                // change and not a second spawn.
                object.announced = true;
                if (object.Accept())
                    admitted.emplace_back(object, std::move(it->second));
                else
                    Discard(object);
            }
            it = waiting.erase(it);
        }
        for (auto& [object, calls] : admitted) {
            if (object) Introduce(*object);
        }
    }
    for (auto& [object, calls] : admitted) {
        for (const ReceivedCall& call : calls) {
            if (object) Run(*object, call);
        }
    }
    SetOwner(gained, local);
}

// From here on the object is ticked and sent. It joins `objects` before its Spawned hook, so
// whatever that hook spawns comes after it. The caller must hold a Batch, or AfterSpawned would
// wait for some later one.
void Runner::Introduce(NetObject& object) {
    if (!object.Valid()) return;
    objects.push_back(&object);
    batch.push_back(object);
    Hook(object, &Behaviour::Spawned);
}

void Runner::Announce(NetObject& object) {
    Replica& replica = *object.replica;
    if (object.leaving) return;
    // The first announcement carries the whole state, later ones the difference from the replica.
    if (std::exchange(object.announced, true)) return packet.Change(replica, object.words);
    replica.words = object.words;
    packet.Spawn(replica);
}

void Runner::Despawn(NetObject& object) {
    // `leaving` is checked so that a Despawned hook may despawn its own object again without
    // effect.
    if (!object.Valid() || object.leaving || !object.Mine()) return;
    if (connection) {
        for (NetObject* other : objects) {  // Announce in spawn order.
            // Copies are marked as announced when they are admitted, so this finds just the peer's
            // own new objects.
            if (!other->announced) Announce(*other);
        }
        // Sends the last changes along, so the other peers hold the final state when their
        // Despawned hooks run.
        Announce(object);
        packet.Despawn(object.Id());
    }
    Remove(object);
}

// The hook runs first, while the object can still be found. An object whose `before` callback
// threw is not in `objects`, so the search may come up empty.
void Runner::Remove(NetObject& object) {
    if (std::exchange(object.leaving, true)) return;
    Hook(object, &Behaviour::Despawned);
    if (auto found = std::ranges::find(objects, &object); found != objects.end()) {
        auto place = static_cast<size_t>(found - objects.begin());
        objects.erase(found);
        // If a hook removes the object at place 1 of 3 during its own visit, the end drops to 2
        // and the position to 0. The next increment gives 1, where the former third object now is.
        // Removing an object further on lowers just the end.
        if (place < walkEnd) --walkEnd;
        if (place <= walkAt) --walkAt;  // May wrap below 0; the next increment undoes that.
    }
    shared.Remove(object.Id());
    Discard(object);
}

// ---- calls ----------------------------------------------------------------------------------------------------------

Caller Runner::CallerFor(PlayerId player, int sent, const Replica& replica) const {
    // For the local player, Host() and Owns() decide; for others, the shared record does. The user
    // an object was spawned for counts as its owner too, but an empty name must not match, or
    // nameless players would own the host's objects.
    bool here = player == local;
    std::string_view user = User(player);
    return {
        .player = player,
        .tick = sent,
        .user = user,
        .host = here ? Host() : player == shared.master,
        .owner = (here ? Owns(replica) : player == replica.owner) || (!user.empty() && user == replica.user),
        .local = here,
    };
}

bool Runner::SendCall(Behaviour& part, CallBase& call, std::span<const uint32_t> arguments) {
    NetObject& object = part.Root();
    if (!object.Valid()) return false;
    Caller caller = CallerFor(local, tick, *object.replica);
    if (!Allowed(object, call, caller)) return false;
    // Queued before it runs, so calls made from inside it come later in the packet.
    if (connection && Running()) packet.Call(object.Id(), part.Index(), call.number, arguments);
    call.Run(caller, arguments);
    return true;
}

// Asked twice for a sent call: by the sender before it is queued, and by each receiver with its
// own view of the sender's rights.
bool Runner::Allowed(const NetObject& object, const CallBase& call, const Caller& caller) {
    if (call.Allows(caller)) return true;
    Log::Once(LogLevel::Warning,
              fmt::format("player {} may not send call {} of {}", caller.player.value, call.number, object.Address()));
    return false;
}

void Runner::Run(NetObject& object, const ReceivedCall& received) {
    const CallPacket& sent = received.call;
    auto part = static_cast<size_t>(sent.part), number = static_cast<size_t>(sent.number);
    // Call numbers start at 1. For 0 the subtraction wraps to the largest size_t, so this one
    // comparison refuses both 0 and numbers past the end: with three calls, 4 gives 3 >= 3.
    if (part >= object.parts.size() || number - 1 >= object.parts[part]->calls.size()) {
        return Log::Once(LogLevel::Warning, fmt::format("received an unknown call for {}", object.Address()));
    }
    CallBase& call = *object.parts[part]->calls[number - 1];
    if (Allowed(object, call, received.caller))
        Log::Guard(object.Address(), [&] { call.Run(received.caller, sent.arguments); });
}

// ---- timers ---------------------------------------------------------------------------------------------------------

// The epsilon keeps rounding errors from adding a tick.
TickTimer TickTimer::After(const Runner& runner, float seconds) {
    // A product of 6.0000002 becomes 5.9990002 and rounds up to 6, not 7, while 6.2 still gives 7.
    // Negative durations count as 0, so the timer is due at the current tick.
    return {runner.Tick() + std::max(ToWhole<int>(std::ceil(seconds * Runner::TickRate - 0.001)), 0)};
}

std::optional<int> TickTimer::Remaining(const Runner& runner) const {
    // An expired timer gives 0, while one that is not running gives no value.
    return Running() ? std::optional(std::max(target - runner.Tick(), 0)) : std::nullopt;
}
