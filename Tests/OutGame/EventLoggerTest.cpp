/*
 * Checks which events reach the native side and in what exact JSON, using a recorder in place of
 * the SDK. Events sent before there is a player's record are dropped, not queued; later ones carry
 * the roleId.
 */
#include <gtest/gtest.h>

#include "OutGame/EventLogger.h"
#include "OutGame/OutGameClient.h"
#include "Platform/Bridge.h"

namespace {
class Recorder final : public NativeSdk {
  public:
    void Send(std::string request) override { sent += request + "\n"; }
    std::string sent;
};
}  // namespace

TEST(EventLoggerTest, SendsEventsOnlyAfterLogin) {
    MainLoop loop;
    // The SDK owns the recorder; this pointer only reads from it.
    auto* native = new Recorder;
    SDK::Connect(Own<NativeSdk>(native));
    EventLogger::C_Error("ClearWave", "nobody is there yet");
    EventLogger::LoginStep("Connect");
    EXPECT_EQ(native->sent, "");

    OutGameClient::Instance().root = std::make_shared<DataRoot>();
    OutGameClient::Role().id = 77;
    EventLogger::ShopImp_TriggerOpen(false, {3, 7});
    EventLogger::C_Error("ClearWave", std::string(97, 'x') + "金币");
    // Neither this second error for ClearWave nor an event that brings its own roleId is sent.
    EventLogger::C_Error("ClearWave", "again");
    TGAHelper::SendGameEvent("Taken", {{"roleId", 1}});
    EXPECT_EQ(
        native->sent,
        R"({"action":"report_log_post","extra":{"eventName":"C_Shop_imp","eventType":"track","extra":{"placement":"trigger_firstopen","shop_list":"[3,7]","roleId":77}}})"
        "\n"
        R"({"action":"report_log_post","extra":{"eventName":"C_Error","eventType":"track","extra":{"even_tname":"ClearWave","msg":")" +
            std::string(97, 'x') +
            R"(金币","roleId":77}}})"
            "\n");
}
