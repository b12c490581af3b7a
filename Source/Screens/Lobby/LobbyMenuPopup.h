// The lobby's menu: shop, ranking, settings, mail, history and videos. The menu button toggles it.
#pragma once

struct LobbyMenuParam {};
