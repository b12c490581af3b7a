// Types of the studio's own account service. This edition logs in through the publisher instead; OutGame/AccountLogin.h
// has the client's side of the account service.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "Engine/Task.h"

enum class KalduneErrorCode {
    Success,
    NotConnected,
    AlreadyConnected,
    FailedConnect,
    LoginFailed,
    FailedAuthenticateUserLogin,
    FailedLinkPlatform,
    FailedUnLinkPlatform,
    ServerSystemError,
    MaintenanceError,
    FailedGetOrFetchLinkedPlatformList,
    DuplicateLogin,
    FailedTransferPlatform,
    RequestFailedByNetworkIssue,
    OperationAborted,
    ResponseTimeout,
    FailedAuthenticatePlatform,
    UnexpectedExceptionFromServerSideGameLayer,
    NeedAuthentication,
    FailedAuthTokenReissue,
    EndOfCoreError,
    DuplicatePlatform,
    EndOfAuthServerError,
    EndOfKalduneError,
};

enum class KalduneWebSocketCloseDescription {
    NetworkError,
    NoPingPong,
    ClientDisconnect,
    ServerMaintenance,
    SocketDisposed,
    DuplicateLogin,
    Kickout,
};

enum class PlatformType { Guest, Google, Apple, PartnerGames };  // The provider of a player's account.

struct KalduneCallback {
    std::function<void(const std::string& json)> onNotify;
    std::function<Task<bool>(KalduneWebSocketCloseDescription, bool isReconnect)> onDisconnect;
    std::function<void(KalduneErrorCode)> onReconnect;
};

struct LoginOption {
    KalduneCallback callback;
    std::string country, host;
    int reconnectTryCount = 0;
    std::optional<PlatformType> targetPlatform;
    int timeoutSec = 0;
    std::string userData;
};
