// A table whose rows are files of their own, such as Content/DataTables/Emote/wave.json. Their record has a member Id.
//     ResourceTable<int, Emote> emotes;
//     emotes.LoadData();
//     if (const Emote* emote = emotes.GetData(7)) ...
// The tables that designers edit as a whole are in Data/Tables/; see Data/Table.h.
#pragma once

#include <algorithm>
#include <stdexcept>

#include "Data/TableConfig.h"
#include "Engine/OrderedMap.h"

template <class Key, class Row>
class ResourceTable {
  public:
    void LoadData() {  // Throws if two rows have the same id. Invalid files are logged and left out.
        OrderedMap<Key, std::shared_ptr<const Row>> loaded;
        for (const std::string& address : Service<Assets>().List<Asset>(fmt::format("DataTables/{}", NameOf<Row>()))) {
            auto file = Service<Assets>().Load<Asset>(address);
            if (!file) continue;
            if (loaded.contains(file->values.Id))
                throw std::runtime_error(fmt::format("{}: an earlier row has the same id", address));
            loaded[file->values.Id] = {file, &file->values};
        }
        rows = std::move(loaded);
    }

    const Row* GetData(const Key& id) const {  // Null if there is no such row.
        const auto* row = rows.Get(id);
        return row ? row->get() : nullptr;
    }
    std::vector<const Row*> GetDatas() const {
        std::vector<const Row*> all;
        for (const auto& [id, row] : rows) all.push_back(row.get());
        return all;
    }
    std::vector<Key> GetIds() const {  // In the order of the files' names.
        std::vector<Key> ids;
        for (const auto& [id, row] : rows) ids.push_back(id);
        return ids;
    }
    std::vector<Key> GetSortedIds() const {
        std::vector<Key> ids = GetIds();
        std::ranges::sort(ids);
        return ids;
    }
    Key GetId(size_t index) const { return GetIds().at(index); }

    void Release() {  // Unloads the rows.
        rows.clear();
        Service<Assets>().Sweep();
    }

  private:
    using Asset = TableConfig<Row>;
    OrderedMap<Key, std::shared_ptr<const Row>> rows;
};
