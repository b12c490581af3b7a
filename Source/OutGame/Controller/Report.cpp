/*
 * Checks a report, sends it, and once the server has accepted it adds the player to a JSON list in
 * Preferences, which IsAlreadyReport reads. A refused report isn't remembered.
 */
#include "OutGame/Controller/Report.h"

#include "Engine/Json.h"
#include "Engine/Numbers.h"
#include "Engine/Preferences.h"
#include "OutGame/Controller/Requests.h"
#include "OutGame/OutGameClient.h"

namespace Controller {

static std::string CacheKey() { return OutGameClient::AccountKey("ReportUserCache"); }

static std::vector<std::string> ReportedUsers() {  // A malformed list counts as empty.
    std::vector<std::string> users;
    std::string text = Service<Preferences>().GetText(CacheKey());
    // Parsing may fail; users is assigned only on success and otherwise stays empty.
    if (!text.empty())
        Log::Guard("reading the list of reported players", [&] { users = FromJson<decltype(users)>(text); });
    return users;
}

bool Report::IsAlreadyReport(const std::string& userId) { return Has(ReportedUsers(), userId); }

Task<bool> Report::ReportUser(std::string userId, std::vector<EMTipOff> reasons, std::string message) {
    auto roleId = ParseNumber<int64_t>(userId);
    if (!roleId || reasons.empty()) {
        Log::Info("{}", roleId ? "eMTipOffs不能为空" : "userId 不是 long类型数据");
        co_return false;
    }
    if (!co_await Succeeds(Role_TipOff{*roleId, std::move(reasons), std::move(message)})) co_return false;
    // Reads the list after the wait, so entries saved meanwhile are kept, and adds a player only
    // once.
    if (auto users = ReportedUsers(); !Has(users, userId)) {
        users.push_back(userId);
        Service<Preferences>().SetText(CacheKey(), ToJson(users));
    }
    co_return true;
}

}  // namespace Controller
