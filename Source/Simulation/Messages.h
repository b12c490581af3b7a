// The control messages that runners and the relay exchange. A message is its record's name followed by its JSON, as in
// Join{"session":"30412", ...}. A state packet (see Replica.h) starts with a zero byte instead.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "Engine/Json.h"
#include "Simulation/Replica.h"

inline constexpr int TicksPerSecond = 60;  // Per real second.

// Why a session ended or could not be joined.
enum class ShutdownReason { Ok, Error, GameClosed, GameNotFound, MaxUsers, GameFull, Cancelled };

using SessionProperties = std::map<std::string, std::variant<int32_t, bool, std::string>>;

struct SessionInfo {
    std::string name;
    SessionProperties properties;
    int players = 0;
    int maxPlayers = 1;
    bool open = true;     // New players may join.
    bool visible = true;  // Listed in the lobby and available to random matchmaking.
    bool locked = false;  // Its seats are reserved for the users who have been members.
};

namespace relay {

inline constexpr int Protocol = 1;

// Sent by a runner.
struct Hello {
    int protocol = Protocol;
    std::string ticket;
    std::string version;  // Players of different versions or regions are never matched.
    std::string region;
    double timeout = 10;  // Seconds of silence after which the connection counts as lost.
};
struct List {};  // Subscribes to the session list.
struct Join {
    std::string session{};  // Empty: any open, visible session with these properties.
    SessionProperties properties{};
    int maxPlayers = 1;
    bool mayCreate = true;
};
struct Request {  // Asks to own an object; the relay forwards it to the current owner.
    ObjectId object;
    PlayerId player;
};

// Sent by either side.
struct Authority {  // Transfers an object to a player.
    ObjectId object;
    PlayerId player;
};
struct Master {
    PlayerId player;
};
struct Door {  // Only the master may send it; see SessionInfo.
    bool open = true, visible = true, locked = false;
};
struct Ping {  // The reply holds the session clock, in ticks.
    double sent = 0, clock = 0;
};

// Sent by the relay.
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

// Parses the message and passes it to `receiver`. Throws unless it is one of the record types M.
template <Record... M, class Receiver>
void Read(std::string_view text, Receiver&& receiver) {
    size_t name = std::min(text.find('{'), text.size());
    bool known = ((text.substr(0, name) == NameOf<M>() && (receiver(FromJson<M>(text.substr(name))), true)) || ...);
    if (!known) throw BadMessage("an unknown message");
}

}  // namespace relay
