// One peer's side of a battle session: it spawns and despawns the objects that all peers share, drives their hooks, and
// keeps them equal. A battle alone runs on the same runner without a connection.
// A runner is pumped once a frame: what has arrived, the ticks that are due, Frame() everywhere, then what is to be
// sent.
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
    Endpoint endpoint{};    // Shared
    std::string userId{};   // Single; the relay takes it from the ticket
    std::string session{};  // none: any open, visible one with equal properties
    SessionProperties properties{};
    int maxPlayers = 1;
    bool mayCreate = true;
    RealSeconds connectionTimeout{10};
};

struct SpawnArgs {
    Vec3 at{};
    std::string user{};                        // whose object it is; none: the host's
    bool followsHost = false;                  // passes to the next host
    std::function<void(NetObject&)> before{};  // fills the state before anybody sees the object
};

struct ObjectProvider {
    enum class Answer { Ready, Retry, Failed };  // Retry: not yet, ask again next tick. Failed: it says itself why

    virtual ~ObjectProvider() = default;
    virtual Answer Acquire(NetObject& object) = 0;  // adds the parts that object.Address() asks for
    virtual void Release(NetObject&) {}             // after its last hook
};

struct RunnerEvents {
    virtual ~RunnerEvents() = default;
    virtual void PlayerJoined(PlayerId) {}  // this peer, too
    virtual void PlayerLeft(PlayerId) {}
    virtual void SessionsListed(const std::vector<SessionInfo>&) {}
    virtual void Closed(ShutdownReason) {}  // once, however the session ended; its objects can still be read
};

class Runner final : public Object {
  public:
    static constexpr int TickRate = TicksPerSecond;
    static constexpr int MostCaughtUp = 10;  // ticks after a stall; the others are left out

    Runner(ObjectProvider& provider, RunnerEvents& events, Dial dial = {});

    // The object that every peer has from the start. Its parts can have no state, only calls: those of the whole
    // session.
    NetObject& Common() { return *common; }

    // from then on SessionsListed is raised whenever the list changes
    Task<ShutdownReason> JoinLobby(Endpoint endpoint);
    Task<ShutdownReason> Start(StartArgs args);
    // closes and despawns everything; within Pump at its end
    Task<> Shutdown(ShutdownReason reason = ShutdownReason::Ok);
    void Pump(RealSeconds passed);

    bool Running() const { return phase == Phase::Running && !ending; }
    SessionMode GetMode() const { return mode; }
    bool Host() const { return local == shared.master && !resigning && local != PlayerId{}; }
    PlayerId Local() const { return local; }
    const std::vector<PlayerId>& Players() const { return players; }
    std::string_view User(PlayerId player) const;  // also of one who has left
    void SetMaster(PlayerId player);               // by the host, which stops driving what follows the role at once
    const SessionInfo& Session() const { return session; }
    void SetOpen(bool open) { SetDoor({open, session.visible}); }
    void SetVisible(bool visible) { SetDoor({session.open, visible}); }

    void Pause(bool pause) { paused = pause && mode == SessionMode::Single; }  // no ticks; everything else goes on
    int Tick() const { return tick; }  // above 0 once started, and nearly the same on all peers
    static constexpr float TickSeconds() { return 1.0f / TickRate; }

    // none when the provider has no such template
    Task<Ref<NetObject>> Spawn(std::string address, SpawnArgs args = {});
    void Despawn(NetObject& object);
    const std::vector<NetObject*>& Objects() const { return objects; }  // in order of spawning
    Behaviour* Find(ObjectId id, size_t part) const;
    const SharedState& Shared() const { return shared; }

    // For NetObject and Call.
    bool Owns(const Replica& replica) const { return replica.owner == local && !(resigning && replica.followsHost); }
    void RequestAuthority(NetObject& object);
    bool SendCall(Behaviour& part, CallBase& call, std::span<const uint32_t> arguments);

  private:
    enum class Phase { Idle, Connected, Starting, Running, Closed };
    struct ReceivedCall {
        CallPacket call;
        Caller caller;
    };
    struct Batch;  // while one exists, AfterSpawned() waits

    void OnEnd() override;
    bool Connect(const Endpoint& endpoint, RealSeconds timeout);
    template <class M>
    void Tell(const M& message) {
        link->Send(relay::Write(message));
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
    void SetOwner(Replica& replica, PlayerId player);
    int RunTicks(RealSeconds passed);

    NetObject* Live(ObjectId id) const;
    void Hook(NetObject& object, void (Behaviour::*hook)());
    NetObject& Admit(Own<NetObject> made, bool arrived);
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
    std::unique_ptr<Connection> link;
    Phase phase = Phase::Idle;
    SessionMode mode = SessionMode::Single;
    std::optional<ShutdownReason> ending;
    Completion<ShutdownReason> listed, entered;  // the lobby, the session
    Completion<> closed;

    PlayerId local;
    std::vector<PlayerId> players;
    std::map<PlayerId, std::string> users;
    SessionInfo session;
    bool resigning = false;  // this host has given up its role; the relay has yet to say who has it

    SharedState shared;  // as the owners last sent it; the relay has the same
    std::unordered_map<int32_t, Own<NetObject>> live;
    Own<NetObject> common;
    std::vector<NetObject*> objects;
    OrderedMap<int32_t, std::vector<ReceivedCall>> waiting;  // objects that the provider holds back, with their calls
    std::vector<Ref<NetObject>> batch;
    int batches = 0;
    int spawned = 0;
    PacketWriter packet;
    size_t walkAt = 0, walkEnd = 0;

    int tick = 0;
    double clock = 0;  // the session's, in ticks
    bool paused = false, pumping = false;
    RealSeconds now, heard, pinged, timeout{10};
};

struct TickTimer {  // replicated as one word; stands still while ticks do
    int target = 0;

    static TickTimer After(const Runner& runner, float seconds);
    bool Running() const { return target > 0; }
    bool Expired(const Runner& runner) const { return Running() && runner.Tick() >= target; }
    std::optional<int> Remaining(const Runner& runner) const;  // ticks; none when it isn't running
};
