// What client and server put around their records on the way. Only this room's two ends use it, and who looks at every
// message, such as the login.
#pragma once

#include <optional>

#include "Engine/Utf8.h"
#include "Rpc/Kiv.h"

// Codes of the link itself. Others above 0 are the game server's own.
namespace RpcCode {
inline constexpr int Unknown = -1;  // no link, or something that can't be read
inline constexpr int Timeout = -2;
inline constexpr int NeedAuth = -3;
inline constexpr int AuthError = -4;
inline constexpr int Canceled = -5;  // "offline", or "canceled" while it was under way
inline constexpr int Skip = 6;       // the server answered a later request first
}  // namespace RpcCode

namespace SysCmd {
inline constexpr auto Ack = "_sys/ack";      // nothing but the acknowledgement
inline constexpr auto Error = "_sys/error";  // connect again and go on
inline constexpr auto Fatal = "_sys/fatal";  // the session is over
}  // namespace SysCmd

struct ClientMsg {
    int seq = 0;             // counted from 1; 0 stands outside the sequence
    int64_t time = 0;        // the client's, in milliseconds since 1970
    std::optional<int> ack;  // the last number that came from the server
    std::string cmd;
    std::optional<int64_t> c;  // the caller's own
    std::optional<std::string> hint;
    std::optional<KivBinary> body;
};

struct ServerMsg {
    int seq = 0;
    int resp = 0;  // the request that this answers; 0 for a push
    int ack = 0;
    std::string cmd;
    int code = 0;
    std::string error;
    int64_t time = 0;  // the server's
    std::optional<KivBinary> body;
};

std::string LogText(std::string_view body);  // as JSON, without its secrets; also of a broken one

struct ConnParam {  // in the address of a link
    std::string roleToken;
    int64_t sessId = 0;  // chosen by the client for each session
    int64_t connId = 0;  // grows with each link
    int isRestore = 0;
};

// What a command or a push is called on the way: as its record, in small letters.
template <class T>
const std::string& WireName() {
    static const std::string name = Utf8::Lower(NameOf<T>());
    return name;
}

inline constexpr std::string_view EmptyRecord("\x08\0", 2);

inline std::string_view ViewOf(const KivBinary& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}
inline KivBinary BinaryOf(std::string_view bytes) { return {bytes.begin(), bytes.end()}; }
