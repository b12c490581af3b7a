// The state of the friend room popup, without widgets, sessions or time. Taps and session events come in, and each
// answers with what the popup must do next.
//     Create -> Join (shows the code)      Invite (shares a card)      JoinInput (types a code)
#pragma once

#include <string>
#include <string_view>

#include "Screens/Lobby/MatchingPopups.h"

class FriendRoom {
  public:
    using Mode = MatchingParam::EType;
    enum class Next { Nothing, CreateRoom, ShowCode, SendCard, JoinRoom, AskForCode, AskToWait, Close };

    static constexpr int WaitSeconds = 60;  // How long the host waits for the friend.
    static constexpr size_t CodeLength = 4;

    Mode CurrentMode() const { return mode; }
    const std::string& Code() const { return roomCode; }  // Empty until the room is ready.
    bool IsJoining() const { return isJoining; }
    bool IsCardSent() const { return isCardSent; }

    // ---- the player
    Next Enter(Mode wanted);  // Forgets the previous room.
    Next Join(std::string_view code);
    Next Invite() const;  // A room allows one card by this button.
    void CardSent() { isCardSent = true; }
    void CardRefused();  // Shows the code of a room that was opened to send a card.
    void Leave() { mode = Mode::None, isJoining = false; }
    // The code after a press on the pad. A digit too many clears it.
    static std::string WithDigit(std::string code, int digit);

    // ---- the session
    Next RoomReady(std::string_view sessionName);
    Next Ended(bool isPartnerFound);  // Creating or joining has ended.
    Next TimeUp() const;

  private:
    Mode mode = Mode::None;
    std::string roomCode;
    bool isJoining = false, isCardSent = false, isBattleStarting = false;
};
