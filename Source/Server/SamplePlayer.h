// A player who has something of everything, so that every screen of the lobby has something to show. Tests make
// one of their player, and so does a game server with the setting samplePlayers of everybody who is new.
#pragma once

class Player;

// Currencies, a myth unit to reset, a skin, a frame that runs out in a minute, an offer, a battle beside the computer,
// mails of every kind, and four others who have written to him.
void MakeSample(Player& player);
