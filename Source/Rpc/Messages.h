// The envelopes in which client and server send their records. Only this library uses them, and code that inspects
// every message, such as the login.
#pragma once

#include <cmath>
#include <optional>

#include "Engine/MainLoop.h"
#include "Engine/Utf8.h"
#include "Rpc/Kiv.h"

// Result codes of the transport. Other positive codes belong to the game server.
namespace RpcCode {
inline constexpr int Unknown = -1;  // There is no connection, or a message can't be decoded.
inline constexpr int Timeout = -2;
inline constexpr int NeedAuth = -3;
inline constexpr int AuthError = -4;
inline constexpr int Canceled = -5;  // The error is "offline", or "canceled" if the request was in flight.
inline constexpr int Skip = 6;       // The server answered a later request first.
}  // namespace RpcCode

namespace SysCmd {
inline constexpr auto Ack = "_sys/ack";      // Carries only an acknowledgement.
inline constexpr auto Error = "_sys/error";  // The client should reconnect and resume.
inline constexpr auto Fatal = "_sys/fatal";  // The session is over.
}  // namespace SysCmd

struct ClientMsg {
    int seq = 0;             // Counted from 1; a message with 0 is outside the sequence.
    int64_t time = 0;        // The client's Unix time in milliseconds.
    std::optional<int> ack;  // The last sequence number received from the server.
    std::string cmd;
    std::optional<int64_t> c;  // A value of the caller's choice.
    std::optional<std::string> hint;
    std::optional<KivBinary> body;
};

struct ServerMsg {
    int seq = 0;
    int resp = 0;  // The sequence number of the answered request, or 0 for a push.
    int ack = 0;
    std::string cmd;
    int code = 0;
    std::string error;
    int64_t time = 0;                    // The server's Unix time in milliseconds.
    std::optional<int64_t> receiveTime;  // When the server received the request, if it says so.
    std::optional<KivBinary> body;
    std::optional<int64_t> rtt;  // Never sent: the client notes how many milliseconds the answer took.
};

std::string LogText(std::string_view body);  // Formats a body as JSON without secrets. It accepts malformed bodies.

struct ConnParam {  // Sent in the query of the WebSocket address.
    std::string roleToken;
    int64_t sessId = 0;  // The client chooses it for each session.
    int64_t connId = 0;  // Increases with each connection of a client.
    int isRestore = 0;
};

// The wire name of a command or push, which is its record's name in lower case.
template <class T>
const std::string& WireName() {
    static const std::string name = Utf8::Lower(NameOf<T>());
    return name;
}

inline int64_t MillisecondsSince(RealSeconds start) { return std::llround((Loop().RealTime() - start).value * 1000); }

inline constexpr std::string_view EmptyRecord("\x08\0", 2);

inline std::string_view ViewOf(const KivBinary& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}
inline KivBinary BinaryOf(std::string_view bytes) { return {bytes.begin(), bytes.end()}; }
