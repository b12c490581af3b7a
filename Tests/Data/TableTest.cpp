#include <gtest/gtest.h>

#include "Data/Tables/Items.h"
#include "Sheets/Sheets.h"

TEST(Table, First) {
    MainLoop loop;
    UseSheet("MailFormat", "Id\tTitle\n5\ta\n3\tb\n");
    EXPECT_EQ(Table::MailFormat::Count(), 2);
    EXPECT_EQ(Table::MailFormat::Get(3)->Title, "b");
}
