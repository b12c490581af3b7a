/*
 * Turns the text of a reward cell into alternatives, each with an item type, a count range and a
 * weight, and rejects malformed text with an exception. Parse cuts the text at '|' into rewards
 * and weights by turns and hands each reward to ParseExpress, which splits it at commas. The item
 * type, looked up in a constant list, decides how many fields must follow and what they mean.
 */
#include "Data/Reward.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "Data/Enums.h"
#include "Data/Split.h"
#include "Engine/Numbers.h"

const RewardContext* GetRewardContext(int itemType) {
    using enum RewardKind;
    // Keep the rows sorted by item type: the binary search below could miss one that is out of
    // order. The last number includes the type field itself, so [2000,4001,1,1] has 2.
    static constexpr RewardContext all[] = {
        {ItemType::Stamina, Item, 1},
        {ItemType::Exp, Item, 1},
        {ItemType::PassPoint, Item, 1},
        {ItemType::QuestPoint, Item, 1},
        {ItemType::Gold, Item, 1},
        {ItemType::Diamond, Item, 1},
        {ItemType::Scroll, Item, 1},
        {ItemType::MythPoint, Item, 1},
        {ItemType::MythReset, Item, 1},
        {200, IdItem, 2},
        {ItemType::RelicKey, Item, 1},
        {202, Item, 1},
        {203, Item, 1},
        {300, Box, 2},
        {400, RandomRelic, 1},
        {500, RandomUnit, 4},  // The fields are the grade and the least and greatest number of kinds.
        {600, RandomMythical, 1},
        {ItemType::Relic, IdItem, 2},
        {ItemType::Unit, IdItem, 2},
        {ItemType::Skin, IdItem, 2},
        {3000, IdItem, 2},
        {ItemType::Frame, IdItem, 2},
    };
    // The search stops at the first type that isn't smaller, so 150 lands on the row of 200 and
    // needs the test for equality.
    auto it = std::ranges::lower_bound(all, itemType, {}, &RewardContext::ItemType);
    return it != std::end(all) && it->ItemType == itemType ? it : nullptr;
}

// Tests the kind, not the number of fields, because a random relic is written with the same fields
// as gold.
bool IsCurrency(int itemType) {
    const RewardContext* context = GetRewardContext(itemType);
    return context && context->Kind == RewardKind::Item;
}

FixedReward Reward::GetFixedReward() const {
    if (RewardExpresses.empty()) return {};
    const RewardExpress& first = RewardExpresses.front();
    return {first.ItemType, first.ItemId, first.StartCount, 0};
}

// Up to nine plain digits are added up directly, which can't overflow an int. Signs, other
// characters and longer fields go to ParseNumber.
static std::optional<int> ReadField(std::string_view field) {
    int number = 0;
    for (char digit : field) {
        if (digit < '0' || digit > '9' || field.size() > 9) return ParseNumber<int>(field);  // The slow path.
        number = number * 10 + (digit - '0');
    }
    return field.empty() ? std::nullopt : std::optional(number);
}

static std::string_view FieldNames(const RewardContext& context) {
    switch (context.ParamLength) {
        case 4: return "type, grade, fewest kinds, most kinds, least, greatest";
        case 2: return "type, id, least, greatest";
        default: return "type, least, greatest";
    }
}

static RewardExpress ParseExpress(std::string_view text) {
    std::string_view inner = Trim(text);
    while (inner.starts_with('[')) inner.remove_prefix(1);
    while (inner.ends_with(']')) inner.remove_suffix(1);
    std::array<std::string_view, 7> fields;  // One more than the longest valid form has.
    size_t count = 0;
    while (count < fields.size() && !(fields[count] = TakePiece(inner, ',')).empty()) ++count;

    auto type = ReadField(fields[0]);
    if (!type)
        throw RewardParseException(fmt::format("itemType 解析失败. {} must begin with an item type: [101,5,10]", text));
    const RewardContext* context = GetRewardContext(*type);
    if (!context)
        throw RewardParseException(
            fmt::format("Context找不到 : {}. Data/Reward.cpp lists no item type {}", text, *type));
    size_t length = static_cast<size_t>(context->ParamLength) + 2;
    std::string_view names = FieldNames(*context);
    // An empty field ends the count early, so [101,,5] counts as one field and is refused, as is a
    // reward with too many.
    if (count != length) {
        throw RewardParseException(
            fmt::format("这是错误的参数. 长度 {0} 必须. {1} needs {0} fields: {2}", length, text, names));
    }

    std::array<int, 6> numbers{*type};
    for (size_t i = 1; i < length; ++i) {
        auto number = ReadField(fields[i]);
        if (!number)
            throw RewardParseException(fmt::format("{}'{}' is no number. The fields are {}",
                                                   i + 2 < length ? "" : "这是错误的参数. 数数 解析失败. ", fields[i],
                                                   names));
        numbers[i] = *number;
    }
    // The two counts are the last fields in every form. [500,2,1,3,1,5] gives grade 2, 1 to 3
    // kinds and a count of 1 to 5.
    RewardExpress express{.ItemType = *type, .StartCount = numbers[length - 2], .EndCount = numbers[length - 1]};
    if (context->ParamLength >= 2) express.ItemId = numbers[1];
    if (context->ParamLength == 4) {
        express.StartTypeCount = numbers[2];
        express.EndTypeCount = numbers[3];
    }
    return express;
}

bool Reward::Parse(std::string_view text) {
    // A lone reward may go without a weight; several need pairs, so their number of pieces must be
    // even.
    size_t pieces = CountPieces(text, '|');
    if (pieces > 1 && pieces % 2) {
        throw RewardParseException(
            "weight是空还是错. Of several rewards, each needs a weight: [101,5,5]|30|[102,1,1]|70");
    }

    std::vector<RewardExpress> parsed;
    parsed.reserve((pieces + 1) / 2);
    for (std::string_view piece; !(piece = TakePiece(text, '|')).empty();) {
        RewardExpress& express = parsed.emplace_back(ParseExpress(piece));
        std::string_view weight = TakePiece(text, '|');
        // A lone reward without a weight keeps 0, which means that it is always given.
        if (weight.empty()) break;
        auto number = ParseNumber<float>(weight);
        if (!number)
            throw RewardParseException(
                fmt::format("{} is no number. A reward's chance or weight follows it: [101,5,5]|30", weight));
        express.Weight = *number;
    }
    // Stored only after all pieces are parsed, so an exception leaves the previous alternatives in
    // place.
    RewardExpresses = std::move(parsed);
    return true;
}
