#include "Battle/Rules/SignedMyth.h"

#include "Engine/MainLoop.h"

namespace { struct Signed { int id = 0; }; }

int SignedMyth::Id() { return Service<Signed>().id; }
void SignedMyth::Set(int unitId) { Service<Signed>().id = unitId; }
bool SignedMyth::Wanted() { return Id() > 0; }
