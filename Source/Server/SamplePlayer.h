// The sample world, in which every screen of the lobby has something to show. `play --sample`, screenshots and tests
// use it; a real player's world never holds invented players.
//     UseSampleWorld(folder);          before a Backstage or LocalServers is made on this throw-away folder
//     MakeSample(player);              or for one player of a test's own GameServer
#pragma once

#include <filesystem>

class Player;

// Writes the folder's settings.json, so that each new player becomes a sample player.
void UseSampleWorld(const std::filesystem::path& serverFolder);

// Makes the player a named, mid-level one past the tutorials. They have currencies, units and relics to upgrade, a myth
// unit to reset, a skin, a frame that expires in a minute, battles, invitations, quests to claim, live offers, mail of
// each kind and four private chats. The first call also adds a dozen other players to both rankings and the world chat.
// Nothing is pushed, so no level-up popups pile up at the first login.
void MakeSample(Player& player);
