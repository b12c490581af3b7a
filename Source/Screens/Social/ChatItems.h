// The parts of the chat room: a line, the list of lines, a tab, and the place of a private partner.
#pragma once

#include "Framework/Ui/LoopScrollView.h"
#include "OutGame/ChatLog.h"
#include "Screens/Common/ProfileView.h"
#include "Screens/Common/ReddotView.h"

enum class ChatRoomContentType { World, Private };  // The room's tabs.

std::optional<ProfileParam> LookOf(const RIMUser& sender);  // Empty if the sender's extra is malformed.

struct ChatRoomMsgParam {
    ChatRoomMsg line;
    int index = 0;       // Its place in the list.
    Action<> OnClick{};  // Opens a private chat with the sender. Only world lines have it.
    static ChatRoomMsgParam Example();
};

class ChatRoomMsgView final : public View<ChatRoomMsgParam> {
  public:
    static std::string TimeText(DateTime time);
    void OnShowPrivateBtn(int64_t messageId);  // Toggles the talk button of that line, and hides any other line's.
    void DoNotShow() { node.SetActive(false); }

  private:
    void OnLoad() override;
    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override;
    void RefreshUser();
    void RefreshMyself();
    void ShowSpeech(Node& row, Node& bubble, Label& text);
    Task<> LoadQrcode();
    void OnPrivateChange();
    void OnClickProfile();
    void OnClickPrivateTalk();

    WIDGET(Node, timeObj);
    WIDGET(Label, timeText);
    WIDGET(Node, selfObJ);
    WIDGET(ProfileView, myselfProfileView);
    WIDGET(Node, selfBubble);
    WIDGET(Label, selfContentText);
    WIDGET(Node, otherObJ);
    WIDGET(ProfileView, otherProfileView);
    WIDGET(Label, otherNameText);
    WIDGET(Node, otherBubble);
    WIDGET(Label, otherContentText);
    WIDGET(Node, privateTalkObj);
    WIDGET(Node, qrcodeObj);
    WIDGET(ProfileView, offcialProfileView);
    WIDGET(Image, wxGroupQRCode);
    WIDGET(Node, channelObj);
    WIDGET(Label, channelText);
    VALUE(Vec2, bubblePadding, {64, 52});  // Around the text, both sides together.
    VALUE(float, minRowHeight, 140);
    OPERATION(OnClickProfile);
    OPERATION(OnClickPrivateTalk);
};

class ChatRoomMsgLoopContainer final : public LoopScrollView<ChatRoomMsgView> {
  public:
    void ShowNewest(const Params& lines);
    bool FollowsNewLines() const;  // False while the player reads further up.
    static bool IsAtEnd(float position) { return position >= 0.95f; }

  private:
    void OnUnmanagedHide() override;
};

struct ChatRoomNavItemParam {
    ChatRoomContentType currentNav{}, chatRoomNav{};
};

class ChatRoomNavItemView final : public View<ChatRoomNavItemParam> {
    void OnRefresh(const Param& param) override;

    WIDGET(Node, ActiveOBJ);
    WIDGET(Node, InactiveOBJ);
    WIDGET(Label, titleText);
    WIDGET(ReddotView, reddotView);
};

struct ChatRoomPrivateUserParam {
    int currentIndex = 1;              // The number of the place, from 1.
    std::optional<GDSimpleRole> user;  // Empty for a free place.
    bool isTarget = false;             // The selected partner.
    bool isForbid = false;             // Blocked.
    Action<> OnClick;
    Action<Vec2> ShowForbidBubble;  // Receives the place's world position.
    static ChatRoomPrivateUserParam Example();
};

class ChatRoomPrivateUserView final : public View<ChatRoomPrivateUserParam> {
    void OnRefresh(const Param& param) override;
    void OnClickEvent();

    WIDGET(ProfileView, profileView);
    WIDGET(Label, emptyText);
    WIDGET(Label, nameText);
    WIDGET(Label, activeNameText);
    WIDGET(Node, bgObj);
    WIDGET(ReddotView, reddot);
    WIDGET(Node, forbidIconObj);
    WIDGET(Node, maskObj);
    OPERATION(OnClickEvent);
};
