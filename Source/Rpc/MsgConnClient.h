// One session with the game server, which survives lost connections. Requests are numbered and kept until the server
// acknowledges them; after a reconnect, each end resends what the other has missed. Sender creates one per login.
#pragma once

#include "Engine/Scope.h"
#include "Engine/StateMachine.h"
#include "Engine/Web/WebSocket.h"
#include "Rpc/Sender.h"

class MsgConnClient final : public Object {
  public:
    MsgConnClient(const StartupOptions& tuning, ConnectOptions options);  // Starts connecting at once.

    Event<ConnectAttempt&> OnPreconnect;
    Event<const std::string&> OnConnected;
    Event<const CloseReason&> OnClose;
    Event<const ServerMsg&> OnMsg;

    Task<bool> Connected() const { return connected.Wait(); }
    void Send(const SendMsg& request) { Enqueue(request); }
    Task<ServerMsg> Call(const SendMsg& request);
    bool IsWaiting() const { return !waiting.empty(); }
    void Interrupt();
    void End(CloseReason reason);

  private:
    enum class State { Idle, Connecting, Running, Reconnecting, Ended };
    struct Waiting {
        int seq;
        std::string cmd;
        RealSeconds since;
        Completion<ServerMsg> reply;
    };

    bool Is(State state) const { return states.Current() == state; }
    void Update() { states.Update(); }
    void OnConnecting();
    void OnReconnecting();
    void OnRunning();
    void TryToConnect();
    void Pump();

    void Retry(const std::string& why);
    void Fail(const CloseReason& reason);
    void Dial();
    void OnOpened() { states.ChangeState(State::Running); }
    void OnReceived(std::string_view bytes);
    void OnLost(const std::string& why);

    int Enqueue(const SendMsg& request);  // Returns the sequence number, or 0 if the session has ended.
    std::string Encode(const ClientMsg& msg) const;
    void WriteQueued();
    void SendHeartbeat();
    bool Receive(const std::string& bytes);  // Returns whether the message was delivered to listeners.
    void Deliver(ServerMsg msg);
    void Trace(std::string_view step) const;
    int NetworkState() const { return tuning.networkState ? tuning.networkState() : 1; }
    void OnEnd() override { End({RpcCode::Unknown, "destroy"}); }

    StartupOptions tuning;
    ConnectOptions options;
    ConnParam param;
    std::string address;
    StateMachine<State> states;
    Completion<bool> connected;

    Own<WebSocket> socket;
    int tries = 0;
    RealSeconds giveUpAt, nextTry, lastTry, heartbeatAt, silentAt;
    int network = 1;

    std::deque<std::string> sent;  // Unacknowledged requests, oldest first.
    size_t written = 0;            // How many of them were written to the current connection.
    int lastSent = 0;
    std::deque<std::string> inbox;
    int lastReceived = 0;
    int ack = 0;  // The acknowledgement that has yet to be sent, or 0.
    std::deque<Waiting> waiting;

    Scope hooks;
};
