// Settings of the program that stand in a file of their own, named after their record:
//     Content/DataTables/Configs/OutGameServerConfig.json
//     if (auto servers = TableConfig<OutGameServerConfig>::Load()) ...
#pragma once

#include <fmt/format.h>

#include "Engine/Assets/Assets.h"
#include "Engine/Json.h"

template <class T>
struct TableConfig {
    T values;

    static std::shared_ptr<const T> Load() {  // null when it is missing or broken
        auto file = Service<Assets>().Load<TableConfig>(fmt::format("DataTables/Configs/{}", NameOf<T>()));
        return file ? std::shared_ptr<const T>(file, &file->values) : nullptr;
    }

    static constexpr std::string_view Endings[] = {".json"};
    static std::shared_ptr<TableConfig> Decode(std::string_view bytes, std::string_view address) {
        return std::make_shared<TableConfig>(FromJson<T>(bytes, {.source = address, .strict = true}));
    }
};
