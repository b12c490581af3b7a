// The player's live triggered packages, one page each. A page counts as seen once it is in view, and the popup closes
// itself when none is left.
#pragma once

struct ShopTriggerPackageParam {};
