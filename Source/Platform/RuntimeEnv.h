// What this edition of the client calls itself, towards the game server and the publisher. Addresses are settings.
#pragma once

namespace RuntimeEnv {
inline constexpr auto APP_PLATFORM = "android";
inline constexpr auto APP_VERSION = "1.15.2";
inline constexpr auto GAME_SERVER_PLATFORM = "vemmel-mix";  // whose logins the game server is shown
inline constexpr auto GAME_ID = "qpmr_mix";
}  // namespace RuntimeEnv
