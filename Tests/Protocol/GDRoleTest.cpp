#include "Protocol/GDRole.h"

#include <gtest/gtest.h>

#include "Rpc/Kiv.h"

TEST(GDRole, APatchLeavesTheRestWhereItIs) {
    DataRoot root;
    root.role.lv = 7;
    root.role.units[5001] = {.id = 5001, .level = 3, .quantity = 2, .skins = {1, 2}};
    root.role.items[101] = {.id = 101, .quantity = 500};
    root.role.wavePass.wavePassLevel = 4;
    const GDUnit* unit = root.role.units.Get(5001);

    DataRoot after = root;
    after.role.units[5001].level = 4;
    after.role.items[102].quantity = 9;
    KivValue patch = KivUtils::Difference(root, after);
    EXPECT_EQ(KivUtils::B2J(patch), R"({"role":{"units":{"5001":{"level":4}},)"
                                    R"("items":{"102":{"id":0,"quantity":9,"lastResetTime":0}}}})");

    KivUtils::B2O(patch, root);
    EXPECT_EQ(root.role.units.Get(5001), unit);
    EXPECT_EQ(root, after);
}
