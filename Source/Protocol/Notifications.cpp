/*
 * Converts between a notification's JSON text and the DBNotification variant by walking the
 * TypeInfo descriptions of the types. Reading takes the type name from the root, strips the tags
 * from the tree and lets ReadJson fill the alternative whose full name matches. Writing starts
 * from the alternative that the variant holds and puts tags at records, lists and maps as it
 * descends.
 */
#include "Protocol/Notifications.h"

#include <fmt/format.h>

#include "Engine/Json.h"

using Kind = TypeInfo::Kind;

// FixedReward is recognised by the address of its TypeInfo. It differs only in the part before the
// dot; the part after the comma is shared.
static std::string TypeName(const TypeInfo& type) {
    std::string_view family = &type == &TypeOf<FixedReward>() ? "Game.Framework.RewardSystem" : "Kaldune.Game.Shared";
    return fmt::format("{}.{}, Kaldune.Game.Shared", family, type.name);
}

// Nested values are read by their declared types, so their type tags are dropped.
static void DropTypes(Json& json) {
    // Only a tag in first place is dropped. `names` and `items` run in parallel, so both lose the
    // same index.
    if (!json.names.empty() && json.names.front() == "$type") {
        json.names.erase(json.names.begin());
        json.items.erase(json.items.begin());
        // A tagged list now has "$values" as its sole key and is replaced by that array. The
        // temporary takes the array out before `json`, which owns it, is overwritten.
        if (json.names == std::vector<std::string>{"$values"}) json = Json(std::move(json.items.front()));
    }
    for (Json& item : json.items) DropTypes(item);
}

DBNotification DBNotify::Read(std::string_view text) {
    Json json = Json::Parse(text, "notification");
    // The name must be copied before DropTypes removes it from the root.
    std::string name = json["$type"].text;
    DropTypes(json);
    const TypeInfo& all = TypeOf<DBNotification>();
    DBNotification notification;
    for (size_t i = 0; i < all.alternatives.size(); ++i) {
        const TypeInfo& type = all.alternatives[i]();
        if (TypeName(type) != name) continue;
        ReadJson(json, type, all.select(&notification, i), {.source = "notification"});
        return notification;
    }
    throw JsonError("notification", json.line, fmt::format("'{}' is none", name));
}

static void WriteTyped(std::string& out, const TypeInfo& type, const void* value) {
    // A record with its own `print` is written by WriteJson in the last branch, without a tag.
    if (type.kind == Kind::Record && !type.print) {
        out += fmt::format(R"({{"$type":"{}")", TypeName(type));
        for (const FieldInfo& field : type.fields) {
            out += fmt::format(R"(,"{}":)", field.name);
            WriteTyped(out, field.type(), field.In(value));
        }
        out += '}';
    } else if (type.kind == Kind::List) {
        out += R"({"$type":"List","$values":[)";
        for (size_t i = 0; i < type.count(value); ++i) {
            if (i) out += ',';
            WriteTyped(out, type.item(), type.at(value, i));
        }
        out += "]}";
    } else if (type.kind == Kind::Map) {
        std::string entries;
        WriteJson(entries, type, value);
        out += type.count(value) ? R"({"$type":"Map",)" : R"({"$type":"Map")";
        // Skips the opening brace of `entries`, since the tag has already written one. {"en":"Hi"}
        // becomes {"$type":"Map","en":"Hi"}, and {} becomes {"$type":"Map"} without a comma.
        out.append(entries, 1);
    } else if (type.kind == Kind::Maybe && type.content(value)) {
        // A filled optional is written as its bare content, so a record inside it still gets its
        // tag.
        WriteTyped(out, type.item(), type.content(value));
    } else {
        WriteJson(out, type, value);
    }
}

std::string DBNotify::Write(const DBNotification& notification) {
    const TypeInfo& all = TypeOf<DBNotification>();
    std::string out;
    WriteTyped(out, all.alternatives[notification.index()](), all.active(&notification));
    return out;
}
