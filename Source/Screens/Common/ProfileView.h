// A player's avatar with frame, name and level. A tap opens the local player's profile.
//     profileView.Refresh(ProfileParam::Mine());
//     profileView.Refresh({.Nickname = entry.nickname, .Level = entry.lv, .isOpenFromRankPage = true});
#pragma once

#include "Framework/Ui/View.h"

namespace Table {
struct ProfileFrame;
}

struct ProfilePopupParam {
    bool isOpenFromRankPage = false;
};

struct ProfileParam {
    std::string Nickname;
    int Level = 0;
    int ProfileId = 0;        // The avatar.
    int ProfileFrameId = -1;  // -1 keeps the current frame.
    bool IsVIP = false, IsVVIP = false;
    std::string AvatarUrl;            // A custom avatar, drawn over the built-in one.
    bool isOpenFromRankPage = false;  // Ignores taps.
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
    OPTIONAL_WIDGET(Node, iconTrans);  // The parent of animated avatars, such as "Profile/profile_150061".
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
