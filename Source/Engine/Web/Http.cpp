/*
 * Runs HTTP requests as coroutines on libcurl's multi interface, without threads. Request() checks
 * the headers, sets a deadline and creates a Transfer in its own frame, which configures a curl
 * handle and registers it with the Client. The Client drives the running transfers once per early
 * phase and settles `done` on a result or at the deadline, which lets Request() go on and return
 * the reply. Failures travel in the reply's `error`. Injected faults are consulted before the
 * transfer and again after it.
 */
#include "Engine/Web/Http.h"

#include <curl/curl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <cmath>
#include <cstdlib>

#include "Engine/MainLoop.h"
#include "Engine/Web/Faults.h"

namespace {

// The sizes are compared first, because curl_strnequal() looks at no more than the given number of
// characters and would take a mere prefix for a match.
bool SameName(std::string_view a, std::string_view b) {
    return a.size() == b.size() && curl_strnequal(a.data(), b.data(), a.size());
}

HttpReply Failed(std::string why) { return {.status = 0, .error = std::move(why)}; }
HttpReply Late() { return Failed("no answer in time"); }

struct Transfer;

class Client {  // one per main loop
  public:
    // The comma operator makes the global initialization run before the first handle is created.
    Client() : multi((curl_global_init(CURL_GLOBAL_DEFAULT), curl_multi_init())) {}
    ~Client() { curl_multi_cleanup(multi); }

    void Begin(Transfer& transfer);
    void End(Transfer& transfer);

  private:
    void Poll();

    CURLM* multi;
    std::vector<Transfer*> running;
    Subscription early = Loop().On(Phase::Early, {this, &Client::Poll});
};

// One exchange. libcurl keeps pointers to this object and to its error buffer, so it must not be
// copied or moved while the handle exists.
struct Transfer {
    CURL* easy = curl_easy_init();
    curl_slist* headers = nullptr;
    char error[CURL_ERROR_SIZE] = "";
    HttpReply reply{.status = 0};
    size_t remaining;  // bytes until the size limit
    RealSeconds deadline;
    Completion<> done;

    Transfer(const std::string& url, const std::string* body, const HttpOptions& options, RealSeconds deadline)
        : remaining(options.limit), deadline(deadline) {
        // Lets Client::Poll() get from a finished handle back to its Transfer.
        Set(CURLOPT_PRIVATE, this);
        Set(CURLOPT_URL, url.c_str());
        Set(CURLOPT_PROTOCOLS_STR, "http,https");
        Set(CURLOPT_FOLLOWLOCATION, 1L);
        Set(CURLOPT_MAXREDIRS, 5L);
        Set(CURLOPT_PROXY, "");       // the game's WebSocket can't use a proxy either
        Set(CURLOPT_QUICK_EXIT, 1L);  // aborting doesn't wait for a DNS look-up
        Set(CURLOPT_ERRORBUFFER, error);
        Set(CURLOPT_OPENSOCKETFUNCTION, OpenSocket);
        Set(CURLOPT_OPENSOCKETDATA, this);
        Set(CURLOPT_HEADERFUNCTION, TakeHeader);
        Set(CURLOPT_HEADERDATA, this);
        Set(CURLOPT_WRITEFUNCTION, TakeBody);
        Set(CURLOPT_WRITEDATA, this);
        if (const char* authorities = std::getenv("SSL_CERT_FILE")) Set(CURLOPT_CAINFO, authorities);
        if (body) {
            Set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body->size()));
            // libcurl doesn't copy the body. It reads from Request()'s parameter, which outlives
            // the Transfer. As the size is given above, the body may contain null bytes.
            Set(CURLOPT_POSTFIELDS, body->data());
            headers = curl_slist_append(headers, "Expect:");  // no 100-continue handshake
            // Without a type of its own, libcurl would label the body as a URL-encoded form.
            bool named = !Http::Find(options.headers, "Content-Type").empty();
            if (!named) headers = curl_slist_append(headers, "Content-Type: application/octet-stream");
        }
        for (const auto& [name, value] : options.headers) {
            // Find() returns a view into the last header of that name, so equal pointers mean that
            // this entry is the last. Of {"A", "1"} and {"a", "2"}, only the second is sent.
            if (Http::Find(options.headers, name).data() != value.data()) continue;  // overridden
            // libcurl takes "Name:" as a request to remove the header; "Name;" sends it with an
            // empty value.
            headers = curl_slist_append(headers, (value.empty() ? name + ";" : name + ": " + value).c_str());
        }
        Set(CURLOPT_HTTPHEADER, headers);
        // Comes last, because Begin() already starts the transfer and may run the callbacks.
        Service<Client>().Begin(*this);
    }
    Transfer(const Transfer&) = delete;
    ~Transfer() {
        // The handle must leave the multi handle before its cleanup, and the header list must
        // outlive the handle, which only points to it.
        Service<Client>().End(*this);
        curl_easy_cleanup(easy);
        curl_slist_free_all(headers);
    }

    template <class V>
    void Set(CURLoption option, V value) {
        // The function is variadic and converts nothing, so a value must have the exact type that
        // the option expects: 1L, not 1.
        curl_easy_setopt(easy, option, value);
    }

    void Finish(CURLcode code) {
        long status = 0;
        curl_easy_getinfo(easy, CURLINFO_RESPONSE_CODE, &status);
        reply.status = static_cast<int>(status);
        if (code != CURLE_OK) {
            // A reason set by our callbacks comes first, since libcurl would only report that a
            // callback failed. Its detailed message is next, then the general text for the code.
            if (reply.error.empty()) reply.error = *error ? error : curl_easy_strerror(code);
            reply.body.clear();
        } else if (status >= 400) {
            reply.error = fmt::format("HTTP status {}", status);
        }
        done.Set();
    }

    // Counts headers and body against one limit, including the headers of redirects. With 10 bytes
    // left, a piece of 6 passes and a following piece of 5 fails. The callbacks then return 0,
    // which makes libcurl abort.
    bool Take(size_t size) {
        if (size > remaining)
            reply.error = "the answer is too large";
        else
            remaining -= size;
        return reply.error.empty();
    }

    // Called for every address before connecting, including those of redirects.
    static curl_socket_t OpenSocket(void* self, curlsocktype, curl_sockaddr* to) {
        auto* transfer = static_cast<Transfer*>(self);
        const char* url = nullptr;
        curl_easy_getinfo(transfer->easy, CURLINFO_EFFECTIVE_URL, &url);
        // Judges the resolved address, not the host's name: 127.x.x.x or ::1. The effective URL is
        // that of the current redirect, so one that leads from HTTPS to plain HTTP elsewhere is
        // refused too.
        bool here =
            to->family == AF_INET    ? (ntohl(reinterpret_cast<sockaddr_in&>(to->addr).sin_addr.s_addr) >> 24) == 127
            : to->family == AF_INET6 ? IN6_IS_ADDR_LOOPBACK(&reinterpret_cast<sockaddr_in6&>(to->addr).sin6_addr)
                                     : false;
        if (!here && !(url && curl_strnequal(url, "https://", 8))) {
            transfer->reply.error = "only this machine may be reached without encryption";
            return CURL_SOCKET_BAD;
        }
        int handle = socket(to->family, to->socktype, to->protocol);
        // Gives an address up after three seconds, so that one that doesn't answer leaves time for the host's others.
        int repeats = 1;
        // Linux repeats the first packet after one second and then waits two more.
        setsockopt(handle, IPPROTO_TCP, TCP_SYNCNT, &repeats, sizeof repeats);
        return handle;
    }

    static size_t TakeHeader(char* data, size_t, size_t size, void* self) {
        auto& [status, headers, body, failure] = static_cast<Transfer*>(self)->reply;
        if (!static_cast<Transfer*>(self)->Take(size)) return 0;
        std::string_view line(data, size);
        if (line.starts_with("HTTP/")) headers.clear();  // drops a redirect's headers
        size_t colon = line.find(':');
        // The status line and the blank line that ends the headers have no colon. They still
        // return their size, as a different count would abort the transfer.
        if (colon == line.npos) return size;
        std::string_view value = line.substr(colon + 1);
        value.remove_prefix(std::min(value.find_first_not_of(" \t"), value.size()));
        // If only blanks remain, the search yields npos, and adding 1 wraps it to 0, which gives
        // an empty value.
        value = value.substr(0, value.find_last_not_of(" \t\r\n") + 1);
        headers.emplace_back(line.substr(0, colon), value);
        return size;
    }

    static size_t TakeBody(char* data, size_t, size_t size, void* self) {
        auto* transfer = static_cast<Transfer*>(self);
        if (!transfer->Take(size)) return 0;
        transfer->reply.body.append(data, size);
        return size;
    }
};

void Client::Begin(Transfer& transfer) {
    running.push_back(&transfer);
    curl_multi_add_handle(multi, transfer.easy);
    int left;
    curl_multi_perform(multi, &left);  // sends the request without waiting for the next frame
}

// Also aborts a transfer that is still under way, as when the waiting coroutine is destroyed.
void Client::End(Transfer& transfer) {
    std::erase(running, &transfer);
    curl_multi_remove_handle(multi, transfer.easy);
}

void Client::Poll() {
    if (running.empty()) return;
    int left;
    curl_multi_perform(multi, &left);
    while (CURLMsg* message = curl_multi_info_read(multi, &left)) {
        Transfer* transfer;
        curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &transfer);
        transfer->Finish(message->data.result);
    }
    // Checked after the results, so an answer that completes in this very poll counts even if the
    // deadline has passed. End() erases from `running`, so nothing in this loop may destroy a
    // Transfer.
    for (Transfer* transfer : running) {
        if (transfer->done.Settled() || Loop().RealTime() < transfer->deadline) continue;
        transfer->reply = Late();
        transfer->done.Set();
    }
}

Task<HttpReply> Request(std::string url, std::optional<std::string> body, HttpOptions options) {
    for (const auto& [name, value] : options.headers) {
        // A line break would end the header early and turn the rest into further lines of the
        // request.
        if ((name + value).find_first_of("\r\n") != std::string::npos) co_return Failed("a header holds a line break");
    }
    RealSeconds deadline(options.timeout.value > 0 ? (Loop().RealTime() + options.timeout).value : INFINITY);
    const Faults& faults = Service<Faults>();
    // Cuts an injected delay off at the deadline, so that it can't prolong the request beyond its
    // timeout.
    auto hold = [&](Fault fault) { return Delay(std::min(fault.delay, deadline - Loop().RealTime())); };

    Fault fault = faults.Ask(ConnectionStep::Connect, url);
    if (fault.delay.value > 0) co_await hold(fault);
    if (fault.cut) co_return Failed("connection refused");

    Transfer transfer(url, body ? &*body : nullptr, options, deadline);
    co_await transfer.done;

    fault = faults.Ask(ConnectionStep::Receive, url);
    if (fault.delay.value > 0) co_await hold(fault);
    if (fault.cut) co_return Failed("the connection was cut");
    // Only an injected delay can use up the time after the transfer has settled, so only then is
    // the deadline checked again.
    co_return fault.delay.value > 0 && Loop().RealTime() >= deadline ? Late() : std::move(transfer.reply);
}

}  // namespace

Task<HttpReply> Http::Get(std::string url, HttpOptions options) {
    return Request(std::move(url), std::nullopt, std::move(options));
}
// An empty body still makes a POST, since Request() tests whether a body was given, not whether it
// has content.
Task<HttpReply> Http::Post(std::string url, std::string body, HttpOptions options) {
    return Request(std::move(url), std::move(body), std::move(options));
}

// Searches from the end, so that the last header of a name wins. The result points into `headers`
// and is valid only as long as they are unchanged.
std::string_view Http::Find(const HttpHeaders& headers, std::string_view name) {
    for (auto header = headers.rbegin(); header != headers.rend(); ++header) {
        if (SameName(header->first, name)) return header->second;
    }
    return {};
}
