/*
 * Binds a dot to the registry under its reddotType, which SetValues must fill first.
 */
#include "Screens/Common/ReddotView.h"

#include "OutGame/Controller/ReddotRegistry.h"

REGISTER_SCREEN(ReddotView);

void ReddotView::Apply(const Json& values) {
    SetValues(values);
    Controller::ReddotRegistry::BindReddot(static_cast<Controller::EReddot>(reddotType), *this);
}
