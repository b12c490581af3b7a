/*
 * Passes JSON messages between the game and the native services. Requests are wrapped and handed
 * to the object given to Connect, which must come before the first send. Answers enter either by a
 * search for a known action or by explicit class and method names; both routes pick an entry of
 * ActionHandlers and end in Take, which parses the text and calls the handler.
 */
#include "Platform/Bridge.h"

#include "Engine/Log.h"

namespace {

struct Native {
    Own<NativeSdk> sdk;
};

NativeAnswer Read(const std::string& text) {
    Json json = Json::Parse(text);
    const Json& meta = json["meta"];
    if (!meta) throw std::runtime_error("no meta");
    struct Meta {
        int errCode = 0;
    };  // Parsed strictly, so that a malformed code can't pass for success.
    return {text, FromJson<Meta>(meta).errCode, json["extra"]};
}

void Take(const AnswerHandler& handler, const std::string& text) {
    std::string_view name = handler.action.empty() ? handler.className : handler.action;
    try {
        NativeAnswer answer = Read(text);
        Log::Info("[VSDK]: 原生给VSDK的消息: {}, code {}, {} bytes", name, answer.errCode, text.size());
        // The handler runs inside the try block, so a standard exception that it throws is also
        // logged as an unusable answer and doesn't reach the native caller.
        handler.take(answer);
    } catch (const std::exception&) {  // The exception's message may quote the answer, so it isn't logged.
        Log::Error("[VSDK]: an answer to {} can't be used, {} bytes", name, text.size());
    }
}

}  // namespace

NativeError::NativeError(std::string_view action, NativeAnswer answer)
    : std::runtime_error(fmt::format("{} failed with code {}", action, answer.errCode)), answer(std::move(answer)) {}

void SDK::Connect(Own<NativeSdk> native) { Service<Native>().sdk = std::move(native); }

void SDK::VSDKSendMsgToNative(std::string_view action, std::string_view extra) {
    // Both parts are inserted as they are: `extra` must already be valid JSON, "{}" if there is
    // nothing to say, and `action` must need no escaping.
    std::string message = fmt::format(R"({{"action":"{}","extra":{}}})", action, extra);
    Log::Info("[VSDK]: VSDK给android原生的消息: {}, {} bytes", action, message.size());
    auto& native = Service<Native>().sdk;
    if (!native) throw std::runtime_error("there are no native services");
    native->Send(std::move(message));
}

void SDK::NativeSendMsgToVSDK(const std::string& message) {
    for (const AnswerHandler& handler : ActionHandlers()) {
        // An empty action would match every message, hence the first test. Since the search covers
        // the whole text, an action that is part of a longer one must stand after it in the table.
        if (!handler.action.empty() && message.contains(handler.action)) return Take(handler, message);
    }
    Log::Info("[VSDK]: 未匹配到任何处理逻辑");
}

void SDK::CallStaticMethodViaReflection(const std::string& formattedMessage) {
    // Exactly two bars are accepted, so the answer itself can't contain one. In "A|B|{}" the bars
    // are at 1 and 3, which gives class "A", method "B" and answer "{}".
    if (std::ranges::count(formattedMessage, '|') != 2) {
        return Log::Error("Invalid message format: {} bytes", formattedMessage.size());
    }
    size_t first = formattedMessage.find('|'), second = formattedMessage.rfind('|');
    std::string className = formattedMessage.substr(0, first);
    std::string method = formattedMessage.substr(first + 1, second - first - 1);
    bool known = false;
    for (const AnswerHandler& handler : ActionHandlers()) {
        if (handler.className != className) continue;
        // Several handlers may share a class, so a different method doesn't end the search; the
        // flag just selects the right error afterwards.
        known = true;
        if (handler.method == method) return Take(handler, formattedMessage.substr(second + 1));
    }
    if (known)
        Log::Error("Method not found: {}", method);
    else
        Log::Error("Class not found: {}", className);
}
