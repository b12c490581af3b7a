/*
 * Provides the far ends for the web tests. A Peer accepts loopback connections on its own thread
 * and hands them one at a time to a function that uses blocking calls, such as Responds,
 * SilentUntilLeft or Front, while the code being tested runs on the test's loop. Certificate makes
 * a self-signed certificate for a Front that speaks TLS. WebTest's methods step the loop until
 * something has happened, with a limit in real time.
 */
#include "Engine/Web/Peers.h"

#include <arpa/inet.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <poll.h>
#include <signal.h>
#include <unistd.h>

#include <chrono>

namespace {
sockaddr_in Here(uint16_t port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}
}  // namespace

Peer::Peer(std::function<void(int)> serve) : listening(socket(AF_INET, SOCK_STREAM, 0)) {
    // Port 0 lets the system choose a free port, which getsockname then reports.
    sockaddr_in address = Here(0);
    socklen_t size = sizeof address;
    bind(listening, reinterpret_cast<sockaddr*>(&address), size);
    listen(listening, 16);
    getsockname(listening, reinterpret_cast<sockaddr*>(&address), &size);
    port = ntohs(address.sin_port);
    // Started last, when the socket is listening and the port is known, so clients can connect as
    // soon as the constructor returns.
    thread = std::thread([this, serve = std::move(serve)] {
        sigset_t pipe;  // OpenSSL may write to a closed socket
        sigemptyset(&pipe);
        sigaddset(&pipe, SIGPIPE);
        // Holds for this thread only. The plain sends pass MSG_NOSIGNAL instead, which SSL_write
        // can't do.
        pthread_sigmask(SIG_BLOCK, &pipe, nullptr);
        // Ends when the destructor shuts the listening socket down, which makes accept fail.
        while ((client = accept(listening, nullptr, nullptr)) >= 0) {
            serve(client);
            close(client.exchange(-1));
        }
    });
}

Peer::~Peer() {
    // The thread may be blocked in accept or in a read from its client. Both shutdowns wake it, so
    // they must come before the join, and the listening socket is closed only when the thread no
    // longer uses it.
    shutdown(listening, SHUT_RDWR);
    shutdown(client, SHUT_RDWR);
    thread.join();
    close(listening);
}

std::function<void(int)> Responds(std::string text) {
    return [text](int socket) {
        char request[4096];
        if (recv(socket, request, sizeof request, 0) <= 0) return;
        send(socket, text.data(), text.size(), MSG_NOSIGNAL);
        // Tells the client that the text is complete. Closing at once, with unread input, could
        // reset the connection and lose text still on its way, so the function waits for the
        // client to leave.
        shutdown(socket, SHUT_WR);
        SilentUntilLeft(socket);
    };
}

void SilentUntilLeft(int socket) {
    char ignored[4096];
    while (recv(socket, ignored, sizeof ignored, 0) > 0) {
    }
}

void Front::operator()(int client) const {
    SSL* ssl = tls ? SSL_new(tls) : nullptr;
    if (ssl) SSL_set_fd(ssl, client);
    int behind = ConnectTo(port);
    if (!ssl || SSL_accept(ssl) == 1) {
        char bytes[4096];
        // Only bytes from the server to the client count towards the cut. Each read is limited to
        // what is left, so the cut is exact to the byte.
        for (size_t left = cutAfter; left > 0;) {
            pollfd both[] = {{client, POLLIN, 0}, {behind, POLLIN, 0}};
            // OpenSSL may hold decrypted bytes that poll can't see on the socket, and waiting for
            // more could then block forever. In that case only the client's side is read in this
            // round.
            if (!ssl || !SSL_pending(ssl))
                poll(both, 2, -1);
            else
                both[0].revents = POLLIN;
            if (both[0].revents) {
                ssize_t size = ssl ? SSL_read(ssl, bytes, sizeof bytes) : recv(client, bytes, sizeof bytes, 0);
                if (size <= 0) break;
                send(behind, bytes, static_cast<size_t>(size), MSG_NOSIGNAL);
            }
            if (both[1].revents) {
                ssize_t size = recv(behind, bytes, std::min(left, sizeof bytes), 0);
                if (size <= 0) break;
                if (ssl)
                    SSL_write(ssl, bytes, static_cast<int>(size));
                else
                    send(client, bytes, static_cast<size_t>(size), MSG_NOSIGNAL);
                left -= static_cast<size_t>(size);
            }
        }
    }
    close(behind);
    SSL_free(ssl);
}

Certificate::Certificate(const std::string& name) : tls(SSL_CTX_new(TLS_server_method())) {
    static std::atomic<int> count = 0;
    // The process ID and the counter keep the names apart, also when several test processes run at
    // once.
    file = testing::TempDir() + "certificate-" + std::to_string(getpid()) + "-" + std::to_string(++count) + ".pem";
    EVP_PKEY* key = EVP_EC_gen("P-256");
    X509* certificate = X509_new();
    // Versions count from 0, so 2 means version 3, the first with extensions.
    X509_set_version(certificate, 2);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate), count);
    // Valid from a minute ago until an hour from now.
    X509_gmtime_adj(X509_getm_notBefore(certificate), -60);
    X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
    X509_set_pubkey(certificate, key);
    X509_NAME* subject = X509_get_subject_name(certificate);
    X509_NAME_add_entry_by_txt(subject, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("test"), -1, -1, 0);
    // Issuer and subject are the same, so the certificate can be its own root: a client that loads
    // the file trusts it.
    X509_set_issuer_name(certificate, subject);
    X509_EXTENSION* names = X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, name.c_str());
    X509_add_ext(certificate, names, -1);
    X509_EXTENSION_free(names);
    // The signature covers all the fields, so it comes after the last of them. The context then
    // keeps its own references to certificate and key, and both can be freed below.
    X509_sign(certificate, key, EVP_sha256());
    SSL_CTX_use_certificate(tls, certificate);
    SSL_CTX_use_PrivateKey(tls, key);
    FILE* out = fopen(file.c_str(), "w");
    PEM_write_X509(out, certificate);
    fclose(out);
    X509_free(certificate);
    EVP_PKEY_free(key);
}

Certificate::~Certificate() {
    SSL_CTX_free(tls);
    unlink(file.c_str());
}

int ConnectTo(uint16_t port) {
    int connected = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = Here(port);
    connect(connected, reinterpret_cast<sockaddr*>(&address), sizeof address);
    return connected;
}

bool WebTest::StepUntil(const std::function<bool()>& test, RealSeconds frame) {
    // The limit is 10 s of real time, whatever loop time the frames add up to.
    auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (!test()) {
        if (std::chrono::steady_clock::now() > end) return false;
        loop.Step(frame);
        // Gives the peers' threads and the system time to move the bytes.
        std::this_thread::sleep_for(std::chrono::microseconds(50));
    }
    return true;
}

// Runs the task to its end from outside a coroutine. If no reply comes in time, the test fails and
// goes on with an empty one.
HttpReply WebTest::Wait(Task<HttpReply> task, RealSeconds frame) {
    std::optional<HttpReply> reply;
    Start([&]() -> Task<> { reply = co_await task; }).Detach();
    EXPECT_TRUE(StepUntil([&] { return reply.has_value(); }, frame));
    return reply.value_or(HttpReply{});
}
