// Lets the JSON of a record name a table row by its key: {"TableData": 10001} for a `const Table::Relic*` member.
//     FromJson<RelicItemParam>(text, {.readOpaque = ReadRowPointer})
#pragma once

#include "Engine/Json.h"

bool ReadRowPointer(const Json& key, const TypeInfo& type, void* pointer);  // False if there is no such row.
