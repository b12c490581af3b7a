// BattleScreens that record everything shown to the player, one line per event.
#pragma once

#include <fmt/format.h>

#include <algorithm>

#include "Battle/Rules/InGameController.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Units.h"

struct ScreenLog final : BattleScreens {
    std::vector<std::string> lines;
    // Left empty, a gamble finishes at once. It has to be set before the gamble starts, since
    // GambleRolled looks at it only on entry.
    std::optional<Completion<>> wheel;  // When set, a gamble's wheel spins until it completes.
    // Runs before the text is stored, so a callback that reads the log does not find the new
    // message yet.
    std::function<void()> onMessage;

    bool Contains(std::string_view part) const { return Count(part) > 0; }
    // Counts lines, not occurrences: a line that holds the part twice is one. An empty part
    // matches each line.
    int Count(std::string_view part) const {
        return static_cast<int>(std::ranges::count_if(lines, [&](const auto& line) { return line.contains(part); }));
    }
    // Empties the log and returns how many lines it held, so that later counts cover only what
    // happens next.
    size_t Take() { return std::exchange(lines, {}).size(); }

    void PlayNotEnouphPoint(EPointType type) override { Note("poor in {}", EnumName(type)); }
    void PlayFullPopulation() override { Note("full"); }
    void ShowPerformanceTip(bool) override { Note("performance tip"); }
    void ClearHunt() override { Note("hunt cleared"); }
    // Only the sign is kept, and 0 counts as waiting.
    void Wait(float seconds) override { Note("{}", seconds < 0 ? "goes on" : "waits"); }
    void Chat(NetPlayer& player, const std::string& text) override { Note("{} says {}", player.NickName.Get(), text); }
    // Stored as it is, because Note takes a format that is checked at compile time and this text
    // is known only at run time.
    void Message(const std::string& text) override {
        if (onMessage) onMessage();
        lines.push_back(text);
    }
    void OfferWaveReward(NetPlayer&, const Table::WaveReward&, std::vector<const Table::PlayerUnit*> choice) override {
        Note("choice of {}", choice.size());
    }
    Task<> GambleRolled(EUnitGradeType, const Table::PlayerUnit*, const Table::PlayerUnit*, bool) override {
        if (wheel) co_await *wheel;
    }
    Task<> MythSpawned(NetPlayer&, const Table::PlayerUnit& unit, int) override { co_return Note("myth {}", unit.Id); }
    Task<> LuckySpawned(NetPlayer&, EUnitGradeType grade, float) override {
        co_return Note("lucky {}", EnumName(grade));
    }
    Task<> Cleared(std::string, EPointType, int count, bool quick) override {
        co_return Note("{} for {}", quick ? "quick kill" : "boss cleared", count);
    }
    Task<> MissionCleared(const Table::Mission&, EPointType, int count, int) override {
        co_return Note("mission for {}", count);
    }
    Task<> DungeonRewarded(EPointType, int count, int) override { co_return Note("hunted for {}", count); }
    // Without a boss the id is written as 0, so three deaths give the view followed by "0 3".
    Task<> GameOver(std::string view, const Table::Monster* boss, int deadCount) override {
        co_return Note("{} {} {}", view, boss ? boss->Id : 0, deadCount);
    }
    Task<> ShowResult(const GameResult& result) override {
        co_return Note("result: {}", result.IsClear ? "won" : "lost");
    }

  private:
    template <class... A>
    void Note(fmt::format_string<A...> format, A&&... values) {
        lines.push_back(fmt::format(format, std::forward<A>(values)...));
    }
};
