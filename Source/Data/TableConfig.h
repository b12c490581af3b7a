// Program settings in a JSON file that is named after their record:
//     Content/DataTables/Configs/OutGameServerConfig.json
//     if (auto servers = TableConfig<OutGameServerConfig>::Load()) ...
#pragma once

#include <fmt/format.h>

#include "Engine/Assets/Assets.h"
#include "Engine/Json.h"

template <class T>
struct TableConfig {
    T values;

    static std::shared_ptr<const T> Load() {  // Null if the file is missing or invalid.
        auto file = Service<Assets>().Load<TableConfig>(fmt::format("DataTables/Configs/{}", NameOf<T>()));
        return file ? std::shared_ptr<const T>(file, &file->values) : nullptr;
    }

    static constexpr std::string_view Endings[] = {".json"};
    static std::shared_ptr<TableConfig> Decode(std::string_view bytes, std::string_view address) {
        return std::make_shared<TableConfig>(FromJson<T>(bytes, {.source = address, .strict = true}));
    }
};
