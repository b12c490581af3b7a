/*
 * Lists the player's mails and notices on two tabs, and lets the player open, claim and delete
 * them. The list itself is held by OutGameClient; the page filters it by category, puts finished
 * mails last and gives each row a copy of its mail with callbacks into the page. The popups opened
 * from a row work on copies too and report a change on the server through OnFresh, which makes the
 * page reload. A reload draws the held list at once and again after the server's answer, while a
 * claim made on the page draws only after it.
 */
#include "Screens/Social/MailPopup.h"

#include "Data/Tables/Players.h"
#include "Engine/Numbers.h"
#include "Framework/Extensions.h"
#include "Framework/Signals.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/LoopScrollView.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/Mail.h"
#include "OutGame/OutGameClient.h"
#include "Protocol/MailCategory.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/ItemView.h"
#include "Screens/Lobby/LobbyMenuPopup.h"

using Controller::Mail;

namespace {

// Relies on the order of RMailState: each state declared before `read` counts as unread.
bool IsUnread(const RMailUserMail& mail) { return mail.state < RMailState::read; }
// A notice is never claimable here, whatever CanReceiveMail says about it.
bool IsClaimable(const RMailUserMail& mail) { return mail.category == MailCategory && mail.CanReceiveMail(); }

// True if the player has nothing left to do with the mail. Such mails are dimmed and listed last.
bool HasMask(const RMailUserMail& mail) { return !IsUnread(mail) && !IsClaimable(mail); }

// Attachments whose type or id isn't a number are left out.
std::vector<ItemResourceViewParam> AttachmentsOf(const RMailUserMail& mail) {
    // An empty text counts as 0 and not as an error; the example mails below depend on this, as
    // they give a type but no id. Both branches convert to std::optional<int>.
    auto number = [](const std::string& text) { return text.empty() ? 0 : ParseNumber<int>(text); };
    std::vector<ItemResourceViewParam> cards;
    for (const RMailAttachment& attachment : mail.attachments) {
        std::optional<int> type = number(attachment.type), id = number(attachment.id);
        // Tests whether both were parsed, not whether they differ from 0, so an id of 0 passes.
        // Saturate limits an amount too large for an int instead of letting it wrap.
        if (type && id) cards.push_back({.ItemParam = {*type, *id, Saturate<int>(attachment.num)}});
    }
    return cards;
}

// Expires in 23 hours, within the one day in which a row shows its countdown. Being `read`, it
// also keeps the popups' OnOpen from asking the server to mark it.
RMailUserMail ExampleMail(bool withAttachments) {
    DateTime now = ResetCalculator::Now();
    RMailUserMail mail{
        .title = "维护补偿",
        .content = "亲爱的守护者：\n\n久等了！营地已经修整完毕，栅栏也重新刷了漆。请收下这点心意，今晚也一起守住吧。",
        .createdAt = now.AddDays(-6).UnixMs(),
        .expireAt = (now + TimeSpan::Hours(23)).UnixMs(),
        .state = RMailState::read,
        .haveAttachments = withAttachments};
    if (withAttachments)
        mail.attachments = {{.type = "102", .num = 50}, {.type = "103", .num = 10}, {.type = "101", .num = 2000}};
    return mail;
}

}  // namespace

// Adds nothing to its base but a type of its own, by which it can be registered and named as a
// widget apart from the list in the detail popup.
class MailItemViewItemResourceLoopContainer final : public LoopScrollView<ItemResourceView> {};
REGISTER_SCREEN(MailItemViewItemResourceLoopContainer);

class MailDetailItemResourceLoopContainer final : public LoopScrollView<ItemResourceView> {};
REGISTER_SCREEN(MailDetailItemResourceLoopContainer);

// ---- one mail, opened -----------------------------------------------------------------------------------------------

struct MailDetailParam {
    RMailUserMail RMailItem;
    Action<> OnFresh;  // Called when the mail has changed on the server.
};
// Has the same fields as MailDetailParam but must remain a separate type: Open gets nothing but
// the param, so its type decides which popup appears.
struct NoticeParam {
    RMailUserMail RMailItem;
    Action<> OnFresh;
};

// What the popups of a mail and of a notice share: the text, marking it as read, and deleting it.
template <class TParam>
class OpenedMail : public Popup<TParam> {
  protected:
    WIDGET(Label, titleText);
    WIDGET(Label, contentText);
    WIDGET(ScrollArea, textArea);
    OPERATION(DeleteMail);

    // NoticePopup uses this as it stands; MailDetailPopup overrides it and calls it before drawing
    // its own parts.
    void OnRefresh(const TParam& param) override {
        titleText.SetText(param.RMailItem.title);
        contentText.SetText(param.RMailItem.content);
    }

  private:
    void OnOpen(const TParam& param) override {
        // Set on each opening, so that the scroll position of an earlier mail doesn't carry over.
        textArea.SetPosition({0, 1});
        // A mail already read needs no request. The task is detached, so closing the popup early
        // doesn't stop the marking.
        if (IsUnread(param.RMailItem)) MarkRead(param).Detach();
    }

    // Static and with its own copy of the param: by the time the server answers, the popup may be
    // closed or show another mail, so nothing here may depend on `this`.
    static Task<> MarkRead(TParam param) {
        if (co_await Mail::ChangeState(param.RMailItem.id)) param.OnFresh();
    }

    Task<> DeleteMail() {
        // Copied before the wait, because Data may hold another mail afterwards. `this->` is
        // required, as Data comes from a base class that depends on TParam.
        TParam deleted = this->Data;
        if (!co_await Mail::DeleteById(deleted.RMailItem.id)) co_return;
        // Hides the popup only if it still shows the deleted mail. The list is refreshed in either
        // case, through the callback of the copy.
        if (this->Data.RMailItem.id == deleted.RMailItem.id) this->Hide();
        deleted.OnFresh();
    }
};

class NoticePopup final : public OpenedMail<NoticeParam> {};
REGISTER_SCREEN(NoticePopup);

class MailDetailPopup final : public OpenedMail<MailDetailParam> {
    WIDGET(Label, timeText);
    WIDGET(Node, attachmentRoot);
    WIDGET(MailDetailItemResourceLoopContainer, attachments);
    WIDGET(Node, claimButton);
    WIDGET(Node, maskButton);
    WIDGET(Node, deleteButton);
    VALUE(float, normalTextHeight, 420);
    VALUE(float, longTextHeight, 640);  // Without attachments.
    OPERATION(Receive);

    void OnRefresh(const Param& param) override {
        const RMailUserMail& mail = param.RMailItem;
        OpenedMail::OnRefresh(param);
        // createdAt is in milliseconds and is shown in China's time, whatever zone the device is
        // set to.
        timeText.SetText(DateTime::FromUnixMs(mail.createdAt).ToChina().Text("yyyy/MM/dd HH:mm:ss"));
        textArea.node.SetHeight(mail.haveAttachments ? normalTextHeight : longTextHeight);
        attachmentRoot.Show(mail.haveAttachments);
        attachments.RefreshIf(mail.haveAttachments, AttachmentsOf(mail));
        // Needs no category test like the one in IsClaimable, since the page opens this popup for
        // mails only and sends notices to NoticePopup.
        claimButton.Show(mail.CanReceiveMail());
        maskButton.Show(mail.haveAttachments && mail.IsRewarded());
        deleteButton.Show(mail.CanDeleteMail());
    }

    Task<> Receive() {
        // Kept across the wait for the same reason as in DeleteMail: the answer belongs to this
        // mail, not to the one shown by then.
        Param claimed = Data;
        if (!co_await Mail::Receive(claimed.RMailItem.id)) co_return;
        // The popup draws from its own copy, which OnFresh doesn't touch. Without this change the
        // redraw would still treat the attachments as unclaimed.
        if (Data.RMailItem.id == claimed.RMailItem.id) Data.RMailItem.state = RMailState::attachmentGot;
        Redraw();
        claimed.OnFresh();
    }
};
REGISTER_SCREEN(MailDetailPopup);

// ---- a row of the list ----------------------------------------------------------------------------------------------

struct MailItemParam {
    RMailUserMail RMailItem;
    Action<int64_t> OnClickCheck;  // Claims the mail with this id.
    Action<const RMailUserMail&> OnClickShowDetail;
};

class MaillItemView final : public View<MailItemParam> {
    static constexpr int TitleLength = 13, ContentLength = 30;

    WIDGET(Label, titleText);
    WIDGET(Label, contentText);
    WIDGET(Image, actionImage);
    WIDGET(Label, actionText);
    WIDGET(Node, maskImage);
    WIDGET(Node, receivedText);
    WIDGET(CountDown, remainingTimeText);
    WIDGET(Node, reddot);
    WIDGET(Node, rewardedMark);
    WIDGET(Node, expiredMark);
    WIDGET(Node, mailBg);
    WIDGET(Node, noticeBg);
    WIDGET(MailItemViewItemResourceLoopContainer, attachments);
    OPERATION(HandleButtonClick);
    OPERATION(HandleBgClick);

    void OnRefresh(const Param& param) override {
        const RMailUserMail& mail = param.RMailItem;
        bool isMail = mail.category == MailCategory;
        mailBg.Show(isMail);
        noticeBg.Show(!isMail);
        titleText.SetText(TrimString(mail.title, TitleLength));
        std::string excerpt = TrimString(mail.content, ContentLength);
        // Makes the excerpt a single run of text. Replacing single bytes is harmless in UTF-8,
        // where a newline byte never occurs inside a longer character.
        std::ranges::replace(excerpt, '\n', ' ');
        contentText.SetText(excerpt);
        // The excerpt and the attachments take turns: a row shows one or the other.
        contentText.Show(!mail.haveAttachments);
        attachments.RefreshIf(mail.haveAttachments, AttachmentsOf(mail));

        // Look and text use the same test as HandleButtonClick, so the button does what it says.
        // Change the three together.
        actionImage.Load(IsClaimable(mail) ? "UI/Button/green" : "UI/Button/blue");
        actionText.Say(IsClaimable(mail) ? "mail_claim" : "mail_read");
        maskImage.Show(HasMask(mail));
        reddot.Show(IsUnread(mail));
        // Narrower than rewardedMark below, which follows IsRewarded alone: this text needs a
        // mail, not a notice, and one that has attachments.
        receivedText.Show(isMail && mail.haveAttachments && mail.IsRewarded());
        rewardedMark.Show(mail.IsRewarded());
        expiredMark.Show(mail.IsExpired());
        RefreshTimer(mail);
    }

    void OnOpen(const Param&) override { attachments.scrollRect.Refill(); }  // The row may have shown another mail.

    void RefreshTimer(const RMailUserMail& mail) {  // Only the last day is counted down.
        // With 23 hours left the timer runs, with 25 it stays hidden. An expired mail is ruled out
        // first, as its negative remainder would also pass the comparison.
        bool counts = !mail.IsExpired() && mail.GetExpired() - ResetCalculator::Now() <= TimeSpan::Days(1);
        remainingTimeText.Show(counts);
        // The redraw at the end lets an expired mail lose its timer and get its mark. Stopping
        // matters as well: a row is reused, and the timer of its former mail would go on running.
        if (counts)
            remainingTimeText.Start(mail.GetExpired(), {this, &MaillItemView::Redraw});
        else
            remainingTimeText.Stop();
    }

    // A mail with nothing to claim is opened instead, just as by a tap on the row's background.
    void HandleButtonClick() { IsClaimable(Data.RMailItem) ? Data.OnClickCheck(Data.RMailItem.id) : HandleBgClick(); }
    void HandleBgClick() { Data.OnClickShowDetail(Data.RMailItem); }
};
REGISTER_SCREEN(MaillItemView);

class MailItemLoopContainer final : public LoopScrollView<MaillItemView> {};
REGISTER_SCREEN(MailItemLoopContainer);

// ---- the page -------------------------------------------------------------------------------------------------------

class MailPopup final : public Page<MailParam> {
    static constexpr int MailTab = 0, NoticeTab = 1;
    static constexpr float SelectedTabWidth = 640, OtherTabWidth = 367;

    WIDGET(TopGoodsView, topGoodsView);
    WIDGET(TabStrip, tabs);
    WIDGET(Node, mailReddot);
    WIDGET(Node, noticeReddot);
    WIDGET(MailItemLoopContainer, mails);
    WIDGET(Node, noMailObj);
    WIDGET(Node, noNoticeObj);
    WIDGET(Label, descriptionText);
    WIDGET(ButtonView, receiveAllButton);
    WIDGET(ButtonView, deleteAllButton);
    OPERATION(OnClickTab);
    OPERATION(HandleClose);

    // An index other than MailTab counts as the notice tab.
    int64_t Category() const { return Data.CurrentTabIndex == MailTab ? MailCategory : NoticeCategory; }

    // Searches the client's whole list and not the drawn rows, so it can answer for the tab that
    // isn't open. Without a match, as in an empty list, it returns false, which locks the buttons
    // that depend on it.
    static bool Any(int64_t category, bool (RMailUserMail::*test)() const) {
        return std::ranges::any_of(OutGameClient::Instance().MailList, [&](const RMailUserMail& mail) {
            return mail.category == category && (mail.*test)();
        });
    }

    void OnShow() override {  // A new mail may arrive while the page is open.
        // Draws from the held list only; going through Reload would send another request for each
        // signal.
        showing.Listen(EventManager::Of(GlobalSignal::Event_Refresh_Main_Reddot), {this, &MailPopup::DrawMailbox});
    }

    // A refresh thus includes a request. Code that only needs to draw calls DrawMailbox.
    void OnRefresh(const Param&) override { Reload(); }

    // Shows the list that the client holds at once, and the server's when it has answered.
    void Reload() {
        // The check is needed because an opened mail may call back through OnFresh after the page
        // has closed.
        if (IsShow()) DrawMailbox();
        FetchMails();
    }

    // Without drawing first. After a claim, the client's list lacks the claimed mails, so the rows would jump.
    void FetchMails() {
        if (!IsShow()) return;
        // Started under `showing`, which ties the drawing after the wait to the page being open.
        showing.Start([this]() -> Task<> {
            co_await Mail::LoadMail();
            DrawMailbox();
        });
    }

    void DrawMailbox() {
        topGoodsView.Refresh({{ItemType::Stamina, ItemType::Gold, ItemType::Diamond}});
        std::vector<MailItemParam> rows;
        for (const RMailUserMail& mail : OutGameClient::Instance().MailList) {
            if (mail.category == Category())
                rows.push_back({mail, {this, &MailPopup::HandleClickCheck}, {this, &MailPopup::HandleShowDetail}});
        }
        // Stable, so both groups keep the order of the client's list: A finished, B unread, C
        // finished, D claimable becomes B, D, A, C.
        std::ranges::stable_partition(rows, [](const MailItemParam& row) { return !HasMask(row.RMailItem); });
        mails.Refresh(rows);

        int tab = Data.CurrentTabIndex;
        noMailObj.Show(rows.empty() && tab == MailTab);
        noNoticeObj.Show(rows.empty() && tab == NoticeTab);
        // Silent because the selection follows from the param here; reported as a click, it would
        // lead back into OnClickTab.
        tabs.SelectSilently(tab);
        for (int i : {MailTab, NoticeTab})
            tabs.node.Child(static_cast<size_t>(i)).SetWidth(i == tab ? SelectedTabWidth : OtherTabWidth);

        // Computed for the mails whichever tab is open, since the red dot on the mail tab needs it
        // too.
        bool canReceive = Any(MailCategory, &RMailUserMail::CanReceiveMail);
        receiveAllButton.RefreshIf(
            tab == MailTab,
            {.IsLock = !canReceive, .OnClick = {this, &MailPopup::OnClickReceiveAll}, .UseColockLock = true});
        // Unlike the claim button, this one is present on both tabs and its lock depends on the
        // category of the open one.
        deleteAllButton.Refresh({.IsLock = !Any(Category(), &RMailUserMail::CanDeleteMail),
                                 .OnClick = {this, &MailPopup::OnClickDeleteAll},
                                 .UseColockLock = true});
        // Something left to claim keeps the dot lit, even if no mail is new.
        mailReddot.Show(canReceive || Any(MailCategory, &RMailUserMail::IsNewMail));
        noticeReddot.Show(Any(NoticeCategory, &RMailUserMail::IsNewMail));
        descriptionText.Say("popup_mail_description", Table::UserConfig::Get().MailHideDays);
    }

    void OnClickTab(int index) {
        Edit([index](Param& param) { param.CurrentTabIndex = index; });
        mails.scrollRect.Refill();  // The other tab begins at its first mail.
    }

    // The back action has to take the same way as the close button, or the player would miss the
    // lobby menu that follows.
    void Back() override { HandleClose(); }
    void HandleClose() {
        Hide();
        Open(LobbyMenuParam{}).Detach();
    }

    void HandleShowDetail(const RMailUserMail& mail) {
        if (mail.category == MailCategory)
            Open(MailDetailParam{mail, {this, &MailPopup::Reload}}).Detach();
        else
            Open(NoticeParam{mail, {this, &MailPopup::Reload}}).Detach();
    }

    Task<> HandleClickCheck(int64_t mailId) {
        // A failed claim leaves the rows as they are.
        if (co_await Mail::Receive(mailId)) FetchMails();
    }

    Task<> OnClickReceiveAll() {
        // Skips the request if the held list has nothing to claim, but fetches in any case, so
        // that an outdated list gets corrected.
        if (Any(Category(), &RMailUserMail::CanReceiveMail)) co_await Mail::ReceiveAll(Category());
        FetchMails();
    }

    Task<> OnClickDeleteAll() {
        // Deletes within the open tab's category only. The page reloads whatever the answer was.
        co_await Mail::DeleteAll(Category());
        Reload();
    }
};
REGISTER_SCREEN(MailPopup);

// ---- examples -------------------------------------------------------------------------------------------------------

SCREEN_EXAMPLE(MailPopup, Mails) { return {}; }
// 1 is NoticeTab, which is private to MailPopup and can't be named here.
SCREEN_EXAMPLE(MailPopup, Notices) { return {.CurrentTabIndex = 1}; }
// This and the next example cover both layouts of the popup: the shorter text area above
// attachments, and the longer one without them.
SCREEN_EXAMPLE(MailDetailPopup, Gifts) { return {.RMailItem = ExampleMail(true)}; }
SCREEN_EXAMPLE(MailDetailPopup, Letter) { return {.RMailItem = ExampleMail(false)}; }
SCREEN_EXAMPLE(NoticePopup, Notice) { return {.RMailItem = ExampleMail(false)}; }
SCREEN_EXAMPLE(MaillItemView, MailItemView) { return {.RMailItem = ExampleMail(true)}; }
// Pairs a row that shows attachments with one that shows its excerpt.
SCREEN_EXAMPLE(MailItemLoopContainer, Filled) {
    return {{.RMailItem = ExampleMail(true)}, {.RMailItem = ExampleMail(false)}};
}
SCREEN_EXAMPLE(MailItemViewItemResourceLoopContainer, Filled) { return AttachmentsOf(ExampleMail(true)); }
SCREEN_EXAMPLE(MailDetailItemResourceLoopContainer, Filled) { return AttachmentsOf(ExampleMail(true)); }
SCREEN_EXAMPLE(ItemResourceView, MailItemViewItemResourceView) { return ItemResourceViewParam::Example(); }
SCREEN_EXAMPLE(ItemResourceView, MailDetailItemResourceView) { return ItemResourceViewParam::Example(); }
