// Operator settings: addresses, keys and limits. Each library declares its own record with sensible defaults;
// Content/Settings.json overrides them under the record's name.
//     struct NoticeSettings { std::string host = "https://notices.example"; };
//     Settings<NoticeSettings>().host
#pragma once

#include "Engine/Json.h"
#include "Engine/MainLoop.h"

void ReadSettings(const TypeInfo& type, void* record);

template <class T>
T& Settings() {  // Read on the first call. Tests may modify the result.
    struct Loaded {
        T values;
        Loaded() { ReadSettings(TypeOf<T>(), &values); }
    };
    return Service<Loaded>().values;
}
