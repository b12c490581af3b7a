// Building blocks for content rules. The rules are listed in the files *Rules.cpp; a violation fails the
// build.
//     Links<Monster>(&Wave::MonsterId)            a foreign key; 0 and empty are allowed
//     Needs<Item>({1, 101, 102})                  rows that code looks up by key
//     Filled(&Recruit::Reward)                    a cell that must not be empty
//     Counts(&UserLevel::Level)                   1, 2, 3 ... in file order
//     Each(&ChargeItem::Cooltime, "must be above 0", [](float time) { return time > 0; })      also per list element
//     Cell(&AIConfig::BehaviourWeights, "must be 10", [](auto& weights) { return weights.size() == 10; })
//     Rows(&Wave::SpawnCount, "is 0", [](const Wave& wave) { return wave.SpawnCount > 0 || wave.IsBossWave(); })
//     Whole<Item>("lacks gold", [] { return Item::Has(101); })
// All but Needs and Whole report the line and the column.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "Data/Reward.h"
#include "Data/TableInfo.h"

namespace Rules {

using Report = std::function<void(std::string_view table, int row, std::string_view column, std::string_view reason)>;
using Rule = std::function<void(const Report&)>;

std::span<const Rule> General();  // Foreign keys, texts and the lobby's tables.
std::span<const Rule> OfBattles();
std::span<const Rule> OfReachability();  // Players can reach every quest, item and offer.

// Calls f(table, row, column, reward) for each alternative of each reward cell.
void ForEachReward(const std::function<void(const TableInfo&, int, const TableColumn&, const RewardExpress&)>& f);

inline bool AboveZero(double value) { return value > 0; }
template <class T>
bool IsOneOf(const T& value, std::initializer_list<std::type_identity_t<T>> list) {
    return std::ranges::count(list, value) > 0;
}

template <class Row, class F>
void ForEachRow(F&& f) {  // Calls f(row, index).
    if constexpr (requires { Row::Items(); }) {
        int i = 0;
        for (const Row& row : Row::Items()) f(row, i++);
    } else {
        f(Row::Get(), 0);
    }
}

template <class M, class F>
void ForEachValue(const M& member, F&& f) {
    if constexpr (reflect::ListLike<M> || reflect::IsArray<M>::value)
        for (const auto& value : member) f(value);
    else
        f(member);
}

template <class Row, class M>
const TableColumn& ColumnOf(M Row::* member) {
    const Row sample;
    for (const TableColumn& column : Row::Describe().columns) {
        if (reinterpret_cast<const char*>(&sample) + column.offset == reinterpret_cast<const char*>(&(sample.*member)))
            return column;
    }
    throw std::logic_error("a rule for a member that is no column");
}

template <class Row, class M, class F>
Rule Column(M Row::* member, F problem) {  // problem(row) returns an error message, or an empty string.
    return [=](const Report& report) {
        const TableColumn& column = ColumnOf(member);
        ForEachRow<Row>([&](const Row& row, int i) {
            std::string reason = problem(row);
            if (!reason.empty())
                report(NameOf<Row>(), Row::Describe().isConfig ? column.position : i, column.name, reason);
        });
    };
}

template <class Row, class M, class Test>
Rule Rows(M Row::* member, std::string reason, Test test) {
    return Column(member, [=](const Row& row) { return test(row) ? std::string() : reason; });
}

template <class Row, class M, class Test>
Rule Cell(M Row::* member, std::string reason, Test test) {
    return Rows(member, std::move(reason), [=](const Row& row) { return test(row.*member); });
}

template <class Row, class M, class Test>
Rule Each(M Row::* member, std::string reason, Test test) {
    return Column(member, [=](const Row& row) {
        std::string bad;
        ForEachValue(row.*member, [&](const auto& value) {
            if (bad.empty() && !test(value)) bad = fmt::format("{} {}", ToText(value), reason);
        });
        return bad;
    });
}

template <class Row, class M>
Rule Filled(M Row::* member) {
    return Cell(member, "must not be empty", [](const M& cell) { return !(cell == M()); });
}

template <class Other, class Row, class M>
Rule Links(M Row::* member) {
    return Each(member, fmt::format("is no row of {}", NameOf<Other>()),
                [](const auto& key) { return key == std::remove_cvref_t<decltype(key)>{} || Other::Has(key); });
}

template <class Row, class Key = int>
Rule Needs(std::initializer_list<Key> keys) {
    return [keys = std::vector<Key>(keys)](const Report& report) {
        for (const Key& key : keys) {
            if (!Row::Has(key)) report(NameOf<Row>(), -1, "", fmt::format("lacks the row {}", ToText(key)));
        }
    };
}

template <class Row>
Rule Counts(int Row::* member, int first = 1) {
    return [=](const Report& report) {
        ForEachRow<Row>([&](const Row& row, int i) {
            if (row.*member == first + i) return;
            report(NameOf<Row>(), i, ColumnOf(member).name, fmt::format("must be {}", first + i));
        });
    };
}

template <class Row, class Test>
Rule Whole(std::string reason, Test test) {
    return [=](const Report& report) {
        if (!test()) report(NameOf<Row>(), -1, "", reason);
    };
}

}  // namespace Rules
