// The previous and next arrows of the unit and relic information popups. Refresh(std::nullopt) hides them.
#pragma once

#include "Engine/Log.h"
#include "Framework/Ui/View.h"

struct QuickArrowsParam {
    Action<> OnClickPrev, OnClickNext;
};

class QuickArrows final : public View<QuickArrowsParam> {
  public:
    // Lets the arrows step from `current` through `rows`, wrapping around, by calling `show` with the neighbour.
    // They hide if there is no other row, or if `current` isn't among the rows.
    template <class Row, class Screen>
    void Walk(const std::vector<const Row*>& rows, const Row* current, Screen* screen,
              void (Screen::*show)(const Row*)) {
        size_t count = rows.size(), at = static_cast<size_t>(std::ranges::find(rows, current) - rows.begin());
        if (count < 2 || at == count) return Refresh(std::nullopt);
        Refresh({.OnClickPrev = {screen, show, rows[(at + count - 1) % count]},
                 .OnClickNext = {screen, show, rows[(at + 1) % count]}});
    }

  private:
    TRAIT(ActiveWhileVisible());
    OPERATION(OnClickPrev);
    OPERATION(OnClickNext);
    void OnClickPrev() { Data.OnClickPrev ? Data.OnClickPrev() : Log::Info("左箭头点击事件为空"); }
    void OnClickNext() { Data.OnClickNext ? Data.OnClickNext() : Log::Info("右箭头点击事件为空"); }
};
