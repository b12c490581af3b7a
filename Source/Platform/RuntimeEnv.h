// How this edition of the client identifies itself to the game server and the publisher. Addresses are settings.
#pragma once

namespace RuntimeEnv {
inline constexpr auto APP_PLATFORM = "android";
inline constexpr auto APP_VERSION = "1.15.2";
inline constexpr auto GAME_SERVER_PLATFORM = "vemmel-mix";  // The login provider that is named to the game server.
inline constexpr auto GAME_ID = "qpmr_mix";
}  // namespace RuntimeEnv
