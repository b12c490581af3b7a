// What the two players say to each other in a battle: the composer, the speech bubbles below the profiles, and the
// popup for a request. A line travels as free text, as "quick_message_3" or as "emoji_3".
#pragma once

#include "Data/Tables/Players.h"
#include "Engine/Ui/TextInput.h"
#include "Framework/Ui/ButtonView.h"

class ChatPopup final : public Popup<> {
    WIDGETS(ButtonView, quickChatButtons, 8);
    WIDGETS(ButtonView, quickEmojiButtons, 8);
    WIDGET(TextInput, chatInput);
    void OnRefresh(const Param&) override;
    void OnClickQuickChat(int index);
    void OnClickQuickEmoji(int index);
    void SendPreset(const std::string& line);
    OPERATION(OnChatDone);
    void OnChatDone();
};

struct InGameChatParam {
    std::string Message;  // Plain text.
    int EmojiIndex = -1;
    bool IsLocalPlayer = false;
};
class InGameChatView final : public AnimationView<InGameChatParam> {  // One bubble. It hides by itself or on a tap.
    TRAIT(ActiveWhileVisible());
    WIDGET(Node, messageRoot);
    WIDGET(Label, messageText);
    WIDGET(Label, emojiText);
    VALUE(float, duration, 4);  // Both are in real seconds.
    VALUE(float, showDuration, 0.15f);
    VALUE(float, distance, 20);  // The gap to the next bubble.

    void OnRefresh(const Param& param) override;
    void OnOpen(const Param&) override { showing.Start(Stay()); }
    void OnHide() override { Grow(0); }
    Task<> ShowAnimation() override;
    Task<> Stay();
    void Grow(float height);
    OPERATION(OnClickTouch);
    void OnClickTouch() { Hide(); }
};

class InGameChatGroupView final : public View<> {  // One player's bubbles, the newest first.
  public:
    InGameChatGroupView();
    void ShowMessage(std::string message, bool isLocalPlayer);

  private:
    OPTIONAL_WIDGET(Node, ignoreRoot);
    WIDGETS(InGameChatView, chatViews, 4);
    OPERATION(OnClickIgnore);
    void OnClickIgnore();

    bool isIgnore = false;
};

// Asks the other player, or waits for their answer. No screen opens it.
struct PlayerRequestParam {
    const Table::PlayerRequest* TableData = nullptr;
    bool IsRequester = false;
    Action<> OnAccept, OnReject, OnCancel;
};
class PlayerRequestPopup final : public Popup<PlayerRequestParam> {
  public:
    void RefreshTimer(float seconds) { timerText.Say("ingame_request_timeout", static_cast<int>(seconds)); }
    bool CanBack() const override { return false; }
    void Block() override { Data.OnCancel(); }

  private:
    WIDGETS(Node, pictures, 3);  // By EPlayerRequest.
    WIDGET(Label, requestText);
    WIDGET(Label, timerText);
    WIDGET(ButtonView, acceptButton);
    WIDGET(ButtonView, rejectButton);
    WIDGET(ButtonView, cancelButton);
    void OnRefresh(const Param& param) override;
    void OnOpen(const Param&) override { RefreshTimer(0); }
};
