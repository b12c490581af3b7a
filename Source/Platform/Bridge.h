// The message channel to the publisher's native services. A request is a JSON text, {action, extra}; its answer arrives
// some frames later as {action, extra, meta {errCode}}. The game calls Platform.h, and DesktopSdk.h answers where there
// is no native side. Messages contain logins and orders, so only their action, code and length are logged.
#pragma once

#include <stdexcept>
#include <string>
#include <vector>

#include "Engine/Json.h"
#include "Engine/MainLoop.h"

class NativeSdk : public Object {
  public:
    virtual void Send(std::string request) = 0;
};

struct NativeAnswer {
    std::string text;  // The complete message.
    int errCode = 0;   // 0 means success.
    Json extra;
};

struct NativeError : std::runtime_error {  // what() is safe to log; `answer` is not.
    explicit NativeError(std::string_view action, NativeAnswer answer);
    NativeAnswer answer;
};

// Routes an answer to its handler.
struct AnswerHandler {
    std::string_view action;  // Searched for anywhere in the message. If empty, the handler is only reachable by name.
    std::string_view className, method;  // The name that the native side uses in direct calls.
    void (*take)(const NativeAnswer& answer);
};

class SDK {
  public:
    static void Connect(Own<NativeSdk> native);
    static void VSDKSendMsgToNative(std::string_view action, std::string_view extra);

    // ---- Called by the native side
    static void NativeSendMsgToVSDK(const std::string& message);
    // The format is "class|method|answer".
    static void CallStaticMethodViaReflection(const std::string& formattedMessage);

  private:
    static const std::vector<AnswerHandler>& ActionHandlers();  // Defined in Platform.cpp. The first match wins.
};
