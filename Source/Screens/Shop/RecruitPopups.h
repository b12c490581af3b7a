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

// What one recruit box gives of each grade. Only the popup of RecruitParam opens it.
struct RecruitInfoParam {
    const Table::Box* TableData = nullptr;
    static RecruitInfoParam Example();
};

// Buys up to ten recruit boxes at once. No screen opens it.
struct RecruitParam {};
