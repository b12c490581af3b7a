#include <gtest/gtest.h>

#include "Data/TableInfo.h"
#include "Engine/Assets/Assets.h"

TEST(Content, LoadsAndLinks) {
    MainLoop loop;
    Service<Assets>().AddContent();
    EXPECT_NO_THROW(TableSheetHelper::LoadTable());
    for (const TableInfo* info : AllTables()) EXPECT_EQ(info->state(), table::State::Read) << info->name;
}
