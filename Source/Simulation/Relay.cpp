/*
 * Accepts connections, checks who they belong to, and passes messages between the members of a
 * session while applying their packets to its stored state. Pump drives everything: it reads each
 * client's messages, and Take decodes them and calls the matching On or TakePacket. Handlers
 * report a client's misconduct by throwing BadMessage, which Pump turns into a disconnection.
 * Clients and sessions point at each other, and Join and Drop keep both sides in step. A dropped
 * client stays in the list without a connection until Pump has finished its loop, so references to
 * it remain valid.
 */
#include "Simulation/Relay.h"

#include <ranges>

#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Random.h"
#include "Simulation/Ticket.h"

namespace {

constexpr size_t LongestText = 256, MostProperties = 16, MostListed = 1000;
constexpr size_t LongestControl = 2 * 1024;  // Bytes of a control message; the largest is a request to join.
// Caps the seats that a join request may ask for. ObjectId::MostPlayers is a different limit, on
// the number of joins during a session's life.
constexpr int MostPlayers = 16;
// With the default limits, a client can save up at most 640 KB and 2500 messages.
constexpr double Burst = 5;
constexpr RealSeconds ReturnTime{60};  // How long a session waits for its players when nobody is connected.

}  // namespace

struct Relay::Session {
    std::string place;  // Realm, version and region; only players with the same value are matched.
    SessionInfo info;
    // A client is listed here exactly while its `session` points here. The first one becomes
    // master when no better choice exists.
    std::vector<Client*> members;  // In join order.
    std::set<std::string> users;   // Every user who has ever been a member.
    SharedState state;
    // Counts joins, not people, and supplies the next player number. Numbers are therefore not
    // reused within a session, and a user who returns gets a new one.
    int joined = 0;
    RealSeconds begun, deserted;  // When it began, and for how long nobody has been connected.

    void Promote(PlayerId player) {
        // Following() picks the objects of the current master, so it has to run before `master`
        // changes.
        for (ObjectId id : state.Following()) state.Find(id)->owner = player;
        state.master = player;
    }
    // In ticks, starting at 1: two seconds after the beginning it is 1 + 2 * TicksPerSecond.
    double Clock(RealSeconds now) const { return 1 + (now - begun).value * TicksPerSecond; }
    Client* Member(PlayerId player) const;
    template <class M>
    void Post(const M& message, const Client* except = nullptr) const {
        Send(relay::Write(message), except);
    }
    void Send(const std::string& message, const Client* except) const;
};

// A peer's progress shows in its fields: `place` is empty until Hello succeeds, `session` is null
// until it joins, and `connection` is null once it has been dropped and merely waits to be freed.
struct Relay::Client {
    std::unique_ptr<Connection> connection;
    std::string user, place;  // Empty until its ticket has been checked.
    PlayerId player;
    Session* session = nullptr;
    bool listening = false;  // Subscribed to the session list.
    std::string list;        // The list that it was last sent.
    RealSeconds lastReceived, timeout{10};
    double bytes = 0, messages = 0;  // Its remaining rate budget.

    template <class M>
    void Post(const M& message) const {
        if (connection) connection->Send(relay::Write(message));
    }
};

Relay::Client* Relay::Session::Member(PlayerId player) const {
    auto found = std::ranges::find(members, player, &Client::player);
    return found == members.end() ? nullptr : *found;
}

void Relay::Session::Send(const std::string& message, const Client* except) const {
    for (Client* member : members) {
        // Needs no null check, because Drop removes a client from the members before it posts
        // anything.
        if (member != except) member->connection->Send(message);
    }
}

Relay::Relay(std::string key, RelayLimits limits) : key(std::move(key)), limits(limits) {}
Relay::~Relay() = default;

// ---- connections ----------------------------------------------------------------------------------------------------

void Relay::Accept(std::unique_ptr<Connection> connection) {
    auto client = std::make_unique<Client>();
    client->connection = std::move(connection);
    client->lastReceived = now;
    // Enough for one message of the greatest length; the rest of the budget has to be earned over
    // time in Pump.
    client->bytes = static_cast<double>(limits.message);
    client->messages = limits.messages;
    clients.push_back(std::move(client));
    if (clients.size() <= limits.clients) return;
    // Somebody without a ticket makes room: if nobody else, the newcomer.
    auto stranger =
        std::ranges::find_if(clients, [](const auto& one) { return one->connection && one->place.empty(); });
    // The newcomer is already in the list, connected and without a place, so the search finds at
    // least that one. Older strangers come first and are refused before it.
    Refuse(**stranger, ShutdownReason::MaxUsers);
}

// The reason has to be posted first, since Drop destroys the connection.
void Relay::Refuse(Client& client, ShutdownReason reason) {
    client.Post(relay::Refused{reason});
    Drop(client);
}

void Relay::Drop(Client& client) {  // The client is freed at the end of the pump.
    client.connection = nullptr;
    Session* session = std::exchange(client.session, nullptr);
    if (!session) return;
    // Must precede the post, which would otherwise reach this client's null connection, and the
    // election, which could otherwise choose the player who is leaving.
    std::erase(session->members, &client);
    session->Post(relay::Left{client.player});
    if (session->state.master == client.player) Elect(*session, {});
}

void Relay::Pump(RealSeconds passed) {
    now += passed;
    std::string message;
    for (auto& client : clients) {
        // Refilled by elapsed time up to the cap: at the default rate, a frame of 0.1 seconds adds
        // about 13 KB.
        client->bytes = std::min(client->bytes + limits.bytes * passed.value, limits.bytes * Burst);
        client->messages = std::min(client->messages + limits.messages * passed.value, limits.messages * Burst);
        // The connection is tested on every round because handling a message may drop this client.
        while (client->connection && client->connection->Receive(message)) {
            client->lastReceived = now;
            try {
                // The message is charged before it is handled. A budget of 0.5 messages falls to
                // -0.5 and fails, so at least one whole message must have been saved up.
                if ((client->bytes -= static_cast<double>(message.size())) < 0 || --client->messages < 0)
                    throw BadMessage("rate limit exceeded");
                Take(*client, message);
            } catch (const BadMessage& error) {
                Log::Warning("disconnected a player: {}", error.what());
                Refuse(*client, ShutdownReason::Error);
            } catch (const std::exception&) {  // Not logged: what() may quote the message, including a ticket.
                Log::Warning("disconnected a player: malformed message");
                Refuse(*client, ShutdownReason::Error);
            }
        }
        // Checked after the queue has been drained, so what a peer sent just before it closed
        // still counts, and a message received now resets the timeout.
        if (client->connection && (!client->connection->Open() || now - client->lastReceived > client->timeout))
            Drop(*client);
    }
    // Only here, after the loop: a join can drop another client, and erasing that one at once
    // could break the iteration. No session refers to these clients any more.
    std::erase_if(clients, [](const auto& client) { return !client->connection; });
    // Comes after the drops, so that a session that lost its last member in this pump is already
    // treated as deserted.
    EndSessions(passed);

    // Lists go out at most once a second, and only to clients whose list has changed since it was
    // last sent.
    if (now - listed < RealSeconds(1)) return;
    listed = now;
    for (auto& client : clients) {
        if (!client->listening) continue;
        std::string list = relay::Write(relay::Sessions{Visible(*client)});
        if (list != client->list) client->connection->Send(client->list = std::move(list));
    }
}

// Players who have all lost their connections may return to a session that they had begun and not finished.
void Relay::EndSessions(RealSeconds passed) {
    size_t kept = 0;
    // New sessions are appended, so going backwards counts the newest first. With a limit of 100
    // and 103 sessions that may be returned to, the three oldest end.
    for (auto& session : sessions | std::views::reverse) {
        if (!session->members.empty()) {
            session->deserted = {};
            continue;
        }
        session->deserted += passed;
        // Pump has just advanced `now` by the same amount, so `now - begun`, and with it Clock,
        // keeps its value.
        session->begun += passed;  // Its clock stands still.
        bool mayReturn = session->info.locked && session->info.open && session->deserted < ReturnTime;
        // Sessions that can't be returned to don't use up the limit, because the || skips the
        // count for them.
        if (!mayReturn || ++kept > limits.deserted) session = nullptr;
    }
    std::erase(sessions, nullptr);
}

void Relay::Take(Client& client, const std::string& message) {
    if (message.size() > limits.message) throw BadMessage("a message is too long");
    // A leading zero byte marks a packet; everything else is a control message. A client that
    // hasn't joined fails in TakePacket, which requires a session.
    if (message.starts_with('\0')) return TakePacket(client, std::string_view(message).substr(1));
    if (message.size() > LongestControl) throw BadMessage("a control message is too long");
    using namespace relay;
    Read<Hello, List, Join, Request, Authority, Master, Door, Ping>(message, [&]<class M>(const M& m) {
        // Hello must come first and only once: a Ping before it and a second Hello both make the
        // two sides differ.
        if (client.place.empty() != std::same_as<M, Hello>) throw BadMessage("message out of order");
        On(client, m);
    });
}

void Relay::On(Client& client, const relay::Hello& message) {
    auto ticket = Ticket::Check(message.ticket, key, Loop().UtcMicroseconds() / 1'000'000);
    if (!ticket || message.protocol != relay::Protocol) return Refuse(client, ShutdownReason::Error);
    client.user = ticket->user;
    // The line breaks make this non-empty even if the parts are empty, and Take relies on that to
    // see that Hello has succeeded.
    client.place = fmt::format("{}\n{}\n{}", ticket->realm, message.version, message.region);
    // A client that asks for 0.2 seconds gets 1, and one that asks for 300 gets 60.
    client.timeout = RealSeconds(std::clamp(message.timeout, 1.0, 60.0));
}

// ---- sessions -------------------------------------------------------------------------------------------------------

const SharedState* Relay::Find(std::string_view name) const {
    for (const auto& session : sessions) {
        // The pointer leads into the session and is valid only until EndSessions removes it.
        if (session->info.name == name) return &session->state;
    }
    return nullptr;
}

std::vector<SessionInfo> Relay::Visible(const Client& client) const {
    std::vector<SessionInfo> list;
    for (const auto& session : sessions) {
        if (session->place != client.place || !session->info.visible || list.size() >= MostListed) continue;
        list.push_back(session->info);
        // Joins and departures don't update `info.players`, so the number is filled in on the
        // copy.
        list.back().players = static_cast<int>(session->members.size());
    }
    return list;
}

void Relay::On(Client& client, const relay::List&) {
    if (client.listening) return;  // It gets every change anyway.
    client.listening = true;
    // Kept so that Pump can tell whether a later list differs from this one.
    client.list = relay::Write(relay::Sessions{Visible(client)});
    client.connection->Send(client.list);
}

void Relay::On(Client& client, const relay::Join& message) {
    bool tooLong = message.session.size() > LongestText || message.properties.size() > MostProperties;
    for (const auto& [name, value] : message.properties) {
        auto* text = std::get_if<std::string>(&value);
        tooLong = tooLong || name.size() > LongestText || (text && text->size() > LongestText);
    }
    if (client.session || tooLong || message.maxPlayers < 1 || message.maxPlayers > MostPlayers)
        throw BadMessage("invalid join request");

    auto others = [&](const Session& session) {  // Does not count a stale connection of the same user.
        return std::ranges::count_if(session.members,
                                     [&](const Client* member) { return member->user != client.user; });
    };
    // If A and B fill a session for two and A reconnects, only B counts, so A gets in although its
    // old connection is still listed.
    auto full = [&](const Session& session) { return others(session) >= session.info.maxPlayers; };
    auto found = std::ranges::find_if(sessions, [&](const auto& session) {
        const SessionInfo& info = session->info;
        if (session->place != client.place) return false;
        // A session asked for by name is found even if it is closed, locked or full; the checks
        // below then give the reason for a refusal. Without a name, only a joinable session with
        // equal properties and somebody else in it will do.
        if (!message.session.empty()) return info.name == message.session;
        return info.open && info.visible && !info.locked && info.properties == message.properties &&
               others(*session) > 0 && !full(*session);
    });
    if (found == sessions.end()) {
        if (!message.mayCreate) return Refuse(client, ShutdownReason::GameNotFound);
        auto made = std::make_unique<Session>();
        made->place = client.place;
        made->info.name = message.session.empty() ? Service<Random>().Guid() : message.session;
        made->info.properties = message.properties;
        // The creator's request settles the size; the maxPlayers of later requests is checked for
        // its range but otherwise ignored.
        made->info.maxPlayers = message.maxPlayers;
        made->begun = now;
        found = sessions.insert(sessions.end(), std::move(made));
    }
    Session& session = **found;
    // Former members may come back through a closed or locked door, but they too need a free seat.
    bool stranger = !session.users.contains(client.user);
    if (stranger && !session.info.open) return Refuse(client, ShutdownReason::GameClosed);
    if (stranger && session.info.locked) return Refuse(client, ShutdownReason::GameFull);
    if (full(session) || session.joined >= ObjectId::MostPlayers) return Refuse(client, ShutdownReason::GameFull);

    auto former = std::ranges::find(session.members, client.user, &Client::user);
    // Done only after the checks, so a refused request leaves the old connection alone. If the old
    // one was master and others remain, the role passes to one of them; if it was alone, the
    // newcomer is promoted below.
    if (former != session.members.end()) Drop(**former);
    client.session = &session;
    client.player = {++session.joined};
    client.listening = false;
    // Posted before the client is added, so it reaches the others only; the newcomer finds itself
    // in the welcome's list of players.
    session.Post(relay::Joined{client.player, client.user});
    session.members.push_back(&client);
    session.users.insert(client.user);
    // Before the welcome and the snapshot are made, so both already show the new master and the
    // new owner of the objects that follow it.
    if (session.members.size() == 1) session.Promote(client.player);

    relay::Welcome welcome{.you = client.player,
                           .master = session.state.master,
                           .session = session.info,
                           .players = {},
                           .clock = session.Clock(now)};
    for (const Client* member : session.members) welcome.players.push_back({member->player, member->user});
    client.Post(welcome);
    // Contains the effect of the packets applied so far. The client is already a member, so later
    // ones are forwarded to it and none is missed in between.
    client.connection->Send(PacketFrom({}, session.state.Snapshot(static_cast<int>(welcome.clock))));
}

Relay::Session& Relay::SessionOf(const Client& client) {
    if (!client.session) throw BadMessage("not in a session");
    return *client.session;
}

void Relay::On(Client& client, const relay::Door& message) {
    Session& session = SessionOf(client);
    if (session.state.master != client.player) throw BadMessage("only the master may change who can join");
    session.info.open = message.open;
    session.info.locked = message.locked;
    session.info.visible = message.visible;
    session.Post(message, &client);
}

void Relay::On(Client& client, const relay::Ping& message) {
    // Outside a session the clock is sent as 0, which can't be mistaken for a running one, as
    // those start at 1.
    client.Post(relay::Ping{message.sent, client.session ? client.session->Clock(now) : 0});
}

// ---- the shared state -----------------------------------------------------------------------------------------------

void Relay::TakePacket(Client& client, std::string_view packet) {
    Session& session = SessionOf(client);
    SharedState& state = session.state;
    PacketReader in(packet);
    // Adds the sender's number, taken from the connection and not from the packet, and skips the
    // sender itself.
    auto pass = [&](size_t size) { session.Send(PacketFrom(client.player, packet.substr(0, size)), &client); };
    try {
        // The tick is only checked for its range here; the receivers get it as part of the
        // forwarded bytes.
        in.Number(INT32_MAX);
        ObjectId id;
        // A guest must not use up the session's capacity, or the master would be disconnected for its next spawn.
        while (in.NextObject(id)) state.ReadSpawn(in, id, client.player, client.player != state.master);
        while (in.NextObject(id)) state.ReadChange(in, id, client.player);
        while (in.NextObject(id)) SharedState::ReadCall(in, id);
        // The lists come in the order spawns, changes, calls, removals. Calls are parsed only to
        // validate them and aren't stored, whereas removing an object requires owning it.
        while (in.NextObject(id)) {
            state.Owned(id, client.player);
            state.Remove(id);
        }
    } catch (const BadMessage&) {  // Forward the prefix that was applied here, so that all peers stay in sync.
        // If the third change is malformed, the first two have already been applied, so the others
        // must receive them too. The rethrown error then makes Pump disconnect the sender.
        if (in.Whole() > 0) pass(in.Whole());
        throw;
    }
    pass(packet.size());
}

void Relay::On(Client& client, const relay::Request& message) {
    Session& session = SessionOf(client);
    Replica* replica = session.state.Find(message.object);
    // Not an error: the object may have been removed while the request was under way.
    if (!replica) return;
    relay::Authority granted{message.object, client.player};
    Client* owner = session.Member(replica->owner);
    // An object whose owner has left goes to whoever asks first, and everyone is told, including
    // the one who asked.
    if (!owner) {
        replica->owner = client.player;
        session.Post(granted);
    } else if (replica->user.empty() ? session.state.master == client.player : replica->user == client.user) {
        // A present owner isn't overruled. It receives the request and can answer with Authority.
        // Objects without a user may be requested by the master, others by their own user; further
        // requests are ignored.
        owner->Post(relay::Request{message.object, client.player});
    }
}

void Relay::On(Client& client, const relay::Authority& message) {
    Session& session = SessionOf(client);
    // Accepts any number handed out so far, even that of a player who has left; such an object can
    // then be claimed through Request.
    if (message.player.value < 1 || message.player.value > session.joined) throw BadMessage("no such player");
    session.state.Owned(message.object, client.player).owner = message.player;
    session.Post(message, &client);
}

void Relay::On(Client& client, const relay::Master& message) {
    Session& session = SessionOf(client);
    if (session.state.master != client.player) throw BadMessage("only the master may transfer its role");
    Elect(session, message.player);
}

void Relay::Elect(Session& session, PlayerId wished) {
    // The departed master's number stays in the state, so that Promote can hand over its objects
    // when somebody returns.
    if (session.members.empty()) return;
    // Falls back to the member who joined earliest, which is also how a departed master is
    // replaced.
    if (!session.Member(wished)) wished = session.members.front()->player;
    session.Promote(wished);
    session.Post(relay::Master{wished});
}

// ---- serving --------------------------------------------------------------------------------------------------------

RelayServer::RelayServer(std::string key, uint16_t port, RelayLimits limits)
    : relay(std::move(key), limits),
      server(Make<WebServer>(
          port, "127.0.0.1",
          WebServerLimits{
              .connections = static_cast<int>(limits.clients) + 100,  // Clients over the limit still get a reason.
              // A player's packets of half a second, so that battles go on while other work makes the frames slow.
              .socket = {.message = limits.message, .queue = limits.queue, .reads = TicksPerSecond / 2},
          })),
      pump(Loop().On(Phase::Early, [this] { relay.Pump(Loop().RealDelta()); })) {
    // Both callbacks use `relay`. It is declared first and therefore destroyed last, after the
    // server and the subscription.
    server->OnSocket("/simulation", [this](Own<WebSocket> socket, const HttpRequest&) {
        relay.Accept(OverSocket(std::move(socket)));
    });
}
