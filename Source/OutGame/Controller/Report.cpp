#include "OutGame/Controller/Report.h"

#include "Engine/Json.h"
#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Preferences.h"

bool Controller::Report::IsAlreadyReport(std::string_view userId) {
    std::vector<std::string> reported;
    Log::Guard("the reported players", [&] {
        reported = FromJson<std::vector<std::string>>(Service<Preferences>().GetText("ReportUserCache", "[]"));
    });
    return std::ranges::find(reported, userId) != reported.end();
}
