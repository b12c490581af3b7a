// Sets off what is special about a myth unit, for tests and screenshots.
#pragma once

#include "Battle/Units/PlayerUnit_5012.h"
#include "Battle/Units/PlayerUnit_5013.h"
#include "Match.h"

// Provides whatever the unit's special needs and uses it. An egg hatches, and the archer rolls to the last cell.
inline void UseSpecial(match::Client& client, PlayerUnit& unit) {
    client.Do([&] {
        unit.Player->AddPoint(1000);
        unit.Player->AddSpecialPoint(20);
        if (unit.UnitId == 5002) client.Summon(1004);
        if (unit.UnitId == 5011) unit.Move(17, 0, {0, 0, 0}, false, false);
        if (auto* egg = dynamic_cast<PlayerUnit_5006*>(&unit)) egg->Hatch(1, 100);
        if (auto* digger = dynamic_cast<PlayerUnit_5012*>(&unit)) digger->SetExtractionField(unit.CellIndex);
        if (auto* android = dynamic_cast<PlayerUnit_5013*>(&unit)) {
            android->AddEnergy(10);
            unit.CurrentSp = unit.MaxSp;
        }
        if (auto* special = dynamic_cast<ISpecialSkill*>(&unit)) special->SpecialSkill();
    });
}
