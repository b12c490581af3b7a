// Placeholders for screens that the battle page and the result popup open. The chat has none, to test a missing screen.
#include "Screens/Battle/Neighbours.h"

#include "Framework/Ui/View.h"

#define STAND_IN(Name, Base, Record)                    \
    class Name##StandIn final : public Base<Record> {}; \
    REGISTER_SCREEN(Name##StandIn)

STAND_IN(Upgrade, Popup, InGameUnitUpgradeParam);
STAND_IN(Recipes, Popup, InGameMythicalUnitParam);
STAND_IN(Menu, View, InGameMenuParam);
STAND_IN(Challenge, Popup, ChallengeBossDetailParam);
STAND_IN(Dungeon, Popup, DungeonParam);
STAND_IN(Report, Popup, ReportParam);
