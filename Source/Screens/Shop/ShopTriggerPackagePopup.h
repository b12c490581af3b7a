// The player's live triggered packages, one page each.
#pragma once

struct ShopTriggerPackageParam {};
