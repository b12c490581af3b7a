// What whoever runs the game chooses: addresses, keys, limits. Each room declares a record of its own with good
// defaults; Content/Settings.json has a member of the record's name for what must differ.
//     struct NoticeSettings { std::string host = "https://notices.example"; };
//     Settings<NoticeSettings>().host
#pragma once

#include "Engine/Json.h"
#include "Engine/MainLoop.h"

void ReadSettings(const TypeInfo& type, void* record);

template <class T>
T& Settings() {  // read at the first call; a test may change them
    struct Chosen {
        T values;
        Chosen() { ReadSettings(TypeOf<T>(), &values); }
    };
    return Service<Chosen>().values;
}
