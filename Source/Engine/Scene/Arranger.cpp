#include "Engine/Scene/Arranger.h"

#include "Engine/Log.h"
#include "Engine/MainLoop.h"

namespace {

struct Arrangers {
    std::vector<Ref<Arranger>> all;  // in order of enabling, which mostly puts parents first
    Subscription arranging = Loop().On(Phase::Layout, [this] { Run(nullptr); });

    void Run(const Node* tree) {
        constexpr int mostRounds = 10;  // sizes propagate up the tree and down again within a few passes
        if (!tree)
            std::erase_if(all, [](auto& arranger) { return !arranger || !(arranger->isListed = arranger->Running()); });
        bool changed = true;
        for (int round = 0; changed && round < mostRounds; ++round) {
            changed = false;
            for (size_t i = all.size(); i-- > 0;) {
                Ref<Arranger> arranger = all[i];
                if (!arranger || !arranger->Running() || (tree && !arranger->node.IsBelow(*tree))) continue;
                Log::Guard(arranger->Type().name, [&] { changed |= arranger->Arrange(); });
            }
        }
    }
};

}  // namespace

void Arranger::OnEnable() {
    if (!std::exchange(isListed, true)) Service<Arrangers>().all.emplace_back(*this);
}

void ArrangeNow(Node& tree) { Service<Arrangers>().Run(&tree); }
