/*
 * Answers the account client's calls locally without contacting a server, and supplies the local
 * account id.
 */
#include "Platform/AccountManager.h"

#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Random.h"

Task<KalduneErrorCode> OutGameClientRpc::InitializeAsync(LoginOption) {
    Log::Info("Initializing client with login options...");
    co_return KalduneErrorCode::Success;
}

Task<AccountResult> OutGameClientRpc::LoginAsync(AccountContext context) {
    Log::Info("Logging in with account context...");
    // The response isn't set, so it is the enum's zero value, Success.
    co_return AccountResult{std::move(context)};
}

Task<> OutGameClientRpc::CloseAsync() {
    Log::Info("Closing client...");
    co_return;
}

const std::string& AccountManager::LocalId() {
    struct Drawn {
        std::string id = fmt::format("hello_{}", Service<Random>().Range(0, 1000));
    };
    // Holding the id in a service means that it is drawn once and the returned reference stays
    // valid.
    return Service<Drawn>().id;
}
