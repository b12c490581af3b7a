/*
 * Sends and shows the chat lines of a battle, and draws the popup for a request between the
 * players. A ready-made line is sent as its text key, and ShowMessage turns the key back into text
 * or an emoji, so it appears in the reader's language. ShowMessage puts each accepted line into an
 * unused bubble, which sizes itself to its content, stays for a while and hides, and is then free
 * for another line.
 */
#include "Screens/Battle/BattleChat.h"

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Engine/Motion/Tween.h"
#include "Engine/Numbers.h"
#include "Engine/Utf8.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"

REGISTER_SCREEN(ChatPopup);
REGISTER_COMPONENT(InGameChatView);
REGISTER_COMPONENT(InGameChatGroupView);
REGISTER_SCREEN(PlayerRequestPopup);

BATTLE_EXAMPLE(PlayerRequestPopup, Asked) {
    return {.TableData = Table::PlayerRequest::Get(EPlayerRequest::FastSpeedMode)};
}
BATTLE_EXAMPLE(ChatPopup, Playing) { return {}; }

// ShowMessage compares these with a lowercased message, so they have to be lowercase themselves.
constexpr std::string_view QuickPrefix = "quick_message", EmojiPrefix = "emoji_";
constexpr int EmojiCount = 8;

// The same key labels the button, travels as the message and is looked up on arrival: index 2
// gives quick_message_2.
static std::string QuickKey(int index) { return fmt::format("{}_{}", QuickPrefix, index); }
static std::string EmojiKey(int index) { return fmt::format("{}{}", EmojiPrefix, index); }

// ---- sending --------------------------------------------------------------------------------------------------------

void ChatPopup::OnRefresh(const Param&) {
    // A button's place in its list is its index, so reordering the widgets changes which line each
    // one sends.
    auto fill = [this](const WidgetList<ButtonView>& buttons, auto key, void (ChatPopup::*click)(int)) {
        int index = 0;
        for (ButtonView& button : buttons) {
            button.Refresh({.TitleText = LocalizationManager::GetText(key(index)), .OnClick = {this, click, index}});
            ++index;
        }
    };
    fill(quickChatButtons, QuickKey, &ChatPopup::OnClickQuickChat);
    fill(quickEmojiButtons, EmojiKey, &ChatPopup::OnClickQuickEmoji);
}

void ChatPopup::OnClickQuickChat(int index) {
    Log::Info("[聊天] 点击快捷消息: {}", index);
    SendPreset(QuickKey(index));
}

void ChatPopup::OnClickQuickEmoji(int index) {
    Log::Info("[聊天] 点击快捷表情: {}", index);
    SendPreset(EmojiKey(index));
}

void ChatPopup::SendPreset(const std::string& line) {
    // Sends the key and not the translated text. Without a match nothing is sent, but the popup
    // still closes.
    if (auto* match = InGameController::Instance()) match->Rpc_InGameChat(PlayerContainer::LocalPlayer(), line);
    Hide();
}

void ChatPopup::OnChatDone() {
    auto* match = InGameController::Instance();
    if (match && !chatInput.Text().empty()) match->Try_Rpc_InGameChat(chatInput.Text()).Detach();
    // The field is emptied even if nothing was sent, and the popup stays open for another line.
    chatInput.SetText("");
}

// ---- a bubble -------------------------------------------------------------------------------------------------------

void InGameChatView::OnRefresh(const Param& param) {
    constexpr size_t LongestUnwrapped = 10;
    constexpr float WrapWidth = 330;
    bool isEmoji = param.EmojiIndex >= 0;
    Node::Frame frame = messageRoot.GetFrame();  // The partner's bubbles hang at the right.
    // Anchors and pivot move together to 0 or 1, so the bubble grows away from its own edge.
    frame.anchorMin.x = frame.anchorMax.x = frame.pivot.x = param.IsLocalPlayer ? 0 : 1;
    messageRoot.SetFrame(frame);
    emojiText.Show(isEmoji);
    messageText.Show(!isEmoji);
    if (isEmoji) return emojiText.Say(EmojiKey(param.EmojiIndex));
    messageText.SetText(param.Message, false);
    // Text of up to 10 UTF-16 units stays on one line at its natural width, while 11 units wrap at
    // 330. A character outside the basic plane counts as two.
    messageText.wrap = Utf8::Utf16Length(param.Message) > LongestUnwrapped;
    // Wrapping, width and height are set in this order because each measurement depends on the
    // ones before it.
    messageText.node.SetWidth(messageText.wrap ? WrapWidth : messageText.PreferredSize().x);
    messageText.node.SetHeight(messageText.PreferredSize().y);
}

Task<> InGameChatView::ShowAnimation() {
    if (animator) animator->Restart(Data.EmojiIndex < 0 ? "Show" : Data.IsLocalPlayer ? "EmojiLeft" : "EmojiRight");
    // Ends at once without waiting for the animation. Stay decides how long the bubble is shown.
    co_return;
}

Task<> InGameChatView::Stay() {
    // Starts flat, so the bubble takes up no room in the list until its content has been measured.
    node.SetHeight(0);
    co_await NextFrame();  // The content is measured after the layout pass.
    Grow(messageRoot.Size().y + distance);
    co_await Delay(RealSeconds(duration));
    Hide();
}

void InGameChatView::Grow(float height) {
    // A resize still under way would compete with the new one for the same height.
    Tween::KillAll(node);
    Tween::Size(node, {Tween::Same, height}, RealSeconds(showDuration)).During(showing);
}

// ---- receiving ------------------------------------------------------------------------------------------------------

InGameChatGroupView::InGameChatGroupView() {
    ignoreRoot.Show(false);
    chatViews.First(0);
}

void InGameChatGroupView::ShowMessage(std::string message, bool isLocalPlayer) {
    // While muted, lines are dropped and not kept for later, the local player's own included.
    if (isIgnore) return Log::Info("[聊天] 禁言中");
    if (message.empty()) return Log::Info("[聊天] 聊天内容为空");
    InGameChatParam line{.IsLocalPlayer = isLocalPlayer};
    // Only the copy is lowercased, so ordinary text keeps its case. A typed line that begins with
    // a prefix is treated as a ready-made one.
    if (std::string key = Utf8::Lower(message); key.starts_with(QuickPrefix)) {
        line.Message = LocalizationManager::GetText(key);
    } else if (key.starts_with(EmojiPrefix)) {
        // "emoji_3" gives 3. "emoji_x" isn't a number and becomes -1, which the range check
        // rejects along with 8 and above.
        line.EmojiIndex = ParseNumber<int>(std::string_view(key).substr(EmojiPrefix.size())).value_or(-1);
        if (line.EmojiIndex < 0 || line.EmojiIndex >= EmojiCount) return Log::Warning("[聊天] 无效的emoji索引");
    } else {
        line.Message = std::move(message);
    }
    std::ranges::replace(line.Message, '\n', ' ');  // Line breaks would let one bubble cover the boards.

    const auto& bubbles = chatViews.widgets;
    auto shown = std::ranges::count_if(bubbles, &ViewBase::IsShow);
    if (isLocalPlayer && shown > 0 && shown >= std::ssize(bubbles) - 1) {
        Toast::Show(LocalizationManager::GetText("ingame_message_send_limit"));
    }
    // If all bubbles are in use, the line is dropped, not queued.
    auto free = std::ranges::find_if_not(bubbles, &ViewBase::IsShow);
    if (free == bubbles.end()) return;
    (*free)->node.SetSiblingIndex(0);
    (*free)->Show(line);
}

void InGameChatGroupView::OnClickIgnore() {
    Log::Info("点击禁言");
    // Affects later lines only. Bubbles already on the screen run out their time.
    isIgnore = !isIgnore;
    ignoreRoot.Show(isIgnore);
    Toast::Show(LocalizationManager::GetText(isIgnore ? "tips_op_chat_disable" : "tips_op_chat_enable"));
}

// ---- requests -------------------------------------------------------------------------------------------------------

void PlayerRequestPopup::OnRefresh(const Param& param) {
    // The request's id is used as the picture's index, so the pictures have to follow the order of
    // the enum.
    pictures.Only(static_cast<int>(param.TableData->Id));
    requestText.Say(param.TableData->TitleName);
    // The player who asked can only cancel, and the other one can accept or reject.
    acceptButton.RefreshIf(!param.IsRequester, {.OnClick = param.OnAccept});
    rejectButton.RefreshIf(!param.IsRequester, {.OnClick = param.OnReject});
    cancelButton.RefreshIf(param.IsRequester, {.OnClick = param.OnCancel});
}
