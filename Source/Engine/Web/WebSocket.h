// One end of a WebSocket: made by Connect, or handed out by a WebServer. The links to the game server and to the
// simulation relay are such.
//     Own<WebSocket> socket = WebSocket::Connect("wss://...");
//     scope.Listen(socket->received, {this, &Client::OnMessage});
// Events come from the main loop, in order, in Phase::Early and Phase::FixedEarly; never inside a call made here.
// Dropping the socket sends what still waits, closes the channel, and lets no further event through.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "Engine/Action.h"
#include "Engine/Time.h"

struct WebSocketLimits {
    size_t message = 4 * 1024 * 1024;  // bytes of one that arrives, and so of each of its frames
    size_t queue = 16 * 1024 * 1024;   // bytes that wait to be sent; more than that ends the channel
    RealSeconds handshake{10};         // to open, and to close
};

namespace web {
class Channel;
}

class WebSocket final : public Object {
  public:
    // Certificates are always checked; ws:// goes to this machine only.
    static Own<WebSocket> Connect(std::string url, WebSocketLimits limits = {});
    explicit WebSocket(std::shared_ptr<web::Channel> channel);

    Event<> opened;
    Event<std::string_view> received;  // the bytes of a message, binary or text
    // One of these comes last.
    Event<const std::string&> failed;  // why there is no channel, or none any more
    Event<const std::string&> closed;  // the reason that the closing end gave, if any

    void Send(std::string bytes);  // waits for the channel to open; does nothing once it has ended
    void SendText(std::string text);
    void Close(std::string reason = {});
    bool IsOpen() const;

  private:
    void OnEnd() override;
    std::shared_ptr<web::Channel> channel;
};
