// Every content table, for precompiled headers. Other files include the tables that they use.
#pragma once

#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Quests.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Skills.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
