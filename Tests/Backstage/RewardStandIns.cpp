// Minimal popups for the records that server actions open. Each is registered only while the game has no screen for its
// record; delete this file once all of them have one.
#include <gtest/gtest.h>

#include "Framework/Ui/View.h"
#include "OutGame/AccountParams.h"

class NickNameStandIn final : public Popup<NickNameParam> {};

template <class... StandIn>
class StandIns final : public testing::Environment {
    void SetUp() override { (Register<StandIn>(), ...); }

    template <class T>
    static void Register() {
        auto draws = [](const ScreenClass& screen) { return screen.record == &TypeOf<typename T::Param>(); };
        if (std::ranges::any_of(ScreenClass::All(), draws)) return;
        static const component::Registration<T> component;
        static const view::Registration<T> screen;
    }
};

static const auto* standIns = testing::AddGlobalTestEnvironment(new StandIns<NickNameStandIn>);
