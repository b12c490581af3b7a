/*
 * Registers the wave tables; LinkAll groups the waves so that GetWave can look them up.
 */
#include "Data/Tables/Waves.h"

#include "Data/TableInfo.h"

namespace Table {

REGISTER_TABLE(Wave);
REGISTER_TABLE(WaveGroup);
REGISTER_TABLE(WaveReward);
REGISTER_TABLE(WaveRewardItem);
REGISTER_TABLE(WaveClearReward);

void Wave::LinkAll() { MakeGroups(&Wave::WaveGroup, &Wave::WaveNumber); }

}  // namespace Table
