// The studio's own account service. This edition logs in through the publisher instead, so the service answers locally:
// every operation completes at once and logs nobody in. OutGame/AccountLogin.h has the client's side.
//     auto result = co_await Service<AccountManager>().LoginAsync(AccountLogin::CreateLoginOption());
#pragma once

#include <vector>

#include "Engine/DateTime.h"
#include "Platform/Account.h"

// ---- The connection to the account server

struct AccountContext {  // A player's session on the account server.
    bool IsSessionActive = false;
    std::string SessionId;
    int64_t SessionStartedAt = 0;
    std::string Uuid, accountId, credentials;
};
struct AccountResult {
    AccountContext context;
    KalduneErrorCode response{};
};

struct OutGameClientRpc {
    Task<KalduneErrorCode> InitializeAsync(LoginOption option);
    Task<AccountResult> LoginAsync(AccountContext context);  // Returns the context unchanged.
    Task<> CloseAsync();
};

// ---- Accounts

struct AuthenticatePlatformResult {  // The provider's answer.
    std::string Credentials, ErrorMessage, PlatformType, PlatformUserId;
};

class AccountManager {
  public:
    struct Result {
        KalduneErrorCode ResultCode{};
        bool Success = false;  // Always false in this edition.
    };
    struct LoginResult : Result {
        std::string AccountId;
        ::AuthenticatePlatformResult AuthenticatePlatformResult;
    };
    struct LinkPlatformResult : Result {
        ::AuthenticatePlatformResult AuthenticatePlatformResult;
        DateTime LinkedAt;  // When another account was linked to the same provider.
    };

    std::string AccountId = LocalId();
    bool HasLoginHistory = false;  // A silent login is possible.
    OutGameClientRpc RpcGetter;

    Task<LoginResult> LoginAsync(LoginOption) { co_return LoginResult(); }
    Task<LoginResult> LoginSilentlyAsync(LoginOption) { co_return LoginResult(); }
    Task<bool> LogoutAsync() { co_return true; }
    Task<bool> LogoutPlatformAsync(PlatformType) { co_return true; }
    Task<LinkPlatformResult> LinkPlatformAsync(PlatformType) { co_return LinkPlatformResult(); }
    Task<bool> UnlinkPlatformAsync(PlatformType) { co_return true; }
    Task<Result> TransferPlatformAsync(PlatformType) { co_return Result(); }
    Task<std::optional<std::vector<PlatformType>>> GetOrFetchLinkedPlatformListAsync() { co_return std::nullopt; }

  private:
    static const std::string& LocalId();  // "hello_" and a number, the same for every manager of a run.
};
