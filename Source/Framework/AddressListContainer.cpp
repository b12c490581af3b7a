/*
 * Builds fixed lists of asset addresses, either written out or joined from a prefix and a number.
 * Each call returns a new vector in the order given here.
 */
#include "Framework/AddressListContainer.h"

namespace {

// Adds no separator or padding: Monster/monster_ and 1021 give Monster/monster_1021.
std::vector<std::string> Numbered(const std::string& start, std::initializer_list<int> numbers) {
    std::vector<std::string> addresses;
    for (int number : numbers) addresses.push_back(start + std::to_string(number));
    return addresses;
}

}  // namespace

namespace AddressListContainer {

// Has no unit in common with PlayerUnitMythTemplates.
std::vector<std::string> PlayerUnitTemplates() {
    return Numbered("Player/player_unit_", {1001, 1002, 1003, 1004, 1005, 2001, 2002, 2003, 2004, 2005, 3001, 3002,
                                            3003, 3005, 3006, 4003, 4004, 4005, 4007});
}

std::vector<std::string> PlayerUnitMythTemplates() {
    auto units = Numbered("Player/player_unit_", {3004, 3007, 4001, 4002, 4006, 5001, 5002, 5003, 5004, 5104,
                                                  5005, 5006, 5106, 5007, 5008, 5009, 5109, 5011, 5012, 5013});
    // Its suffix isn't a plain number, so Numbered can't make it.
    units.emplace_back("Player/player_unit_5013_energy");
    return units;
}

// These five are also in PlayerUnitTemplates.
std::vector<std::string> TutorialUnitTemplates() {
    return Numbered("Player/player_unit_", {1001, 1002, 1003, 2003, 1005});
}
std::vector<std::string> NomalMonsters() {
    return Numbered("Monster/monster_", {1001, 2001, 3001, 4001, 5001, 6001, 7001, 8001});
}
// Each number is 100 above its counterpart in NomalMonsters, such as 1101 for 1001.
std::vector<std::string> HardMonsters() {
    return Numbered("Monster/monster_", {1101, 2101, 3101, 4101, 5101, 6101, 7101, 8101});
}
std::vector<std::string> TutorialB3() { return {"Monster/monster_1013"}; }
std::vector<std::string> TutorialB3Boss() { return Numbered("Monster/monster_", {1021, 1022}); }
std::vector<std::string> Materials() { return {"PlayerMerge", "MythDefault"}; }
std::vector<std::string> Effects() { return {"Effect/Fx_5106_Skill_03"}; }

}  // namespace AddressListContainer
