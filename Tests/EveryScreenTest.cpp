// Part of the tests of every room that has screens: all that are registered there, or in the rooms below, are built
// from their layouts, shown with an example of their record, and hidden.
#include <gtest/gtest.h>

#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Framework/Ui/Rehearsal.h"

TEST(EveryScreen, IsBuiltShownAndHidden) {
    for (const ScreenClass& screen : ScreenClass::All()) {
        SCOPED_TRACE(screen.type->name);
        std::vector<std::string> errors;
        MainLoop loop;
        Subscription listening = Log::Listen([&](LogLevel level, const std::string& line) {
            if (level == LogLevel::Error) errors.push_back(line);
        });
        auto step = [&](double seconds) {
            for (; seconds > 0; seconds -= 0.025) loop.Step(RealMs(25));
        };
        Service<Assets>().AddContent();
        Ref<ViewBase> view = Rehearsal().Show(screen);
        for (std::string& loose : Rehearsal::LooseWires(view->node)) errors.push_back(std::move(loose));
        step(1);
        if (view) view->Hide();
        step(1);
        EXPECT_FALSE(view && view->IsShow());
        for (const std::string& error : errors) ADD_FAILURE() << error;
    }
}
