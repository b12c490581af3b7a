// The way into the recruit show, and the records of the popups around recruiting: its odds, the contents of a recruit
// box, and a purchase without a show.
#pragma once

#include "Engine/Task.h"

namespace Table {
struct Box;
}

Task<> OpenRecruitPage();  // Loads the show's effects first. A show that was left continues.

// The odds of the recruit show's first day.
struct RecruitPercentageParam {};

// What one recruit box gives of each grade.
struct RecruitInfoParam {
    const Table::Box* TableData = nullptr;
    static RecruitInfoParam Example();
};

// Buys up to ten recruit boxes at once.
struct RecruitParam {};
