/*
 * Shows a chat with a world tab and a private tab, and sends the player's lines through
 * ChatRoomCtr, whose log supplies what is drawn. Handlers change that log or the current tab and
 * then ask for a redraw; OnRefresh rebuilds the open tab's message list from the log, so no
 * handler patches a list itself. An arriving line either causes such a redraw or, if the reader
 * has scrolled up, raises a marker that a click or scrolling to the end clears. Listeners and most
 * waits hang on `showing`, whereas a line being sent is detached and outlives the room's closing.
 */
#include "Screens/Social/ChatRoomView.h"

#include "Engine/Motion/Animator.h"
#include "Engine/Numbers.h"
#include "Engine/Ui/TextInput.h"
#include "Framework/DataHelper.h"
#include "Framework/Signals.h"
#include "Framework/TimerInstance.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/SystemPopup.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/ChatRoomCtr.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Requests.h"
#include "OutGame/OutGameClient.h"
#include "Protocol/ChatPause.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Social/ChatItems.h"

using Controller::Reddot;
using enum ChatRoomContentType;

namespace {

// The highest channel that can be confirmed. The keypad itself takes any number of digits.
constexpr int64_t LastChannel = 99;

void ShowToast(std::string_view key) { Toast::Show(LocalizationManager::GetText(key)); }

}  // namespace

class ChatRoomView final : public Popup<ChatRoomParam> {
    void OnShow() override;
    void OnHide() override;
    void OnOpen(const Param& param) override;
    void OnRefresh(const Param&) override;
    void Back() override;

    // ---- drawing
    void RefreshNav();
    void RefreshWorld();
    void RefreshPrivate();
    void RefreshPrivateUsers();
    void ShowAlert(bool isOn);
    // Rounds to whole seconds: with 44.6 seconds left, the label reads "45s".
    void ShowAlertTime() { alertText.Set("{0}s", RoundToInt(alertTimer.RemainTime().TotalSeconds())); }

    // ---- new lines
    void OnWorldNewMsg();
    void OnPrivateNewMsg();
    void Announce(const ChatRoomMsgLoopContainer& list, Animator& marker);
    void OnWorldScrollValueChange(float, float y);
    void OnPrivateScrollValueChange(float, float y) { CatchUp(privateMoreMsg, y); }
    void CatchUp(const Animator& marker, float position);
    // A redraw is all it takes, as OnRefresh hides the markers and calls ShowNewest.
    void OnClickMoreMsg() { Redraw(); }

    // ---- the channel keypad
    void OnClickChannelViewOpen();
    void OnClickChannelViewClose();
    // Appends the digit as text: 4 and then 2 give "42". The range is checked on confirming only.
    void OnClickChannelViewNumber(int digit) { channelActiveText.Set("{0}{1}", channelActiveText.Text(), digit); }
    void OnClickChannelViewDelete();
    Task<> OnClickChannelViewConfirm();

    // ---- talking
    void OnChatRoomNavClick(int tab);
    void SendChatMsg();
    // Takes the text by value, since the field it came from is cleared while the coroutine still
    // needs the content.
    Task<> Deliver(std::string content);
    Task<> OnClickPrivateTalk(int64_t roleId);
    void OnChoicePrivateUser(int64_t roleId);
    void ShowForbidBubble(Vec2 world);
    void HideForbidBubble() { forbidWrapObj.Show(false); }
    Task<> ShowForbidPopup();

    TRAIT(RefreshOncePerFrame());  // A burst of lines costs one redraw, and none is lost.
    WIDGET(Node, sheet);
    WIDGETS(ChatRoomNavItemView, navItems, 2);
    WIDGETS(Node, chatContents, 2);
    WIDGET(ChatRoomMsgLoopContainer, worldScrollContainer);
    WIDGET(ChatRoomMsgLoopContainer, privateScrollContainer);
    WIDGETS(ChatRoomPrivateUserView, privateUserViews, ChatLog::MaxPartners);
    WIDGET(Label, privateEmptyText);
    WIDGET(Node, privateEmpty);
    WIDGET(Animator, worldMoreMsg);
    WIDGET(Animator, privateMoreMsg);
    WIDGET(Animator, channelAni);
    WIDGET(Label, channelActiveText);  // The keypad's entry.
    WIDGET(Label, channelInActiveText);
    WIDGET(TextInput, inputField);
    WIDGET(ButtonView, sendBtn);
    WIDGET(Node, alertObj);
    WIDGET(Label, alertText);
    WIDGET(Node, forbidWrapObj);
    WIDGET(Node, forbidBubbleObj);
    WIDGET(ButtonView, forbidBtnView);
    VALUE(Vec2, forbidBubbleOffset, {0, -120});
    OPERATION(OnChatRoomNavClick);
    OPERATION(OnWorldScrollValueChange);
    OPERATION(OnPrivateScrollValueChange);
    OPERATION(OnClickMoreMsg);
    OPERATION(OnClickChannelViewOpen);
    OPERATION(OnClickChannelViewClose);
    OPERATION(OnClickChannelViewNumber);
    OPERATION(OnClickChannelViewDelete);
    OPERATION(OnClickChannelViewConfirm);
    OPERATION(SendChatMsg);
    OPERATION(HideForbidBubble);

    ChatRoomCtr& chat = ChatRoomCtr::Instance();
    // Read once, while the view is constructed, so `sheet` must stay declared above it. ShowAlert
    // returns to this frame.
    const Node::Frame aboveTabBar = sheet.GetFrame();
    ChatRoomContentType currentNavIndex = World;  // Kept between showings.
    // Lets the Show and Hide animations play only when the keypad really changes its state.
    bool channelViewOpen = false;
    Task<> sending;  // Includes the pause after a line, which runs on while the room is closed.
    TimerInstance alertTimer;
};
REGISTER_SCREEN(ChatRoomView);

// ---- showing --------------------------------------------------------------------------------------------------------

void ChatRoomView::OnShow() {
    // Raised here and lowered by the subscription's function, so no way of leaving the room has to
    // take care of it.
    Service<DataHelper>().isMuteTouch = true;
    showing.Add(Subscription([] { Service<DataHelper>().isMuteTouch = false; }));
    showing.Listen(EventManager::Of(OutGameSignal::Event_ChatRoomWorldNewMsg), {this, &ChatRoomView::OnWorldNewMsg});
    showing.Listen(EventManager::Of(OutGameSignal::Event_ChatRoomPrivateNewMsg),
                   {this, &ChatRoomView::OnPrivateNewMsg});
    // These two redraw outright, even if the player is reading further up; only new lines go
    // through the marker.
    showing.Listen(chat.ready, {this, &ViewBase::Redraw});
    showing.Listen(EventManager::Of(OutGameSignal::Event_ChatRoomClear), {this, &ViewBase::Redraw});
    HideForbidBubble();
}

// A countdown left running would still call Hide later. Closing the keypad resets channelViewOpen
// for the next showing.
void ChatRoomView::OnHide() {
    alertTimer.Stop();
    OnClickChannelViewClose();
    Lobby::RefreshTab(MainTabIndex::Battle);
}

// Peels off one layer per press: first the keypad, then the forbid bubble, and only then the room
// itself.
void ChatRoomView::Back() {
    if (channelViewOpen) return OnClickChannelViewClose();
    forbidWrapObj.ActiveSelf() ? HideForbidBubble() : Hide();
}

void ChatRoomView::OnOpen(const Param& param) {
    // Called for an ordinary opening too, because it also resets the frame and the input that the
    // last showing left behind.
    ShowAlert(param.CountDown > 0 && !param.Code.empty());
    if (param.PrivateTalkId != 0) showing.Start(OnClickPrivateTalk(param.PrivateTalkId));
}

// While a friend room waits, the sheet covers the tab bar, so that the player can't wander off.
void ChatRoomView::ShowAlert(bool isOn) {
    // Restored first, so that an opening without an invitation undoes the full-size frame of an
    // earlier one.
    sheet.SetFrame(aboveTabBar);
    if (isOn) sheet.SetFrame({.anchorMin = {0, 0}, .anchorMax = {1, 1}});
    alertObj.Show(isOn);
    // Without an invitation this empties the field, so an unsent draft doesn't survive a new
    // opening.
    inputField.SetText(isOn ? Data.Code : "");
    if (!isOn) return alertTimer.Stop();
    // The end is a point in time, not a duration: with a CountDown of 45 it lies 45 seconds from
    // now. The first callback updates the label, the second closes the room.
    alertTimer.Start(ResetCalculator::Now() + TimeSpan::Seconds(Data.CountDown), {this, &ChatRoomView::ShowAlertTime},
                     {static_cast<ViewBase*>(this), &ViewBase::Hide});
}

// ---- drawing --------------------------------------------------------------------------------------------------------

void ChatRoomView::OnRefresh(const Param&) {
    // The enum's integer value doubles as the index of the tab's content, so the order of
    // chatContents must match it.
    chatContents.Only(static_cast<int>(currentNavIndex));
    // The redraw brings in the lines that the markers stood for. Code that must keep the reader's
    // place therefore goes through Announce and doesn't call Redraw directly.
    worldMoreMsg.node.Show(false);
    privateMoreMsg.node.Show(false);
    sendBtn.Refresh({.OnClick = {this, &ChatRoomView::SendChatMsg}});
    forbidBtnView.Refresh({.OnClick = {this, &ChatRoomView::ShowForbidPopup}});
    (currentNavIndex == World ? privateScrollContainer : worldScrollContainer).ShowNewest({});  // Hides it.
    currentNavIndex == World ? RefreshWorld() : RefreshPrivate();
    // Comes last, after the open tab's own refresh has updated the red dot state.
    RefreshNav();
}

// Touches neither message list, so the handlers of new lines can call it without moving a reader
// who has scrolled up.
void ChatRoomView::RefreshNav() {
    navItems.Fill(std::array{World, Private},
                  [this](ChatRoomContentType tab) { return ChatRoomNavItemParam{currentNavIndex, tab}; });
}

// Drawing the world tab counts as reading it and cancels its red dot, so this may run only while
// that tab is open. OnRefresh sees to that.
void ChatRoomView::RefreshWorld() {
    Reddot::CancelWorldMessageRedDot();
    channelInActiveText.Say("chat_channel", OutGameClient::Role().chatChannel);
    std::vector<ChatRoomMsgParam> lines;
    // The size is read before the push, so the lines are numbered 0, 1, 2 and so on. Each line's
    // action is bound to its sender, with whom it opens a private talk.
    for (const ChatRoomMsg& line : chat.Lines().worldMsgList)
        lines.push_back(
            {line, static_cast<int>(lines.size()), {this, &ChatRoomView::OnClickPrivateTalk, line.msg.from.id}});
    worldScrollContainer.ShowNewest(lines);
}

void ChatRoomView::RefreshPrivate() {
    int64_t partner = chat.Lines().currentPrivateId;
    std::vector<ChatRoomMsgParam> lines;
    for (const ChatRoomMsg& line : chat.Lines().Conversation(partner))
        lines.push_back({line, static_cast<int>(lines.size())});
    privateScrollContainer.ShowNewest(lines);
    privateEmpty.Show(lines.empty());
    // An empty list has two possible reasons: nothing has been said to this partner yet, or the
    // selected id isn't a partner, as after an eviction.
    privateEmptyText.Say(chat.Lines().IsPartner(partner) ? "chat_no_lines" : "chat_no_partner");
    // Marks the conversation as read up to its last line. Without lines there is no last id to
    // store.
    if (!lines.empty()) Reddot::SetPeerChatMaxId(partner, chat.Lines().LastMessageId(partner));
    RefreshPrivateUsers();
}

void ChatRoomView::RefreshPrivateUsers() {
    std::vector<ChatRoomPrivateUserParam> places;
    for (const GDSimpleRole& user : chat.Lines().privateUserList) {
        places.push_back({.user = user,
                          .isTarget = user.roleId == chat.Lines().currentPrivateId,
                          .isForbid = ChatRoomCtr::IsShielded(user.roleId),
                          .OnClick = {this, &ChatRoomView::OnChoicePrivateUser, user.roleId},
                          .ShowForbidBubble = {this, &ChatRoomView::ShowForbidBubble}});
    }
    // Pads the list with default entries, which have no click actions, so that each view gets a
    // param and none keeps an earlier user.
    places.resize(ChatLog::MaxPartners);
    // Numbered after the padding, so that empty places get a number too. Counting starts at 1.
    for (int number = 0; auto& place : places) place.currentIndex = ++number;
    privateUserViews.Fill(places);
}

// ---- new lines ------------------------------------------------------------------------------------------------------

void ChatRoomView::OnWorldNewMsg() {
    // Done on either tab. On the private tab nothing more is needed, as the log keeps the line
    // until the world tab is drawn again.
    RefreshNav();
    if (currentNavIndex == World) Announce(worldScrollContainer, worldMoreMsg);
}

void ChatRoomView::OnPrivateNewMsg() {
    RefreshNav();
    if (currentNavIndex != Private) return;
    RefreshPrivateUsers();
    // A line of another partner leaves the reader's place alone, unless it evicted the selected one.
    int64_t partner = chat.Lines().currentPrivateId;
    // With the selected partner gone there is no place to keep, and a list that follows new lines
    // may jump. Otherwise Announce can only raise the marker, since FollowsNewLines was just found
    // false.
    if (!chat.Lines().IsPartner(partner) || privateScrollContainer.FollowsNewLines())
        Redraw();
    else if (Reddot::ChatPeerByRoleId(partner))
        Announce(privateScrollContainer, privateMoreMsg);
}

// Shows the new line, or only a marker if the player is reading further up.
void ChatRoomView::Announce(const ChatRoomMsgLoopContainer& list, Animator& marker) {
    if (list.FollowsNewLines()) return Redraw();
    marker.node.Show();
    marker.Play("Show");
}

void ChatRoomView::OnWorldScrollValueChange(float, float y) {
    // Reads the pending id and resets it to -1 in one step, so that a run of scroll events emits
    // the signal once and not on each movement.
    if (std::exchange(Service<DataHelper>().privateTalkId, -1) != -1)
        EventManager::emit(OutGameSignal::Event_ChatRoomPrivateTalk);
    CatchUp(worldMoreMsg, y);
}

void ChatRoomView::CatchUp(const Animator& marker, float position) {
    // Without the marker check, each scroll event at the end would cause a redraw.
    if (marker.node.ActiveSelf() && ChatRoomMsgLoopContainer::IsAtEnd(position)) Redraw();
}

// ---- the channel keypad ---------------------------------------------------------------------------------------------

void ChatRoomView::OnClickChannelViewOpen() {
    // A second click on the opener closes the keypad, so the operation works as a toggle.
    if (channelViewOpen) return OnClickChannelViewClose();
    channelViewOpen = true;
    channelActiveText.SetText("");
    channelAni.Play("Show");
}

void ChatRoomView::OnClickChannelViewClose() {
    // The exchange makes repeated calls harmless: OnHide and the tab click call this without
    // asking whether the keypad is open.
    if (std::exchange(channelViewOpen, false)) channelAni.Play("Hide");
}

void ChatRoomView::OnClickChannelViewDelete() {
    const std::string& entry = channelActiveText.Text();
    // On an empty entry, size() - 1 would wrap around, hence the check. "42" becomes "4".
    if (!entry.empty()) channelActiveText.SetText(entry.substr(0, entry.size() - 1));
}

Task<> ChatRoomView::OnClickChannelViewConfirm() {
    auto channel = ParseNumber<int64_t>(channelActiveText.Text());
    // An entry that doesn't parse gives an empty optional, which equals no channel, so it falls
    // through to the toast below. Confirming the present channel does nothing and leaves the
    // keypad open.
    if (channel == OutGameClient::Role().chatChannel) co_return;
    // 99 still passes, 100 doesn't. The empty optional must be tested first, before it is
    // dereferenced.
    if (!channel || *channel > LastChannel) co_return ShowToast("popup_chat_tips_6");
    // If the change fails, the keypad stays open with its entry.
    if (!co_await showing.During(chat.ChangeRoom(*channel))) co_return;
    OnClickChannelViewClose();
    Redraw();
}

// ---- talking --------------------------------------------------------------------------------------------------------

void ChatRoomView::OnChatRoomNavClick(int tab) {
    // Also the way OnClickPrivateTalk reaches the private tab. The cast is unchecked, so the nav
    // buttons must pass values of the enum.
    currentNavIndex = static_cast<ChatRoomContentType>(tab);
    if (currentNavIndex == Private) OnClickChannelViewClose();
    Redraw();
}

void ChatRoomView::SendChatMsg() {
    inputField.Focus();  // The player may type on, also after a click on the button.
    // `sending` stays unfinished through the request and the ChatPause after it, so this one check
    // prevents overlapping lines and also spaces them out.
    if (sending && !sending.Finished()) return ShowToast("popup_chat_tips_2");
    if (inputField.Text().empty()) return ShowToast("popup_chat_tips_11");
    // The selected partner may have been evicted, or nobody was chosen yet; either way the line
    // would have no recipient.
    if (currentNavIndex == Private && !chat.Lines().IsPartner(chat.Lines().currentPrivateId))
        return ShowToast("chat_partner_gone");
    // The task is kept for the check above and detached so that closing the room doesn't cut off
    // the line.
    sending = Deliver(inputField.Text());
    sending.Detach();
}

// The recipient is chosen before the first wait: the player may switch tabs while the line is on its way.
Task<> ChatRoomView::Deliver(std::string content) {
    const ChatRoomContentType tab = currentNavIndex;
    const int64_t partner = chat.Lines().currentPrivateId;
    inputField.SetText("");  // The player may type the next line at once.
    bool sent = co_await (tab == Private ? chat.SendPrivateMsg(partner, content)
                                         : chat.SendWordMsg(OutGameClient::Role().chatChannel, content));
    // Puts a failed line back in front of what was typed meanwhile: "good" that failed and "bye"
    // typed since give "goodbye".
    if (!sent) inputField.SetText(content + inputField.Text());
    if (sent && tab == Private) co_await chat.ChangeUserToFront(partner);
    if (sent && tab == currentNavIndex) Redraw();  // Shows the line even if the player was reading further up.
    // Reached after a failure too, so a retry has to wait just as long.
    co_await Delay(ChatPause);
}

Task<> ChatRoomView::OnClickPrivateTalk(int64_t roleId) {
    const ChatLog& log = chat.Lines();
    // Both are taken before anything changes: AddPartner alters the list, and the wait below ends
    // the loading.
    const bool isNew = !log.IsPartner(roleId), isLoading = !chat.IsReady();
    auto select = [=, this] {
        chat.ChangeCurrentPrivate(roleId);
        OnChatRoomNavClick(static_cast<int>(Private));
    };
    if (isLoading) {  // As straight after a battle. Once loaded, the chat adds the selected partner itself.
        select();
        co_await showing.During(Until([this] { return chat.IsReady(); }));
    }
    // Asked only after the wait, because the loaded list decides whether there is room.
    if (!chat.CanAddPartner(roleId)) co_return ShowToast("popup_chat_tips_3");
    Task<bool> adding = chat.AddPartner(roleId);  // Takes the place at once.
    if (isNew) {
        // `log` refers to the live log, so the new partner is already counted. The min keeps the
        // unsigned subtraction from wrapping if the list is ever longer than MaxPartners.
        size_t free = ChatLog::MaxPartners - std::min(log.privateRoleIds.size(), ChatLog::MaxPartners);
        Toast::Show(LocalizationManager::GetText("popup_chat_tips_1", free, ChatLog::MaxPartners));
    }
    // Selected after adding, so that the redraw finds the partner. In the loading case this was
    // done before the wait, and doing it again would pull back a player who has changed tabs
    // since.
    if (!isLoading) select();
    co_await showing.During(adding);
    Redraw();  // With their name.
}

void ChatRoomView::OnChoicePrivateUser(int64_t roleId) {
    chat.ChangeCurrentPrivate(roleId);
    Redraw();
}

void ChatRoomView::ShowForbidBubble(Vec2 world) {
    forbidWrapObj.Show();
    // The world point is first converted to the wrap's coordinates, in which the offset is added.
    forbidBubbleObj.SetPosition(forbidWrapObj.ToLocal(world) + forbidBubbleOffset);
}

Task<> ChatRoomView::ShowForbidPopup() {
    HideForbidBubble();
    // Remembered before the question, as a new line or a click may change the selection while the
    // popup waits for its answer.
    int64_t partner = chat.Lines().currentPrivateId;
    if (!co_await SystemPopup::YesNoWait("popup_mute_title_1", "popup_mute_des_1")) co_return;
    if (partner == 0) co_return ShowToast("chat_partner_gone");
    if (co_await Controller::BlockUntilAnswered(chat.Shield(partner))) Redraw();
}

// ---- examples -------------------------------------------------------------------------------------------------------

static ChatRoomParam Connected(ChatRoomParam param) {
    ChatRoomCtr::Instance().SetLobbyHooks();
    ChatRoomCtr::Instance().Initialize();
    return param;
}
SCREEN_EXAMPLE(ChatRoomView, World) { return Connected({}); }
// Needs a role with at least one entry in its roleList.
SCREEN_EXAMPLE(ChatRoomView, Private) {
    return Connected({.PrivateTalkId = OutGameClient::Role().chatInfo.roleList.at(0)});
}
// Sets both fields, as ShowAlert's countdown needs a positive CountDown and a Code.
SCREEN_EXAMPLE(ChatRoomView, Invitation) { return Connected({.CountDown = 45, .Code = "[普通]4821"}); }
