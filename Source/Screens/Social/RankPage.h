// The wave rankings and the details of one entry. The lobby menu opens the page, and comes back when it closes.
#pragma once

#include "OutGame/Controller/Ranking.h"

struct RankParam {};

struct RankDetailParam {
    GDRankingData rankingData;
    Controller::ERankingType rankingType{};
    static RankDetailParam Example();
};
