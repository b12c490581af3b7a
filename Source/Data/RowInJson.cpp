#include "Data/RowInJson.h"

#include <cstring>

#include "Data/TableInfo.h"

bool ReadRowPointer(const Json& key, const TypeInfo& type, void* pointer) {
    // The table is found by name, as records may point at row types that are only forward-declared.
    const TableInfo* table = type.name.ends_with(" *") ? FindTable(type.name.substr(0, type.name.size() - 2)) : nullptr;
    if (!table || table->isConfig) return false;
    const TableColumn& column = table->columns.front();
    std::string wanted = key.Write();
    for (const void* row : table->rows()) {
        std::string id;
        WriteJson(id, *column.type, static_cast<const char*>(row) + column.offset);
        if (id != wanted) continue;
        std::memcpy(pointer, &row, sizeof row);
        return true;
    }
    return false;
}
