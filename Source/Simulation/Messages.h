// What runners and the relay tell each other besides packets. A message is the name of its record and its JSON:
// Join{"session":"30412", ...}. A packet begins with a zero byte instead.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "Engine/Json.h"
#include "Simulation/Replica.h"

inline constexpr int TicksPerSecond = 60;  // in real time

// why a session ended or wasn't entered
enum class ShutdownReason { Ok, Error, GameClosed, GameNotFound, MaxUsers, GameFull, Cancelled };

using SessionProperties = std::map<std::string, std::variant<int32_t, bool, std::string>>;

struct SessionInfo {
    std::string name;
    SessionProperties properties;
    int players = 0;
    int maxPlayers = 1;
    bool open = true;     // may be joined
    bool visible = true;  // stands in the lobby's list, and random players may be sent here
};

namespace relay {

inline constexpr int Protocol = 1;

// From a runner.
struct Hello {
    int protocol = Protocol;
    std::string ticket;
    std::string version;  // players of different versions or regions never meet
    std::string region;
    double timeout = 10;  // seconds of silence after which the connection counts as lost
};
struct List {};  // asks for the sessions, now and whenever they change
struct Join {
    std::string session{};  // none: any open, visible one with these properties
    SessionProperties properties{};
    int maxPlayers = 1;
    bool mayCreate = true;
};
struct Request {
    ObjectId object;
    PlayerId player;
};  // to own an object; the relay passes it to its present owner

// From either side.
struct Authority {
    ObjectId object;
    PlayerId player;
};  // the object passes to that player
struct Master {
    PlayerId player;
};
struct Door {
    bool open = true, visible = true;
};
struct Ping {
    double sent = 0, clock = 0;
};  // the answer holds the session's clock, in ticks

// From the relay.
struct Refused {
    ShutdownReason reason = ShutdownReason::Error;
};
struct Sessions {
    std::vector<SessionInfo> list;
};
struct Joined {
    PlayerId player;
    std::string user;
};
struct Left {
    PlayerId player;
};
struct Welcome {
    PlayerId you, master;
    SessionInfo session;
    std::vector<Joined> players;
    double clock = 0;
};

template <Record M>
std::string Write(const M& message) {
    return std::string(NameOf<M>()) + ToJson(message);
}

// Gives the message to the receiver's On(...) for its record, which must be one of those named.
template <Record... M, class Receiver>
void Read(std::string_view text, Receiver&& receiver) {
    size_t name = std::min(text.find('{'), text.size());
    bool known = ((text.substr(0, name) == NameOf<M>() && (receiver(FromJson<M>(text.substr(name))), true)) || ...);
    if (!known) throw BadMessage("an unknown message");
}

}  // namespace relay
