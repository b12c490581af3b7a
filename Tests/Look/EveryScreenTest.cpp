// Shows every example of every registered screen on two phone shapes, and checks how it looks.
//     LookTests --gtest_filter='*/SystemPopup*'      one screen
#include <gtest/gtest.h>

#include "Engine/Log.h"
#include "Framework/Ui/Rehearsal.h"
#include "Support/LookCheck.h"
#include "Support/ScreenPreview.h"

void PrintTo(const ScreenExample& example, std::ostream* out) { *out << example.FullName(); }

struct EveryScreen : testing::TestWithParam<ScreenExample> {};

TEST_P(EveryScreen, LooksRight) {
    Log::SetConsole(LogLevel::Warning);
    for (int height : {1920, 2400}) {  // 9:16 and 9:20
        std::vector<std::string> faults;
        auto add = [&](const std::vector<std::string>& more) { faults.insert(faults.end(), more.begin(), more.end()); };
        Subscription listening = Log::Listen([&](LogLevel level, const std::string& line) {
            if (level == LogLevel::Error) faults.push_back(line);
        });
        ScreenPreview preview(GetParam(), 1080, height);
        add(Rehearsal::LooseWires(preview.View()->node));
        preview.Settle();
        if (ViewBase* view = preview.View()) {
            add(FindDisplayFaults(view->node));
            add(FindInputFaults(view->node));
            view->Hide();
        }
        preview.Run(1);
        if (preview.View() && preview.View()->IsShow()) faults.push_back("it is still shown after Hide()");
        for (const std::string& fault : faults) ADD_FAILURE() << "at 1080 x " << height << ": " << fault;
    }
}

INSTANTIATE_TEST_SUITE_P(, EveryScreen, testing::ValuesIn(ScreenExample::All()),
                         [](const auto& test) { return test.param.FullName(); });
