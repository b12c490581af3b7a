// A screen's red dots as a table, so that drawing, events and muting share one list. Controller/Reddot.h has the rules.
//     ReddotTable dots{
//         {shopReddot, Reddot::CanShop},
//         {passReddot, Reddot::CanWavePass, [this] { return Data.ShowPass; }},
//     };
//     dots.Refresh();
#pragma once

#include <functional>
#include <vector>

class ReddotTable {
  public:
    struct Row {
        // `dot` is any widget of the screen that holds the table. It shows while both the gate and the rule hold.
        template <class Widget>
        Row(Widget& dot, bool (*rule)(), std::function<bool()> gate = {})
            : show([&dot](bool on) { dot.Show(on); }), rule(rule), gate(std::move(gate)) {}

        std::function<void(bool)> show;
        bool (*rule)();
        std::function<bool()> gate;
    };

    ReddotTable(std::initializer_list<Row> rows) : rows(rows) {}

    void Refresh() const {
        for (const Row& row : rows) row.show((!row.gate || row.gate()) && row.rule());
    }
    void Mute() const {  // Hides all dots until the next Refresh().
        for (const Row& row : rows) row.show(false);
    }

  private:
    std::vector<Row> rows;
};
