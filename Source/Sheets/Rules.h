// What must hold in the content, a line for each rule. The list stands in Rules.cpp; the build stops at what breaks one.
//     Links<Monster>(&Wave::MonsterId)                                        names a row there; 0 and empty name none
//     Each(&ChargeItem::Cooltime, "must be above 0", [](float time) { return time > 0; })      every value of a list, too
//     Rows<Wave>("sends nothing", [](const Wave& wave) { return wave.SpawnCount > 0 || wave.IsBossWave(); })
//     Whole<Item>("lacks gold", [] { return Item::Has(101); })
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "Data/TableInfo.h"

namespace Rules {

using Report = std::function<void(std::string_view table, int row, std::string_view column, std::string_view reason)>;
using Rule = std::function<void(const Report&)>;

std::span<const Rule> All();

template <class Row, class F>
void ForEachRow(F&& f) {  // f(row, its place in the file)
    if constexpr (requires { Row::Items(); }) {
        int i = 0;
        for (const Row& row : Row::Items()) f(row, i++);
    } else {
        f(Row::Get(), 0);
    }
}

template <class M, class F>
void ForEachValue(const M& member, F&& f) {
    if constexpr (reflect::ListLike<M> || reflect::IsArray<M>::value) for (const auto& value : member) f(value);
    else f(member);
}

template <class Row, class M>
const TableColumn& ColumnOf(M Row::*member) {
    const Row sample;
    for (const TableColumn& column : Row::Describe().columns) {
        if (reinterpret_cast<const char*>(&sample) + column.offset == reinterpret_cast<const char*>(&(sample.*member))) return column;
    }
    throw std::logic_error("a rule for a member that is no column");
}

template <class Row, class M, class Test>
Rule Each(M Row::*member, std::string reason, Test test) {
    return [=](const Report& report) {
        const TableColumn& column = ColumnOf(member);
        ForEachRow<Row>([&](const Row& row, int i) {
            if (Row::Describe().isConfig) i = column.position;
            ForEachValue(row.*member, [&](const auto& value) {
                if (!test(value)) report(NameOf<Row>(), i, column.name, fmt::format("{} {}", ToText(value), reason));
            });
        });
    };
}

template <class Other, class Row, class M>
Rule Links(M Row::*member) {
    return Each(member, fmt::format("is no row of {}", NameOf<Other>()), [](const auto& key) {
        return key == std::remove_cvref_t<decltype(key)>{} || Other::Has(key);
    });
}

template <class Row, class Test>
Rule Rows(std::string reason, Test test) {
    return [=](const Report& report) {
        ForEachRow<Row>([&](const Row& row, int i) {
            if (!test(row)) report(NameOf<Row>(), i, "", reason);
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
