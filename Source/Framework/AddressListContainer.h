// The addresses of the assets that are preloaded before a battle.
#pragma once

#include <string>
#include <vector>

namespace AddressListContainer {

std::vector<std::string> PlayerUnitTemplates();
std::vector<std::string> PlayerUnitMythTemplates();
std::vector<std::string> TutorialUnitTemplates();
std::vector<std::string> NomalMonsters();
std::vector<std::string> HardMonsters();
std::vector<std::string> TutorialB3();
std::vector<std::string> TutorialB3Boss();
std::vector<std::string> Materials();
std::vector<std::string> Effects();

}  // namespace AddressListContainer
