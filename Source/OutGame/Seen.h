// The "new" marks on the player's collection. A mark stays until a screen reports that the player has seen the thing;
// that is saved on the server, so that no other device shows it again.
//     MarkSeen(SeenKind::Relic, relic.Id);
#pragma once

enum class SeenKind { Unit, Skin, Relic, Profile, Frame };

// These skip what the player doesn't own, and save only if something was added, which they return.
bool MarkSeen(SeenKind kind, int id);
bool MarkAllSeen(SeenKind kind);

bool IsUnseen(SeenKind kind, int id);  // It is owned, counts as new and has not been seen.
bool HasUnseen(SeenKind kind);
