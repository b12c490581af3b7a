// A player's picture with its frame, name and level, wherever players are shown. A tap opens the own profile.
//     profileView.Refresh(ProfileParam::Mine());
//     profileView.Refresh({.Nickname = entry.nickname, .Level = entry.lv, .ProfileId = entry.profileId,
//     .isOpenFromRankPage = true});
#pragma once

#include "Framework/Ui/View.h"

namespace Table {
struct ProfileFrame;
}

struct ProfilePopupParam {
    bool isOpenFromRankPage = false;
};  // opens the profile of the player

struct ProfileParam {
    std::string Nickname;
    int Level = 0;
    int ProfileId = 0;        // the picture
    int ProfileFrameId = -1;  // -1: the frame stays as it is
    bool IsVIP = false, IsVVIP = false;
    std::string AvatarUrl;            // a picture of the player's own, over the other
    bool isOpenFromRankPage = false;  // only to be looked at
    static ProfileParam Mine();
    static ProfileParam Example() { return Mine(); }
};

class ProfileView final : public View<ProfileParam> {
  public:
    void OnRefresh(const Param& param) override;

  private:
    void ShowIcon(int profileId);
    Task<> ShowAvatar(std::string url);

    OPTIONAL_WIDGET(Label, nameText);
    OPTIONAL_WIDGET(Label, idText);
    OPTIONAL_WIDGET(Label, levelText);
    WIDGET(Image, iconImage);
    OPTIONAL_WIDGET(Node, iconTrans);  // for pictures that move: "Profile/profile_150061"
    OPTIONAL_WIDGET(Node, vipRoot);
    OPTIONAL_WIDGET(Node, vvipRoot);
    OPTIONAL_WIDGET(Node, frameEdge);
    OPTIONAL_WIDGET(Image, frameImage);
    OPTIONAL_WIDGET(Image, wxAvatar);
    OPTIONAL_WIDGET(Label, limitTime);
    VALUE(bool, openProfile, true);
    int shownId = -1;
    std::string shownUrl;
    OPERATION(OnClickProfile);
    Task<> OnClickProfile();
};

// The frame of a profile picture as a reward.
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
