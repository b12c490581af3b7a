// A player's avatar with frame, name and level. A tap opens the local player's profile.
//     profileView.Refresh(ProfileParam::Mine());
//     profileView.Refresh(LookOf(rankingPlayer));
#pragma once

#include "Framework/Ui/View.h"

struct GDBattleHistoryPlayerData;
struct GDPlayerContext;
struct GDRankingPlayerData;
struct GDRole;
struct GDSimpleRole;
namespace Table {
struct ProfileFrame;
}

constexpr int PlaceholderProfileId = 200001;  // Stands in for an empty seat, an unknown avatar, or under a frame.
constexpr int OfficialProfileId = 200002;

struct AvatarSettings {
    // Custom avatars are downloaded from these domains only, because other players choose the URLs.
    std::vector<std::string> hosts{"avatars.tumblewarden.example"};
};

struct ProfilePopupParam {
    bool isOpenFromRankPage = false;
};

struct ProfileParam {
    std::string Nickname;
    int Level = 0;            // 0 hides the badge.
    int ProfileId = 0;        // The avatar.
    int ProfileFrameId = -1;  // -1 keeps the current frame; an unknown id shows none.
    bool IsVIP = false, IsVVIP = false;
    std::string AvatarUrl;            // A custom avatar, drawn over the built-in one.
    bool isOpenFromRankPage = false;  // Ignores taps.
    static ProfileParam Mine();
    static ProfileParam Example() { return Mine(); }
};

// How a player looks, from any record that describes one. Only the role's avatar takes taps. The records of the chat
// and of a running battle have their overloads beside them.
ProfileParam LookOf(const GDRole& role);
ProfileParam LookOf(const GDSimpleRole& player);
ProfileParam LookOf(const GDRankingPlayerData& player);
ProfileParam LookOf(const GDPlayerContext& player);
ProfileParam LookOf(const GDBattleHistoryPlayerData& player);

// Downloads a custom avatar. Null if that fails, or if its host isn't among those of AvatarSettings.
Task<std::shared_ptr<Picture>> LoadAvatar(std::string url);

class ProfileView final : public View<ProfileParam> {
  public:
    void OnRefresh(const Param& param) override;

  private:
    void ShowIcon(int profileId);
    Task<> ShowAvatar(std::string url);

    OPTIONAL_WIDGET(Label, nameText);
    OPTIONAL_WIDGET(Label, idText);
    OPTIONAL_WIDGET(Node, levelRoot);
    OPTIONAL_WIDGET(Label, levelText);
    WIDGET(Image, iconImage);
    // The parents of animated avatars, such as "Profile/profile_150061". Secret ones may reach beyond the frame.
    OPTIONAL_WIDGET(Node, iconTrans);
    OPTIONAL_WIDGET(Node, moveIconTrans);
    OPTIONAL_WIDGET(Node, vipRoot);
    OPTIONAL_WIDGET(Node, vvipRoot);
    OPTIONAL_WIDGET(Node, frameEdge);
    OPTIONAL_WIDGET(Image, frameImage);
    OPTIONAL_WIDGET(Image, wxAvatar);
    OPTIONAL_WIDGET(Label, limitTime);
    VALUE(bool, openProfile, true);
    std::optional<int> shownId;
    std::string shownUrl;
    OPERATION(OnClickProfile);
    Task<> OnClickProfile();
};

// An avatar frame as a reward card.
struct HeadFrameItemParam {
    const Table::ProfileFrame* TableData = nullptr;
    Action<> OnClick;
    static HeadFrameItemParam Example();
};
class HeadFrameItemView final : public View<HeadFrameItemParam> {
  public:
    void OnRefresh(const Param& param) override;

  private:
    WIDGET(Image, headFrameImage);
    WIDGET(Image, iconImage);
    OPERATION(OnClick);
    void OnClick() { Data.OnClick(); }
};
