// The command handlers, grouped by subject. The server calls each function once to register them.
#pragma once

class GameServer;

void AddRoleCommands(GameServer& server);
void AddBattleCommands(GameServer& server);
void AddQuestCommands(GameServer& server);
void AddShopCommands(GameServer& server);
void AddCollectionCommands(GameServer& server);
void AddChatCommands(GameServer& server);
void AddMailCommands(GameServer& server);
void AddContractCommands(GameServer& server);
