// An HTTP client, used for the game server, remote images and the server manifest.
//     HttpReply reply = co_await Http::Get(url, {.timeout = RealMs(3000)});
//     if (!reply.Ok()) Log::Warning("no manifest: {}", reply.error);
// Requests never throw or block a frame; cancelling the wait aborts the transfer. Certificates are always verified
// (SSL_CERT_FILE may name other authorities). Plain HTTP is allowed to loopback only, redirects included.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Engine/Task.h"

using HttpHeaders = std::vector<std::pair<std::string, std::string>>;  // a later header overrides one of the same name

struct HttpOptions {
    HttpHeaders headers;
    RealSeconds timeout{30};          // for the whole exchange; 0 disables it
    size_t limit = 16 * 1024 * 1024;  // maximum response size, headers included
};

struct HttpReply {
    int status = 200;  // 0 if there was no response
    HttpHeaders headers;
    std::string body;
    std::string error;  // set for no connection, a timeout, an oversized response, or a status of 400 and up

    bool Ok() const { return error.empty(); }
};

namespace Http {

Task<HttpReply> Get(std::string url, HttpOptions options = {});
Task<HttpReply> Post(std::string url, std::string body, HttpOptions options = {});

std::string_view Find(const HttpHeaders& headers, std::string_view name);  // case-insensitive; empty if absent

}  // namespace Http
