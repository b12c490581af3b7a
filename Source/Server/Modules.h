// The commands, by what they are about. Each of these adds its own to the server, which calls them once.
#pragma once

class GameServer;

void AddRoleCommands(GameServer& server);
void AddBattleCommands(GameServer& server);
void AddQuestCommands(GameServer& server);
void AddShopCommands(GameServer& server);
void AddCollectionCommands(GameServer& server);
void AddChatCommands(GameServer& server);
void AddMailCommands(GameServer& server);
