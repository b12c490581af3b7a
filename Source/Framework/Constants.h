// String constants that several parts of the client store, send or compare.
#pragma once

#include <string_view>
#include <utility>

namespace Constants {

// Share activity types.
inline constexpr std::string_view Invite_ActivityType = "room_code";
inline constexpr std::string_view Invite_ByDailyQuest = "daily_quest";
inline constexpr std::string_view Invite_ByNewGift = "newer_gift";
inline constexpr std::string_view Invite_3dot = "default";

// Keys and values of the role's custom data, which the server stores.
inline constexpr std::string_view privacy_agreement_key = "privacy_agreement";
inline constexpr std::string_view privacy_agree_ok = "agree";
inline constexpr std::string_view has_changed_difficult = "has_changed_difficult";
inline constexpr std::string_view Key_true = "true";
inline constexpr std::string_view Key_false = "false";

// How a battle was entered.
inline constexpr std::string_view ingame_totorial = "ingame_totorial";
inline constexpr std::string_view ingame_byshare = "ingame_byshare";
inline constexpr std::string_view app_forceUpdate = "app_forceUpdate";  // No battle: the client must be updated first.

// Maps a game club statistic to the social quest that it counts for.
inline constexpr std::pair<std::string_view, int> WXGameClubDics[] = {
    {"joinDate", 1},    {"userBaned", 3},   {"likeCustomNum", 4},   {"commentNum", 5},
    {"topicMsgNum", 6}, {"topicVidNum", 7}, {"likeOfficialNum", 8}, {"commentOfficialNum", 9},
};

}  // namespace Constants

namespace CustomDataKey {
// Key_true enables full effects in battles.
inline constexpr std::string_view switch_high_performance = "switch_high_performance";
}  // namespace CustomDataKey
