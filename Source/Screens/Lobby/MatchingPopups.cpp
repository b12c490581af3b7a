/*
 * Leads the player into a battle for two. The choice popup opens either the random search or the
 * friend room. Both of these run their waits in a Scope, so hiding them ends the waits first and
 * only then cancels a session that is still connecting. In the friend room, taps and finished
 * requests go to the FriendRoom object, which answers with a Next step; Perform redraws the panels
 * and carries that step out. The same object supplies the code for the labels, the cards and the
 * chat.
 */
#include "Screens/Lobby/MatchingPopups.h"

#include "Battle/Rules/BattleReports.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Quests.h"
#include "Engine/Device.h"
#include "Engine/Ui/LastTap.h"
#include "Engine/Ui/TextInput.h"
#include "Framework/Settings.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/Controller/Requests.h"
#include "OutGame/EventLogger.h"
#include "OutGame/LobbyHooks.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "OutGame/ShareToNewPlayerManager.h"
#include "Platform/Platform.h"
#include "Screens/Activities/StaminaPopup.h"
#include "Screens/Common/CurrencyEffect.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/ProfileView.h"
#include "Screens/Common/ScreenOf.h"
#include "Screens/Lobby/FriendRoom.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Lobby/MainTabView.h"
#include "Screens/Social/ChatRoomView.h"
#include "Session/SessionLauncher.h"

using Mode = MatchingParam::EType;

static constexpr int NormalGroup = static_cast<int>(EWaveGroup::Normal), HardGroup = static_cast<int>(EWaveGroup::Hard);

static int WaveGroup() { return OutGameClient::Role().currentWaveGroup; }

static std::string WaveGroupText() {
    // Only these two groups have a text, under a key built from the number: a group with the value
    // 2 would look up "mode_2". Any other value shows "x".
    if (WaveGroup() != NormalGroup && WaveGroup() != HardGroup) return "x";
    return LocalizationManager::GetText(Format("mode_{0}", WaveGroup()));
}

static void ShowToast(std::string_view key) { Toast::Show(LocalizationManager::GetText(key)); }

// Gives up a session that still waits for its partner. Entering the battle hides the popups too, and must not end it.
static void TryCancelMatching() {
    GameSession* session = GameSession::Current();
    if (!session || session->GetGameState() != GameSession::State::Connect) return;
    // The name is read before Cancel, because the session may not be there to ask afterwards. It
    // stays empty for a session that is not custom, and then there is no name to release below.
    std::string room = session->Config().IsCustom() ? session->Runner().Session().name : "";
    MatchingHelper::Cancel();
    if (!room.empty()) BattleReports::UnSetRoomName(room);
}

// ---- random matching ------------------------------------------------------------------------------------------------

class RandomMatchingPopup final : public Popup<RandomMatchingParam> {
    WIDGET(Label, waveGroupText);
    WIDGET(ProfileView, profileView);
    OPERATION(OnClickCancel);
    // Holds the running search, so that hiding the popup can stop it.
    Scope searching;

    bool CanBack() const override { return false; }
    void OnClickCancel() { Hide(); }

    void OnRefresh(const Param&) override {
        waveGroupText.SetText(WaveGroupText());
        profileView.Refresh(ProfileParam::Mine());
    }

    void OnAfterShow() override { searching.Start(Search()); }

    void OnBeforeHide() override {
        // The search must end before the session is cancelled. Otherwise Search would see the
        // session disappear, show the failure message and hide the popup a second time.
        searching.End();
        TryCancelMatching();
    }

    Task<> Search() {
        // The start returns no result. If a session exists afterwards, the wait below lasts until
        // it is gone; if none came about, the wait ends and the failure is shown.
        co_await StartSession();
        // A wider search replaces the session within one frame, so no session means that the search has failed.
        co_await Until([] { return !GameSession::Current(); });
        ShowToast("system_popup_matching_canceled");
        Hide();
    }

    Task<> StartSession() {
        // This switch is asked first, so it also wins over the tutorial. It keeps the player's own
        // wave group, while the tutorial below always plays the normal one.
        if (PlatformController::CheckSwitch("match_ai")) co_return MatchingHelper::PlayTutorialAI(WaveGroup());
        if (Data.IsTutorial) {
            co_await Delay(GameMs(100));
            co_return MatchingHelper::PlayTutorialAI(NormalGroup);
        }
        // Only a full relay goes on to the computer. After any other reason, success included, the
        // wait in Search decides what happens.
        if (co_await MatchingHelper::PlayCoOp(WaveGroup()) != ShutdownReason::MaxUsers) co_return;
        Log::Info("the relay is full, so the computer is the partner");
        MatchingHelper::PlayTutorialAI(WaveGroup());
    }
};
REGISTER_SCREEN(RandomMatchingPopup);

// ---- the battle start popup -----------------------------------------------------------------------------------------

// One of the day's invitation rewards.
struct MatchingStartUserParam {
    enum class UserType { None, Done, Waiting };  // Not earned yet, claimed, or ready to be claimed.
    // Must be set before the view is refreshed, which reads the row without a check.
    const Table::InviteReward* tableData = nullptr;
    UserType userType{};
    Action<> OnClick;   // Called after a claim.
    Action<> OnInvite;  // Called by a tap on a reward that is not earned yet.

    static MatchingStartUserParam Example() {
        return {.tableData = &Table::InviteReward::Items().front(), .userType = UserType::Waiting};
    }
};

// One reward in the choice popup. The state decides what a tap does: it invites, claims, or does
// nothing once the reward is claimed.
class MatchingStartUser final : public View<MatchingStartUserParam> {
    using enum Param::UserType;

    WIDGET(Label, countText);
    WIDGET(Image, iconImage);
    WIDGET(Animator, anim);
    OPERATION(OnClickEvent);

    void OnRefresh(const Param& param) override {
        FixedReward reward = param.tableData->Reward_1.GetFixedReward();
        iconImage.Load(ItemParam::ToItem(reward).IconPath());
        countText.Set("+{0}", reward.Count);
        // The same view is refreshed again after a claim, so the animator is reset before it gets
        // the state that fits the new data.
        anim.Rebind();
        anim.Play(param.userType == Waiting ? "InviteUsersMatchStart@Wating"
                  : param.userType == Done  ? "InviteUsersMatchStart@Done"
                                            : "InviteUsersMatchStart@None");
        // Advancing by no time applies the state now, so the old look does not stay for another
        // frame.
        anim.Advance(0);
    }

    Task<> OnClickEvent() {
        if (Data.userType == None) Data.OnInvite();
        // An unearned reward has called OnInvite by now and stops here, as does a claimed one.
        // Only Waiting goes on to the request.
        if (Data.userType != Waiting) co_return;
        // Refers to the table row and not to Data, so a redraw during the waits below cannot
        // change which reward flies.
        const Table::InviteReward& row = *Data.tableData;
        if (!co_await Controller::RequestRewards(Role_ClaimInviteReward{row.Id})) co_return;
        anim.Play("InviteUsersMatchStart@Get");
        SoundController::Play("outgame_quest_thumb", {.Volume = 0.5f});
        co_await CurrencyEffect::Fly(row.Reward_1.GetFixedReward());
        if (TopGoodsView* goods = Lobby::TopGoods()) goods->Redraw();
        // Comes last because the choice popup passes its Redraw here. That refreshes this view and
        // would cut off the "Get" animation if it ran earlier.
        Data.OnClick();
    }
};
REGISTER_SCREEN(MatchingStartUser);

// The choice between quick start, a friend room and an invitation. isCreateSubOpen is the one
// state behind the sub-panel: while it is set, the three main buttons are locked and their
// handlers ignore taps.
class MatchingStartPopup final : public Popup<MatchingStartParam> {
    using Self = MatchingStartPopup;

    WIDGET(Label, waveGroupText);
    WIDGET(ButtonView, quickStartBtn);
    WIDGET(ButtonView, createBtn);  // Opens the sub-panel, which has the next two.
    WIDGET(ButtonView, createSubBtn);
    WIDGET(ButtonView, joinBtn);
    WIDGET(ButtonView, inviteBtn);
    WIDGET(Node, createSubPanel);
    WIDGET(Animator, subAni);
    WIDGETS(MatchingStartUser, users, 3);
    OPERATION(CloseSubPanel);
    bool isCreateSubOpen = false;
    TimerInstance Timer;  // Runs to the reset of the invitation rewards.

    void OnRefresh(const Param&) override {
        // Runs before RefreshUsers reads the role's invitation state, so a redraw at the change of
        // day does not show the rewards as they were before the reset.
        OutGameClient::Role().ResetInviteReward();
        waveGroupText.SetText(WaveGroupText());
        OnRefreshBtmBtnGroup();
        RefreshUsers();
        // When the time comes, Redraw leads back to this method, which also starts the timer for
        // the following day.
        Timer.Start(ResetCalculator::NextDay(), {}, {this, &Self::Redraw});
    }

    void OnHide() override { CloseSubPanel(); }

    void OnAfterHide() override {
        Timer.Stop();
        // The popup may be gone before the "Hide" animation of the sub-panel reaches its callback,
        // so the panel is also switched off directly.
        createSubPanel.Show(false);
    }

    void OnRefreshBtmBtnGroup() {
        // The lock applies to the three main buttons. The two in the sub-panel need none, because
        // they are in view only while it is open.
        bool locked = isCreateSubOpen;
        quickStartBtn.Refresh(
            {.IsLock = locked, .CountText = StaminaCostText(), .OnClick = {this, &Self::OnClickQuickStart}});
        createBtn.Refresh(
            {.IsLock = locked, .CountText = StaminaCostText(), .OnClick = {this, &Self::OnClickCreateBtn}});
        inviteBtn.Refresh({.IsLock = locked, .OnClick = {this, &Self::OnClickinviteBtn}});
        createSubBtn.Refresh({.OnClick = {this, &Self::OpenMatchingPopup, Mode::Create}});
        joinBtn.Refresh({.OnClick = {this, &Self::OpenMatchingPopup, Mode::JoinInput}});
    }

    void RefreshUsers() {
        using enum MatchingStartUserParam::UserType;
        const GDRole& role = OutGameClient::Role();
        // The role is asked by position whether a reward is earned, but by row id whether it is
        // claimed. The counter therefore has to advance once for each row, in table order. A claim
        // outweighs the rest: an earned and claimed row is Done, not Waiting.
        int index = 0;
        users.Fill(Table::InviteReward::Items(), [&](const Table::InviteReward& row) {
            bool isEarned = role.IsInviteRewardFinish(index++);
            auto unclaimed = isEarned ? Waiting : None;
            return MatchingStartUserParam{.tableData = &row,
                                          .userType = role.IsInviteRewarded(row.Id) ? Done : unclaimed,
                                          .OnClick = {this, &Self::Redraw},
                                          .OnInvite = {this, &Self::OnClickinviteBtn}};
        });
    }

    void OnClickQuickStart() {
        // An open sub-panel stops the tap before the stamina gate is asked at all.
        if (isCreateSubOpen || !PassStaminaGate() || !IsRunning()) return;
        // The limit itself still counts as a beginner. With a BeginnerHelpLevel of 3, levels up to
        // 3 play with the computer, and level 4 does so only when a tutorial is due.
        bool isBeginner = OutGameClient::Role().lv <= Table::GameConfig::Get().BeginnerHelpLevel;
        Open(RandomMatchingParam{.IsTutorial = isBeginner || Service<BattleEntry>().isTutorialDue()}).Detach();
    }

    void OnClickCreateBtn() {
        // A second tap finds the flag already set and returns, so the opening animation does not
        // start over.
        if (std::exchange(isCreateSubOpen, true)) return;
        createSubPanel.Show();
        subAni.Restart("Show");
        subAni.Advance(0);
        // Has to follow the change of the flag, from which the buttons take their lock.
        OnRefreshBtmBtnGroup();
    }

    void CloseSubPanel() {
        // OnHide and OpenMatchingPopup call this without asking whether the panel is open, so a
        // closed panel must be left alone.
        if (!std::exchange(isCreateSubOpen, false)) return;
        // The callback reads the flag when the animation ends. If the player has opened the panel
        // again by then, it stays visible.
        subAni.Play("Hide", 0, false, [this] { createSubPanel.Show(isCreateSubOpen); });
        OnRefreshBtmBtnGroup();
    }

    void OnClickinviteBtn() {
        if (!isCreateSubOpen && !Service<LastTap>().IsStray()) OpenMatchingPopup(Mode::Invite);
    }

    void OpenMatchingPopup(Mode mode) {
        // Without enough stamina the sub-panel stays open, so the player can choose again after
        // returning.
        if (!PassStaminaGate()) return;
        if (IsRunning()) Open(MatchingParam{.CurrentType = mode}).Detach();
        CloseSubPanel();
    }
};
REGISTER_SCREEN(MatchingStartPopup);

SCREEN_EXAMPLE(MatchingStartPopup, Invited) {
    GDRole& role = OutGameClient::Role();
    // Comes before the values are set, so that it cannot undo them.
    role.ResetInviteReward();
    role.inviteInfo.inviteTimes = 2;
    role.inviteInfo.claimIds[Table::InviteReward::Items().front().Id] = 1;
    return {};
}

// ---- the friend room ------------------------------------------------------------------------------------------------

class MatchingPopup final : public Popup<MatchingParam> {
    using Next = FriendRoom::Next;

    void OnLoad() override;
    void OnShow() override;
    // OnShow has entered this mode already, but only to select the panel. Entering it again and
    // performing the answer is what starts a session.
    void OnAfterShow() override { SwitchPanel(Data.CurrentType); }
    void OnHide() override;
    void OnRefresh(const Param&) override;
    void OnUpdate() override;

    void Perform(Next next);
    void SwitchPanel(Mode mode) {
        Perform(room.Enter(mode));
        // Follows Perform, whose redraw first brings the input's panel into view.
        if (mode == Mode::JoinInput) joinInput.Focus();
    }
    Task<> CreateRoom();
    Task<> JoinRoom();
    Task<> SendCard(bool isTapped);
    Task<> SendFirstCard();
    Task<> SendTappedCard();
    void RefreshInput(const SessionInfo& session);
    Task<> CountDown();
    // Rounds up, so 59.2 seconds count as 60 and 0.2 as 1. The countdown therefore shows no zero
    // before the time is really over.
    int SecondsLeft() const { return ToWhole<int>(std::ceil((closesAt - Loop().RealTime()).value)); }

    void OnClickSelectCreate() { SwitchPanel(Mode::Create); }
    void OnClickSelectJoin() { SwitchPanel(Mode::JoinInput); }
    void OnClickJoin() { Perform(room.Join(joinInput.Text())); }
    void JoinOnLaunch(std::string code);
    void OnClickNumber(int digit) { SetCode(FriendRoom::WithDigit(joinInput.Text(), digit)); }
    void OnClickClear() { SetCode(""); }
    void SetCode(std::string code) {
        joinInput.SetText(code);
        joinInput.Focus();  // The player may go on with the keyboard.
    }
    void OnClickInvite();
    void OnClickCopy();
    Task<> GotoChatRoom();
    OPERATION(OnClickSelectCreate);
    OPERATION(OnClickSelectJoin);
    OPERATION(OnClickJoin);
    OPERATION(JoinOnLaunch);
    OPERATION(OnClickNumber);
    OPERATION(OnClickClear);
    OPERATION(OnClickCopy);
    OPERATION(GotoChatRoom);

    WIDGET(Node, selectRoot);
    WIDGET(Node, createRoot);
    WIDGET(Node, joinRoot);
    WIDGET(Node, joinInputRoot);
    WIDGET(Node, inviteRoot);
    WIDGET(Node, inviteTitleRoot);
    WIDGET(Node, joinTitleRoot);
    WIDGET(Node, createTitleRoot);
    WIDGET(Node, modeBg1);
    WIDGET(Node, modeBg2);
    WIDGET(Label, waveGroupText);
    WIDGETS(Label, staminaCostTexts, 1);

    WIDGET(Label, sessionNameText);
    WIDGET(Label, createCountDownText);
    WIDGET(ButtonView, inviteButton);
    WIDGET(Node, chatButton);

    WIDGET(Node, roomNumRoot);  // Shown while the invitation's room is being created, then waitFriendRoot.
    WIDGET(Node, waitFriendRoot);
    WIDGET(Label, inviteCodeText);
    WIDGET(Label, inviteCountDownText);
    WIDGET(Node, inviteCountDownAfterText);

    WIDGET(TextInput, joinInput);
    WIDGET(Node, joinBtnRoot);
    WIDGET(Node, joiningRoot);
    WIDGET(Label, joiningText);

    // Holds the mode, the code and the progress of joining or inviting. The popup reads them in
    // OnRefresh and keeps no copies.
    FriendRoom room;
    Scope session;  // The waits and subscriptions of the current room.
    // Set when CountDown starts. SecondsLeft has no meaning before that.
    RealSeconds closesAt;
    bool hadNotice = false;
};
REGISTER_SCREEN(MatchingPopup);

void MatchingPopup::OnLoad() {
    joinInput.accepts = [](std::string_view, std::string_view character) {
        // Compares bytes. A single digit passes, while a letter such as "é" begins with a byte
        // above "9" and is refused, as is a blank, which lies below "0".
        return character >= "0" && character <= "9";  // A pasted code may come with blanks.
    };
    // On the persistent canvas the popup outlives the lobby.
    life.Listen(EventManager::Of(GlobalSignal::Event_LobbyToGame), [this] {
        if (!IsShow()) return;
        // Leaves the room and ends its waits before the popup disappears. A session that has got
        // past connecting is not cancelled by this, so the battle goes on.
        OnHide();
        Show(false);
    });
}

void MatchingPopup::OnShow() {
    room.Enter(Data.CurrentType);  // Selects the panel. The session starts after the show animation.
    joinInput.SetText("");
}

void MatchingPopup::OnHide() {
    // The order matters: the room is left and its waits are ended before the session is cancelled.
    // Otherwise CreateRoom or JoinRoom could wake up with the cancelled result and report a
    // failure to a player who has just closed the popup.
    room.Leave();
    session.End();
    TryCancelMatching();
}

void MatchingPopup::OnRefresh(const Param&) {
    using enum Mode;
    Mode mode = room.CurrentMode();
    if (mode == None) return;  // The popup keeps its look while it fades.
    selectRoot.Show(mode == Select);
    createRoot.Show(mode == Create);
    joinRoot.Show(mode == Join);
    joinInputRoot.Show(mode == JoinInput);
    inviteRoot.Show(mode == Invite);
    inviteTitleRoot.Show(mode == Invite || mode == Select);
    joinTitleRoot.Show(mode == JoinInput);
    // In Join the host waits with a finished code, so it shares the title with Create. The guest's
    // title belongs to JoinInput.
    createTitleRoot.Show(mode == Join || mode == Create);

    modeBg1.Show(WaveGroup() != HardGroup);
    modeBg2.Show(WaveGroup() == HardGroup);
    waveGroupText.SetText(WaveGroupText());
    for (Label& cost : staminaCostTexts) cost.SetText(StaminaCostText());

    // The code is empty until the room exists, so it also tells which half of the invitation panel
    // to show.
    bool isReady = !room.Code().empty();
    sessionNameText.SetText(room.Code());
    inviteCodeText.SetText(room.Code());
    inviteButton.Refresh({.IsLock = room.IsCardSent(), .OnClick = {this, &MatchingPopup::OnClickInvite}});
    chatButton.Show(Service<LobbyHooks>().isChatReady());
    roomNumRoot.Show(!isReady);
    waitFriendRoot.Show(isReady);
    inviteCountDownAfterText.Show(isReady);
    // From the moment the room is ready, CountDown writes this label. Setting the hint only before
    // that keeps a redraw from replacing the seconds.
    if (!isReady) inviteCountDownText.Say("matching_invite_hint");

    joinBtnRoot.Show(!room.IsJoining());
    joiningRoot.Show(room.IsJoining());
}

void MatchingPopup::OnUpdate() {
    constexpr double SecondsPerDot = 0.3;
    if (!room.IsJoining()) return;
    // Gives 0 to 3 dots and starts again every 1.2 seconds. At 1.0 seconds the quotient is 3, for
    // three dots; at 1.25 it is 4, and the remainder leaves none.
    auto dots = static_cast<size_t>(Loop().RealTime().value / SecondsPerDot) % 4;
    joiningText.SetText(LocalizationManager::GetText("matching_joining") + std::string(dots, '.'));
}

// Carries out the room's answer. The redraw comes first, so the panel already matches the room's
// new state when a step sets the focus or shows a message. The requests and the card run in the
// session scope, and OnHide can stop them together.
void MatchingPopup::Perform(Next next) {
    Redraw();
    switch (next) {
        case Next::Nothing:
        case Next::ShowCode: return;
        case Next::CreateRoom: return session.Start(CreateRoom());
        case Next::JoinRoom: return session.Start(JoinRoom());
        case Next::SendCard: return session.Start(SendFirstCard());
        case Next::AskForCode: joinInput.Focus(); return ShowToast("popup_matching_join_description2");
        case Next::AskToWait: return ShowToast("toast_comming_soon");
        case Next::Close: return Hide();
    }
}

Task<> MatchingPopup::CreateRoom() {
    // The first room uses up the notice, even when it is a normal one that shows nothing.
    if (!std::exchange(hadNotice, true) && WaveGroup() != NormalGroup) ShowToast("popup_matching_noticewg");
    // Read before the wait, during which the room may change its mode.
    auto reportAs = room.CurrentMode() == Mode::Invite ? MatchingHelper::EType::Invite : MatchingHelper::EType{};
    // Subscribed before the request is made, because the session is joined while the request is
    // still being awaited.
    session.Listen(GameSession::OnGlobalJoinSession(), {this, &MatchingPopup::RefreshInput});
    ShutdownReason reason = co_await MatchingHelper::CraeteCoOp(WaveGroup(), Data.EndedBattle);
    MatchingHelper::HandleCoOpResult(reason, reportAs);
    Perform(room.Ended(reason == ShutdownReason::Ok));
}

void MatchingPopup::RefreshInput(const SessionInfo& info) {
    Next next = room.RoomReady(info.name);
    // The room does not want this session, so neither a countdown nor a card may start.
    if (next == Next::Nothing) return;
    session.Start(CountDown());
    // In a rematch the partner may have arrived already. With 2 of 2 players the code is shown and
    // no card is sent; with 1 of 2 the room's own answer stands.
    const bool isPartnerHere = info.players == info.maxPlayers;  // They need no card.
    Perform(isPartnerHere ? Next::ShowCode : next);
}

Task<> MatchingPopup::CountDown() {  // In real time, because a login may set the game's clock back.
    closesAt = Loop().RealTime() + RealSeconds(FriendRoom::WaitSeconds);
    while (SecondsLeft() > 0) {
        createCountDownText.Set("{0}s", SecondsLeft());
        inviteCountDownText.Set("{0}s", SecondsLeft());
        // Checking five times a second keeps the shown number at most about 0.2 seconds late.
        co_await Delay(RealMs(200));
    }
    // The room has the last word. If it answers Nothing, the popup stays open although the time
    // has run out.
    if (room.TimeUp() == Next::Nothing) co_return;
    ShowToast("matching_room_expired");
    Hide();
}

void MatchingPopup::JoinOnLaunch(std::string code) {
    // The code goes through the input field because JoinRoom reads it from there, just as it reads
    // a typed one.
    joinInput.SetText(std::move(code));
    OnClickJoin();
}

Task<> MatchingPopup::JoinRoom() {
    // The number of the wave group is put directly before the code: group 1 and code 4821 give
    // "14821". The same code typed in another group therefore names another room.
    std::string name = fmt::format("{}{}", WaveGroup(), joinInput.Text());
    ShutdownReason reason = co_await Blocker::Block(MatchingHelper::JoinCoOp(name, WaveGroup()), false);
    MatchingHelper::HandleCoOpFailedResult(reason);
    Perform(room.Ended(reason == ShutdownReason::Ok));
}

void MatchingPopup::OnClickInvite() {
    Next next = room.Invite();
    // A tapped card is not left to Perform, which would send it as the first card and tell the
    // room only of a refusal.
    next == Next::SendCard ? session.Start(SendTappedCard()) : Perform(next);
}

Task<> MatchingPopup::SendCard(bool isTapped) {
    using AppType = Vemmel::WXMicroAppType;
    // The flag affects only the logged event. The card itself is the same in both cases.
    EventLogger::ShareSender(isTapped ? "BattleCard" : "BattleCreate");
    std::string_view scene = Data.FromBattleReuslt ? "BattleEnd" : "BattleCard";
    return Platform::ShareMsg({.id = ShareToNewPlayerManager::GetShareIdFromWaveGroup(),
                               .title = Format(LocalizationManager::GetText("share_room_num"), room.Code()),
                               .query = ShareToNewPlayerManager::GetShareParamsWithRoomCode(room.Code(), scene),
                               .wechatId = Settings<PublisherSettings>().chatAccount,
                               .miniprogramType = PlatformController::IsProd ? AppType::Release : AppType::Experience});
}

// The card that goes out without a tap. Only a refusal is passed to the room, and the redraw then
// updates the invite button.
Task<> MatchingPopup::SendFirstCard() {
    if (co_await ShareToNewPlayerManager::Completes(SendCard(false))) co_return;
    room.CardRefused();
    Redraw();
}

Task<> MatchingPopup::SendTappedCard() {
    // A tapped card that is not completed changes nothing, so the button stays as it was and can
    // be tapped again.
    if (!co_await ShareToNewPlayerManager::Completes(SendCard(true))) co_return;
    room.CardSent();
    Redraw();
}

void MatchingPopup::OnClickCopy() {
    Service<Device>().SetClipboard(room.Code());
    ShowToast("popup_profile_copy_userid");
}

// The room keeps waiting, out of sight, while the player advertises it in the chat.
Task<> MatchingPopup::GotoChatRoom() {
    MainTabView* tab = Lobby::MainTab();
    if (!tab) co_return;
    auto scalePopups =
        [popups = std::array<Ref<ViewBase>, 2>{this, CanvasRoot::Popups().Find<MatchingStartPopup>()}](float scale) {
            // Each reference is tested on every call: the start popup may not have been found, and
            // either popup may be gone when the scale is restored.
            for (const Ref<ViewBase>& popup : popups) {
                if (popup) popup->node.SetScale(scale);
            }
        };
    Task<> chat = tab->OnClickChatRoomButton(SecondsLeft(), Format("[{0}]{1}", WaveGroupText(), room.Code()));
    // Scaling to zero keeps the popups open. Hiding this one would run OnHide, which leaves the
    // room and cancels its session.
    scalePopups(0);
    // Restores the scale however this coroutine ends, whether the chat returns, the room closes or
    // the wait is dropped.
    Subscription restore([scalePopups] { scalePopups(1); });
    try {
        co_await session.During(std::move(chat));
    } catch (const Cancelled&) {  // The room has closed first.
        ScreenOf<ChatRoomParam>().Hide();
    }
}

SCREEN_EXAMPLE(MatchingPopup, Select) { return {Mode::Select}; }
SCREEN_EXAMPLE(MatchingPopup, JoinInput) { return {Mode::JoinInput}; }
