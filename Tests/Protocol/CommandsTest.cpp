/*
 * Pins the exact bytes of an encoded command, the wire names of messages and the names of the
 * error codes. The expected values are written out by hand, so a change in the encoding or in an
 * enum shows up here.
 */
#include <gtest/gtest.h>

#include "Data/Tables/Items.h"
#include "Engine/Assets/Assets.h"
#include "Protocol/Commands.h"
#include "Protocol/ErrorCodes.h"
#include "Protocol/Pushes.h"
#include "Rpc/Sender.h"

TEST(Commands, EncodeToTheWireFormat) {
    std::string frame = KivUtils::O2D(ClientMsg{.seq = 1,
                                                .time = 1000,
                                                .cmd = WireName<Unit_Upgrade>(),
                                                .body = BinaryOf(KivUtils::O2D(Unit_Upgrade{.configId = 5}))});
    std::string hex;
    // The cast makes each byte a number from 0 to 255, which prints as two digits.
    for (char byte : frame) hex += fmt::format("{:02x}", static_cast<uint8_t>(byte));
    EXPECT_EQ(hex,
              "0804050373657101010000000504"
              "74696d6502e803000000000000"
              "0503636d64050c756e69745f75706772616465"
              "0504626f64790711"
              "08010508636f6e66696749640105000000");
    EXPECT_EQ(WireName<RIM_NewMsgNotify>(), "rim_newmsgnotify");
}

TEST(ErrorCodes, HaveNamesInAllRanges) {
    EXPECT_EQ(EnumName(EErrorCode::SUCCESS), "SUCCESS");
    EXPECT_EQ(EnumValue<EErrorCode>("USER_IS_BAN"), EErrorCode{1006});
    EXPECT_EQ(EnumName(EErrorCode{5507}), "UNIT_RESET_ONLY_MYTH");
    EXPECT_EQ(EnumName(EErrorCode{90006}), "IAP_EXCEPTION_USER_CANCELED");
    // A value between the known ranges has an empty name.
    EXPECT_EQ(EnumName(EErrorCode{5508}), "");
}

TEST(ErrorCodes, AllHaveATextForThePlayer) {
    MainLoop loop;
    Service<Assets>().AddContent();
    // Zero is success and needs no text.
    for (const auto& [value, name] : EnumOf<EErrorCode>().values)
        if (value != 0) EXPECT_TRUE(Table::Text::Has(fmt::format("errorcode_{}", name))) << name;
}
