/*
 * Fills a settings record from its part of Settings.json, which is parsed once; without such a
 * part the record is left as it was.
 */
#include "Framework/Settings.h"

#include "Engine/Assets/Assets.h"

void ReadSettings(const TypeInfo& type, void* record) {
    struct File {
        Json json;
        File() {
            if (auto text = Service<Assets>().ReadFile("Settings.json")) json = Json::Parse(*text, "Settings.json");
        }
    };
    if (const Json* part = Service<File>().json.Find(type.name))
        ReadJson(*part, type, record, {.source = "Settings.json", .strict = true});
}
