// One peer's side of a battle session. It spawns and despawns the replicated objects, runs their hooks and keeps them
// in sync. A single-player battle uses the same runner without a connection.
// Pump() runs once per frame: it receives, runs the due ticks, calls Frame() on every object, and sends.
//     auto runner = Make<Runner>(provider, events, OpenSocket);
//     if (co_await runner->Start({.mode = SessionMode::Shared, .endpoint = room}) == ShutdownReason::Ok) ...
#pragma once

#include <functional>
#include <optional>
#include <unordered_map>

#include "Engine/Task.h"
#include "Simulation/Connection.h"
#include "Simulation/Messages.h"
#include "Simulation/Net.h"

enum class SessionMode { Single, Shared };

struct StartArgs {
    SessionMode mode = SessionMode::Single;
    Endpoint endpoint{};    // Shared mode only.
    std::string userId{};   // Single mode only; the relay reads it from the ticket.
    std::string session{};  // Empty: any open, visible session with equal properties.
    SessionProperties properties{};
    int maxPlayers = 1;
    bool mayCreate = true;
    RealSeconds connectionTimeout{10};
};

struct SpawnArgs {
    Vec3 at{};
    std::string user{};                        // The user it belongs to; empty for the host.
    bool followsHost = false;                  // Ownership moves to the next host.
    std::function<void(NetObject&)> before{};  // Initializes the state before any hook sees it.
};

struct ObjectProvider {
    enum class Answer { Ready, Retry, Failed };  // Retry asks again next tick. On Failed the provider logs the reason.

    virtual ~ObjectProvider() = default;
    virtual Answer Acquire(NetObject& object) = 0;  // Adds the parts for object.Address().
    virtual void Release(NetObject&) {}             // Runs after the object's last hook.

    // Whether another peer may spawn or despawn this object; if not, this peer ignores the attempt. The objects that a
    // joining peer receives from the relay are not checked with MaySpawn.
    virtual bool MaySpawn(const Replica&, const Caller&) { return true; }
    virtual bool MayDespawn(const NetObject&) { return true; }
};

struct RunnerEvents {
    virtual ~RunnerEvents() = default;
    virtual void PlayerJoined(PlayerId) {}  // Also called for this peer.
    virtual void PlayerLeft(PlayerId) {}
    virtual void SessionsListed(const std::vector<SessionInfo>&) {}
    virtual void Closed(ShutdownReason) {}  // Called once, however the session ends; objects are still readable.
};

class Runner final : public Object {
  public:
    static constexpr int TickRate = TicksPerSecond;
    static constexpr int MostCaughtUp = 10;  // Ticks that are caught up after a stall; the rest are skipped.

    Runner(ObjectProvider& provider, RunnerEvents& events, Dial dial = {});

    // The object that exists on every peer from the start. Its parts carry session-wide calls and have no state.
    NetObject& Common() { return *common; }

    // Afterwards SessionsListed is raised whenever the list changes.
    Task<ShutdownReason> JoinLobby(Endpoint endpoint);
    Task<ShutdownReason> Start(StartArgs args);
    // Closes the session and despawns everything. When called inside Pump, it takes effect at the end of that pump.
    Task<> Shutdown(ShutdownReason reason = ShutdownReason::Ok);
    void Pump(RealSeconds passed);

    bool Running() const { return phase == Phase::Running && !ending; }
    SessionMode GetMode() const { return mode; }
    bool Host() const { return local == shared.master && !resigning && local != PlayerId{}; }
    PlayerId Local() const { return local; }
    const std::vector<PlayerId>& Players() const { return players; }
    std::string_view User(PlayerId player) const;  // Also works for a player who has left.
    void SetMaster(PlayerId player);               // Host only; it stops driving the host's objects immediately.
    const SessionInfo& Session() const { return session; }
    // These three do nothing on a guest. See SessionInfo.
    void SetOpen(bool open) { SetDoor({open, session.visible, session.locked}); }
    void SetVisible(bool visible) { SetDoor({session.open, visible, session.locked}); }
    void LockSeats() { SetDoor({session.open, session.visible, true}); }

    void Pause(bool pause) { paused = pause && mode == SessionMode::Single; }  // Stops ticks only.
    int Tick() const { return tick; }  // Positive once started, and nearly equal on all peers.
    static constexpr float TickSeconds() { return 1.0f / TickRate; }

    // Returns null when the provider has no such template.
    Task<Ref<NetObject>> Spawn(std::string address, SpawnArgs args = {});
    void Despawn(NetObject& object);
    const std::vector<NetObject*>& Objects() const { return objects; }  // In spawn order.
    Behaviour* Find(ObjectId id, size_t part) const;
    const SharedState& Shared() const { return shared; }

    RealSeconds Silence() const { return now - lastReceived; }  // The time since the relay's last message.
    // The player whose connection has delivered nothing for that long. It is the local one if the relay is silent, too.
    std::optional<PlayerId> Stalled(RealSeconds limit) const;

    // Used by NetObject and Call.
    bool Owns(const Replica& replica) const { return replica.owner == local && !(resigning && replica.followsHost); }
    void RequestAuthority(NetObject& object);
    bool SendCall(Behaviour& part, CallBase& call, std::span<const uint32_t> arguments);

  private:
    enum class Phase { Idle, Connected, Starting, Running, Closed };
    struct ReceivedCall {
        CallPacket call;
        Caller caller;
    };
    struct Batch;  // Defers AfterSpawned() while it exists.

    void OnEnd() override;
    bool Connect(const Endpoint& endpoint, RealSeconds timeout);
    template <class M>
    void Post(const M& message) {
        connection->Send(relay::Write(message));
    }
    void SendPacket(bool evenEmpty);
    void End(ShutdownReason reason);
    void Close();

    void Receive();
    void Take(const std::string& message);
    void TakePacket(std::string_view packet);
    void On(const relay::Welcome& message);
    void On(const relay::Refused& message) { End(message.reason); }
    void On(const relay::Sessions& message);
    void On(const relay::Joined& message);
    void On(const relay::Left& message);
    void On(const relay::Request& message);
    void On(const relay::Authority& message);
    void On(const relay::Master& message);
    void On(const relay::Door& message);
    void On(const relay::Ping& message);

    void AddPlayer(PlayerId player, const std::string& user);
    void SetDoor(relay::Door door);
    void SetOwner(const std::vector<ObjectId>& ids, PlayerId player);
    void TakeSpawn(const Replica& replica, PlayerId sender, int tick);
    void TakeDespawn(const Replica& replica);
    int RunTicks(RealSeconds passed);

    NetObject* Live(ObjectId id) const;
    NetObject* Live(const Replica& replica) const;
    void Hook(NetObject& object, void (Behaviour::*hook)());
    NetObject& Admit(Own<NetObject> made);
    void Discard(NetObject& object);
    void AdmitWaiting();
    void Introduce(NetObject& object);
    void Announce(NetObject& object);
    void Remove(NetObject& object);
    Caller CallerFor(PlayerId player, int tick, const Replica& replica) const;
    static bool Allowed(const NetObject& object, const CallBase& call, const Caller& caller);
    void Run(NetObject& object, const ReceivedCall& received);
    template <class F>
    void Each(F&& hook);

    ObjectProvider& provider;
    RunnerEvents& events;
    Dial dial;
    std::unique_ptr<Connection> connection;
    Phase phase = Phase::Idle;
    SessionMode mode = SessionMode::Single;
    std::optional<ShutdownReason> ending;
    Completion<ShutdownReason> listed, entered;  // Completed on joining the lobby and the session.
    Completion<> closed;

    PlayerId local;
    std::vector<PlayerId> players;
    std::map<PlayerId, std::string> users;
    std::map<PlayerId, RealSeconds> lastPackets;
    SessionInfo session;
    bool resigning = false;  // This host has given up its role and awaits the relay's confirmation.

    SharedState shared;  // The state that the owners last sent; equal to the relay's.
    std::unordered_map<int32_t, Own<NetObject>> live;
    Own<NetObject> common;
    std::vector<NetObject*> objects;
    OrderedMap<int32_t, std::vector<ReceivedCall>> waiting;  // Objects the provider deferred, with their calls.
    std::vector<Ref<NetObject>> batch;
    int batches = 0;
    int spawned = 0;
    PacketWriter packet;
    size_t walkAt = 0, walkEnd = 0;

    int tick = 0;
    double clock = 0;  // The session clock, in ticks.
    bool paused = false, pumping = false;
    RealSeconds now, lastReceived, pinged, timeout{10};
};

struct TickTimer {  // A deadline in ticks, replicated as one word. It pauses with the ticks.
    int target = 0;

    static TickTimer After(const Runner& runner, float seconds);
    bool Running() const { return target > 0; }
    bool Expired(const Runner& runner) const { return Running() && runner.Tick() >= target; }
    std::optional<int> Remaining(const Runner& runner) const;  // In ticks; empty when not running.
};
