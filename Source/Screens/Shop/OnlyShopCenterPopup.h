// The skin offer and the weekly myth offer, one page each.
#pragma once

struct OnlyShopCenterParam {};
