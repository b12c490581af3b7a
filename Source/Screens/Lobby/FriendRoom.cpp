/*
 * Picks the popup's next step from the mode and a few flags, and leaves carrying it out to the
 * caller. Enter resets the state and RoomReady stores the code that Invite needs. After Leave, a
 * late RoomReady or Ended is answered with Nothing.
 */
#include "Screens/Lobby/FriendRoom.h"

using Next = FriendRoom::Next;

Next FriendRoom::Enter(Mode wanted) {
    *this = {};
    // As a request, Join means typing a code; as a state, it means the host's code is on show.
    mode = wanted == Mode::Join ? Mode::JoinInput : wanted;
    return mode == Mode::Create || mode == Mode::Invite ? Next::CreateRoom : Next::Nothing;
}

Next FriendRoom::Join(std::string_view code) {
    if (mode != Mode::JoinInput || isJoining || isBattleStarting) return Next::Nothing;
    if (code.empty()) return Next::AskForCode;
    isJoining = true;
    return Next::JoinRoom;
}

Next FriendRoom::Invite() const {
    if (isCardSent) return Next::Nothing;
    return roomCode.empty() ? Next::AskToWait : Next::SendCard;
}

void FriendRoom::CardRefused() {
    if (mode == Mode::Invite) mode = Mode::Join;
}

std::string FriendRoom::WithDigit(std::string code, int digit) {
    code += std::to_string(digit);
    return code.size() > CodeLength ? "" : code;
}

Next FriendRoom::RoomReady(std::string_view sessionName) {
    if (sessionName.empty() || (mode != Mode::Create && mode != Mode::Invite)) return Next::Nothing;
    // A session named 21234 gives the code 1234. The test for an empty name above keeps substr
    // from throwing.
    roomCode = sessionName.substr(1);  // The first digit is the wave group.
    if (mode == Mode::Invite) return Next::SendCard;
    mode = Mode::Join;
    return Next::ShowCode;
}

Next FriendRoom::Ended(bool isPartnerFound) {
    if (isPartnerFound) {
        // Holds off Join and TimeUp until the next Enter.
        isBattleStarting = true;
        return Next::Nothing;
    }
    isJoining = false;
    return mode == Mode::None ? Next::Nothing : Next::Close;
}

Next FriendRoom::TimeUp() const {
    return !isBattleStarting && (mode == Mode::Join || mode == Mode::Invite) ? Next::Close : Next::Nothing;
}
