// The channel to the publisher's native services. A request goes out as one text, {action, extra}, and its answer comes
// back as another, {action, extra, meta {errCode}}, some frames later. Platform.h is what the game calls; DesktopSdk.h
// answers where there is no native side. Texts hold logins and orders: only their action, code and length are logged.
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
    std::string text;  // whole
    int errCode = 0;   // 0 is success
    Json extra;
};

struct NativeError : std::runtime_error {  // what() can be logged, the answer can't
    explicit NativeError(std::string_view action, NativeAnswer answer);
    NativeAnswer answer;
};

// Who takes which answers.
struct AnswerHandler {
    std::string_view action;             // looked for anywhere in the text; empty: reached by its name only
    std::string_view className, method;  // its name, for the native side's direct calls
    void (*take)(const NativeAnswer& answer);
};

class SDK {
  public:
    static void Connect(Own<NativeSdk> native);
    static void VSDKSendMsgToNative(std::string_view action, std::string_view extra);

    // ---- for the native side
    static void NativeSendMsgToVSDK(const std::string& message);
    static void CallStaticMethodViaReflection(const std::string& formattedMessage);  // "class|method|answer"

  private:
    static const std::vector<AnswerHandler>& ActionHandlers();  // in Platform.cpp; the first that fits is taken
};
