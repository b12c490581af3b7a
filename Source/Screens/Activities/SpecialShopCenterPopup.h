// The subscriptions and the growing package, opened from the battle tab.
#pragma once

struct SpecialShopCenterParam {};
