// The popup in which the player chooses an avatar and a frame, its rules, and its cells.
//     co_await Open(ProfileChangeParam::For(OutGameClient::Role()));
#pragma once

#include "Data/Tables/Players.h"
#include "Screens/Common/ProfileView.h"
#include "Screens/Common/ReddotView.h"

struct ProfileChangeParam {
    std::vector<const Table::Profile*> Profile;  // Both lists are in display order.
    std::vector<const Table::ProfileFrame*> ProfileFrame;
    // The choice. The popup starts with what the player wears.
    int SelectProfileId = -1;  // -1 while the custom avatar is chosen.
    bool SelectWXProfile = false;
    int SelectProfileFrameId = -1;

    static ProfileChangeParam For(const GDRole& role);  // Every row, the owned ones first.
    static ProfileChangeParam Example();

    bool IsConfirmBtnLock(const GDRole& role) const;
    bool IsFrameConfirmBtnLock(const GDRole& role) const;
    std::string ProfileDescText(const GDRole& role) const;  // How the avatar is unlocked, and the player's progress.
    std::string ProfileFrameDescText() const;
};

// A cell with an avatar, or with a frame if `profileFrameData` is set.
struct SelectableProfileParam {
    const Table::Profile* ProfileTableData = nullptr;
    const Table::ProfileFrame* profileFrameData = nullptr;
    bool IsRewarded = false;  // Owned.
    bool IsEquipped = false, IsSelected = false;
    Action<> OnClick;
    static SelectableProfileParam Example();
};

class SelectableProfileView final : public View<SelectableProfileParam> {
    void OnRefresh(const Param& param) override;
    void OnClick() { Data.OnClick(); }

    WIDGET(ProfileView, profileView);
    WIDGET(Node, lockObj);
    WIDGET(Node, maskObj);
    WIDGET(Image, frameImage);  // The cell's own background.
    WIDGET(Node, checkObj);
    WIDGET(Node, equippedObj);
    WIDGET(ReddotView, reddot);
    WIDGET(Label, nameText);
    OPERATION(OnClick);
};
