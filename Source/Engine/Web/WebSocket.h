// One end of a WebSocket, created by Connect or by a WebServer. The connections to the game server and to the
// simulation relay use it.
//     Own<WebSocket> socket = WebSocket::Connect("wss://...");
//     scope.Listen(socket->received, {this, &Client::OnMessage});
// Events are raised in order from Phase::Early and Phase::FixedEarly, never from inside a call to this class.
// Destroying the socket flushes queued messages, closes the connection and raises no further events.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "Engine/Action.h"
#include "Engine/Time.h"

struct WebSocketLimits {
    size_t message = 4 * 1024 * 1024;  // maximum size of an incoming message
    size_t queue = 16 * 1024 * 1024;   // maximum bytes queued for sending; more fails the connection
    RealSeconds handshake{10};         // timeout for opening and for closing
    int reads = 10;                    // messages that a server reads of each client per frame
};

namespace web {
class Channel;
}

class WebSocket final : public Object {
  public:
    // Certificates are always verified; ws:// is allowed to loopback only.
    static Own<WebSocket> Connect(std::string url, WebSocketLimits limits = {});
    explicit WebSocket(std::shared_ptr<web::Channel> channel);

    Event<> opened;
    Event<std::string_view> received;  // the bytes of a message, binary or text
    // Exactly one of these two is the last event.
    Event<const std::string&> failed;  // why the connection failed or was lost
    Event<const std::string&> closed;  // the close reason, if any

    void Send(std::string bytes);  // queued until the socket opens; ignored once it has closed
    void SendText(std::string text);
    void Close(std::string reason = {});
    void Cut();  // closes at once; queued messages are lost
    bool IsOpen() const;

  private:
    void OnEnd() override;
    std::shared_ptr<web::Channel> channel;
};
