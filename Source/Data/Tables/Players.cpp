/*
 * Looks up avatars by achievement, experience per level and the validity of nicknames.
 */
#include "Data/Tables/Players.h"

#include <algorithm>

#include "Data/TableInfo.h"
#include "Engine/Utf8.h"

namespace Table {

REGISTER_TABLE(HiddenProfile);
REGISTER_TABLE(Profile);
REGISTER_TABLE(ProfileFrame);
REGISTER_TABLE(UserLevel);
REGISTER_TABLE(UserConfig);
REGISTER_TABLE(StaminaConfig);
REGISTER_TABLE(NicknameConfig);
REGISTER_TABLE(PlayerRequest);

std::string Profile::AssetPath() const { return fmt::format("Profile/profile_{}", Id); }
std::string Profile::IconPath() const { return fmt::format("Icon/PlayerUnit/icon_profile_{}", Id); }

std::vector<const Profile*> Profile::GetProfileData(EQuest type, int value) {
    std::vector<const Profile*> profiles;
    for (const Profile& profile : Items()) {
        // The value must match exactly, so a caller whose counter jumps past a value won't get its
        // avatars.
        if (profile.AchieveType == type && profile.AchieveValue == value) profiles.push_back(&profile);
    }
    return profiles;
}

int UserLevel::GetNeedExp(int level) {
    // With 10 rows, level 15 reads row 10. An empty table has no row, which gives 0.
    const UserLevel* row = Get(std::clamp(level, 0, GetMaxLevel()));
    return row ? row->NeedExp : 0;
}

bool NicknameConfig::HasInvalidCharacter(std::string_view nickname) {
    auto isAllowed = [](char32_t c) { return Utf8::IsLetter(c) || Utf8::IsNumber(c); };
    // The test for empty is needed because all_of is true for no characters. Blanks and
    // punctuation are rejected; the length limits are not checked here.
    return nickname.empty() || !std::ranges::all_of(Utf8::Decode(nickname), isAllowed);
}

}  // namespace Table
