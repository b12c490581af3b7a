// The wave rankings. The lobby menu opens the page, and comes back when it closes.
#pragma once

struct RankParam {};
