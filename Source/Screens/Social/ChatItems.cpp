/*
 * Draws the chat room's lines, tabs and partner places, and answers taps on them. A line shows the
 * one block that fits its type, and its bubble is sized from the measured text. Which line offers
 * the private-talk button is shared state: DataHelper holds one message id, or -1 for none. A tap
 * on a profile changes that id and emits a signal, on which each listening line compares the id
 * with its own. The list clears the id when it hides.
 */
#include "Screens/Social/ChatItems.h"

#include "Engine/Numbers.h"
#include "Engine/Utf8.h"
#include "Framework/DataHelper.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/ChatRoomCtr.h"
#include "OutGame/Controller/Reddot.h"

REGISTER_SCREEN(ChatRoomMsgView);
REGISTER_SCREEN(ChatRoomMsgLoopContainer);
REGISTER_SCREEN(ChatRoomNavItemView);
REGISTER_SCREEN(ChatRoomPrivateUserView);

using Controller::Reddot;
using enum ChatRoomWorldMsgType;

static void ToastBlocked() { Toast::Show(LocalizationManager::GetText("popup_mute_des_2")); }

// A line full of line breaks would fill several screens for every reader.
static std::string WithoutLineBreaks(std::string_view text) {
    // Besides \n and \r this covers the vertical tab, the form feed and the Unicode next-line,
    // line and paragraph separators. The text is decoded first so that a separator of several
    // bytes is matched as one character. Each match becomes its own space, so "a\r\nb" gets two.
    constexpr std::u32string_view Breaks = U"\n\v\f\r\x85\u2028\u2029";
    std::u32string characters = Utf8::Decode(text);
    std::ranges::replace_if(characters, [&](char32_t c) { return Breaks.contains(c); }, U' ');
    return Utf8::Encode(characters);
}

std::optional<ProfileParam> LookOf(const RIMUser& sender) {
    auto info = ChatRoomChatUserInfo::FormatExtra(sender.extra);
    if (!info) return {};
    // "150020" gives profile id 150020 and an empty avatar; text that is no number stays the
    // avatar, with profile id 0.
    auto profileId = ParseNumber<int>(sender.avatar);  // It is an avatar's id, or else a URL.
    return LookOf(GDSimpleRole{.name = sender.name,
                               .avatar = profileId ? "" : sender.avatar,
                               .profileId = profileId.value_or(0),
                               .frameId = info->currentFrameId,
                               .lv = info->lv,
                               .vIP = info->hasVip,
                               .vVIP = info->hasVVip});
}

// ---- a line ---------------------------------------------------------------------------------------------------------

std::string ChatRoomMsgView::TimeText(DateTime time) {
    // Hours 0 to 11 get the morning marker and 12 to 23 the afternoon one, so 13:05 reads 下午 1:05.
    return time.Text(time.Hour() < 12 ? "yyyy年M月d日 上午 h:mm" : "yyyy年M月d日 下午 h:mm");
}

void ChatRoomMsgView::OnLoad() {
    // Every line listens, not just the tapped one, because opening one button has to close the one
    // on another line.
    life.Listen(EventManager::Of(OutGameSignal::Event_ChatRoomPrivateTalk), {this, &ChatRoomMsgView::OnPrivateChange});
}

void ChatRoomMsgView::OnRefresh(const Param& param) {
    constexpr int LinesPerTime = 10;
    const ChatRoomMsg& line = param.line;
    // Ordinary lines show the time at index 0, 10, 20 and so on; the two kinds of notice show it
    // at any index.
    bool showsTime = param.index % LinesPerTime == 0 || line.type == WXQrcode || line.type == JoinChannel;
    timeObj.Show(showsTime);
    if (showsTime) timeText.SetText(TimeText(DateTime::FromUnixSeconds(line.timestamp).ToLocal()));

    otherObJ.Show(line.type == User);
    selfObJ.Show(line.type == Myself);
    qrcodeObj.Show(line.type == WXQrcode);
    channelObj.Show(line.type == JoinChannel);
    switch (line.type) {
        case User: RefreshUser(); break;
        case Myself: RefreshMyself(); break;
        case WXQrcode: offcialProfileView.Refresh(LookOf(GDSimpleRole{.profileId = OfficialProfileId})); break;
        case JoinChannel: channelText.Say("popup_chat_tips_5", line.extra); break;
    }
    // A refresh can put another message into this view, so the button is decided anew for that
    // message's id.
    OnPrivateChange();
}

void ChatRoomMsgView::OnOpen(const Param& param) {
    if (param.line.type == WXQrcode) showing.Start(LoadQrcode());
}

void ChatRoomMsgView::RefreshUser() {
    auto look = LookOf(Data.line.msg.from);
    // This undoes the Show in OnRefresh, so the row must be switched on before the switch
    // statement runs, not after it.
    if (!look) return otherObJ.Show(false);
    otherProfileView.Refresh(*look);
    otherNameText.SetText(look->Nickname);
    ShowSpeech(otherObJ, otherBubble, otherContentText);
}

void ChatRoomMsgView::RefreshMyself() {
    ProfileParam look = ProfileParam::Mine();
    look.isOpenFromRankPage = true;
    myselfProfileView.Refresh(look);
    ShowSpeech(selfObJ, selfBubble, selfContentText);
}

// The bubble fits its text, and the row ends with the bubble.
void ChatRoomMsgView::ShowSpeech(Node& row, Node& bubble, Label& text) {
    text.SetText(WithoutLineBreaks(Data.line.msg.content));
    text.wrap = false;  // A wrapping label is always as wide as its node.
    // The text is first measured as a single line. Only if that is wider than the label is
    // wrapping turned on, and the size is then measured again, since wrapping changes both width
    // and height.
    if (text.ShownSize().x > text.node.Size().x) text.wrap = true;
    Vec2 size = text.ShownSize();
    text.node.SetHeight(size.y);
    // text.size is the least width and height, so even an empty message gets a bubble. With the
    // default padding, a text of 300 by 40 and a text.size of 30 give a bubble of 364 by 92. If
    // the bubble is anchored at y -40, the row needs 92 + 40 = 132 and is raised to the minimum of
    // 140.
    bubble.SetSize(glm::max(size, Vec2(text.size)) + bubblePadding);
    row.SetHeight(std::max(minRowHeight, bubble.Size().y - bubble.AnchoredPosition().y));
}

Task<> ChatRoomMsgView::LoadQrcode() {
    // Started on opening and not on each refresh. If no code arrives, the picture stays as it was.
    if (auto code = co_await ChatRoomCtr::GetWXGroupQrcode()) wxGroupQRCode.picture = code;
}

void ChatRoomMsgView::OnPrivateChange() {
    // Without an OnClick the button stays hidden even if the id matches, as there would be nothing
    // for it to call.
    privateTalkObj.Show(Data.OnClick && Service<DataHelper>().privateTalkId == Data.line.msg.id);
}

void ChatRoomMsgView::OnShowPrivateBtn(int64_t messageId) {
    privateTalkObj.Show(messageId == Data.line.msg.id && !privateTalkObj.ActiveSelf());
}

void ChatRoomMsgView::OnClickProfile() {
    if (!Data.OnClick) return;
    if (ChatRoomCtr::IsShielded(Data.line.msg.from.id)) return ToastBlocked();
    // If this line's button is already showing, the second tap stores -1 and closes it. Otherwise
    // the id moves to this line, and the signal makes the previous line hide its button.
    Service<DataHelper>().privateTalkId = privateTalkObj.ActiveSelf() ? -1 : Data.line.msg.id;
    EventManager::emit(OutGameSignal::Event_ChatRoomPrivateTalk);
}

void ChatRoomMsgView::OnClickPrivateTalk() {
    OnClickProfile();  // Hides the button, or says that the sender is blocked.
    // OnClickProfile does not tell whether it stopped at the block, so the test is repeated here.
    // OnClick is set at this point, since the button is not shown without it.
    if (!ChatRoomCtr::IsShielded(Data.line.msg.from.id)) Data.OnClick();
}

// ---- the list -------------------------------------------------------------------------------------------------------

void ChatRoomMsgLoopContainer::ShowNewest(const Params& lines) {
    // For 25 lines this is 24. An empty list gives -1, but then RefreshIf receives false and the
    // scroll is skipped. The y of 1 set below is the end of the list, on the scale that IsAtEnd
    // reads.
    StartIndex = static_cast<int>(lines.size()) - 1;
    RefreshIf(!lines.empty(), lines);
    if (!lines.empty()) scrollRect.SetPosition({0, 1});
}

// The button for a private chat closes with the list, also when the player only switches to another tab.
void ChatRoomMsgLoopContainer::OnUnmanagedHide() { Service<DataHelper>().privateTalkId = -1; }

bool ChatRoomMsgLoopContainer::FollowsNewLines() const {
    constexpr int FewLines = 6;  // About one screen.
    // A hidden list, or one with at most 6 lines, follows at any position. A longer one follows
    // from 0.95 on, so the player need not be exactly at the end.
    return !IsShow() || scrollRect.Count() <= FewLines || IsAtEnd(scrollRect.Position().y);
}

// ---- a tab ----------------------------------------------------------------------------------------------------------

void ChatRoomNavItemView::OnRefresh(const Param& param) {
    bool isWorld = param.chatRoomNav == ChatRoomContentType::World;
    ActiveOBJ.Show(param.currentNav == param.chatRoomNav);
    InactiveOBJ.Show(param.currentNav != param.chatRoomNav);
    if (isWorld)
        titleText.Say("chat_tab_world");
    else
        titleText.Say("chat_tab_private", ChatRoomCtr::Instance().Lines().privateRoleIds.size(), ChatLog::MaxPartners);
    reddotView.Show(isWorld ? Reddot::ChatWorldHashMessage() : Reddot::ChatPeerHashMessage());
}

// ---- a partner ------------------------------------------------------------------------------------------------------

void ChatRoomPrivateUserView::OnRefresh(const Param& param) {
    const auto& user = param.user;
    forbidIconObj.Show(param.isForbid);
    maskObj.Show(param.isForbid);
    bgObj.Show(param.isTarget);
    // A free place has no user to draw, so its profile is built from the placeholder id.
    profileView.Refresh(LookOf(user.value_or(GDSimpleRole{.profileId = PlaceholderProfileId})));
    emptyText.Show(!user);
    emptyText.Set("{0}/{1}", param.currentIndex, ChatLog::MaxPartners);
    // At most one of the two name labels is shown, chosen by the selection; a free place shows
    // neither, only its number out of the maximum.
    nameText.Show(user && !param.isTarget);
    activeNameText.Show(user && param.isTarget);
    for (Label* name : {&nameText, &activeNameText}) name->SetText(user ? user->name : "");
    // The selected partner gets no reddot. The test of user comes first because it guards the
    // dereference at the end.
    reddot.Show(user && !param.isTarget && Reddot::ChatPeerByRoleId(user->roleId));
}

void ChatRoomPrivateUserView::OnClickEvent() {
    // Blocking is tested before selection, so a blocked partner gives the toast even while
    // selected. A free place, being neither, ends in OnClick.
    if (Data.isForbid)
        ToastBlocked();
    else if (Data.isTarget)
        Data.ShowForbidBubble(node.WorldCenter());
    else
        Data.OnClick();
}

// ---- examples -------------------------------------------------------------------------------------------------------

ChatRoomMsgParam ChatRoomMsgParam::Example() {
    // The avatar is numeric, so this sender takes the profile-id path in LookOf.
    RIMUser sender{.id = 42, .name = "会飞的团子", .avatar = "150020", .extra = "23|1|0|2"};
    return {
        ChatRoomMsg::Of({.id = 1, .from = sender, .content = "困难第 60 波的首领怎么打？带两个雪糕女王还是守不住"}, 0)};
}
SCREEN_EXAMPLE(ChatRoomMsgView, Other) { return ChatRoomMsgParam::Example(); }
SCREEN_EXAMPLE(ChatRoomMsgView, Group) { return {ChatRoomMsg::Notice(WXQrcode)}; }
SCREEN_EXAMPLE(ChatRoomMsgLoopContainer, Lines) {
    // Only this line shows a time: it is a notice at index 0, while the next two are ordinary
    // lines at 1 and 2.
    return {{ChatRoomMsg::Notice(JoinChannel, "1")},
            {ChatRoomMsgParam::Example().line, 1},
            {ChatRoomMsg::Of({.id = 2, .content = "先升攻速"}, 0), 2}};
}

ChatRoomPrivateUserParam ChatRoomPrivateUserParam::Example() {
    return {.user = GDSimpleRole{.roleId = 42, .name = "会飞的团子", .profileId = 150020, .lv = 23}, .isTarget = true};
}
