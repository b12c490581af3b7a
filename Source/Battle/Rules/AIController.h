// Plays for a player who is the computer's. The host has it, in that player's NetPlayer.
#pragma once

class NetPlayer;

class AIController {
  public:
    explicit AIController(NetPlayer& player) : player(player) {}
    void Update();  // once a frame

  private:
    NetPlayer& player;
};
