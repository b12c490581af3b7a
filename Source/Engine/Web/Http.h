// Requests over HTTP, for the game server, remote pictures and the server manifest.
//     HttpReply reply = co_await Http::Get(url, {.timeout = RealMs(3000)});
//     if (!reply.Ok()) Log::Warning("no manifest: {}", reply.error);
// They never throw and never hold up a frame; cancelling the wait ends the transfer. Certificates are always checked
// (SSL_CERT_FILE may name other authorities), and what is not encrypted goes to this machine only, redirects included.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Engine/Task.h"

using HttpHeaders = std::vector<std::pair<std::string, std::string>>;  // a later one of the same name overrides

struct HttpOptions {
    HttpHeaders headers;
    RealSeconds timeout{30};          // for the whole exchange; 0 is none
    size_t limit = 16 * 1024 * 1024;  // bytes of the answer, headers included
};

struct HttpReply {
    int status = 200;  // 0 when there was no answer
    HttpHeaders headers;
    std::string body;
    std::string error;  // why it failed: no connection, too late, too large, a status of 400 and up

    bool Ok() const { return error.empty(); }
};

namespace Http {

Task<HttpReply> Get(std::string url, HttpOptions options = {});
Task<HttpReply> Post(std::string url, std::string body, HttpOptions options = {});

std::string_view Find(const HttpHeaders& headers, std::string_view name);  // in any case of letters; empty when absent

}  // namespace Http
