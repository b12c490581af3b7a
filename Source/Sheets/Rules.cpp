#include "Sheets/Rules.h"

#include "Data/Tables/Items.h"

using namespace Table;

namespace Rules {

static const Rule rules[] = {
    Each(&MailFormat::KeepTime, "is below 0", [](float time) { return time >= 0; }),
};

std::span<const Rule> All() { return rules; }

}  // namespace Rules
