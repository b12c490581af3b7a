// Measures the stand-alone server from outside: what survives `kill -9` amid purchases, and purchases per second.
//     server-crash build/release/Tools/server [PORT]
#include <set>

#include "Data/TableInfo.h"
#include "Data/Tables/Shops.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Scope.h"
#include "Rpc/Sender.h"
#include "Server/LocalServers.h"
#include "ServerProcess.h"

namespace {

int Product() { return Table::ShopConfig::Get().MythicStoneProductIds.front(); }

struct Buyer {
    Login_AuthUserR login;
    Own<Sender> sender;
    int confirmed = 0;  // The purchase count in the latest reply.
    int lost = 0;       // Confirmed purchases that were missing at a later login.
    bool isBuying = false;

    // Runs until a reply isn't Ok, and counts only purchases whose good reply arrived. A purchase
    // that was stored but never answered makes the stored count higher than confirmed, which is no
    // loss.
    Task<> Buy(std::string url) {
        sender = Make<Sender>();
        sender->options.url = url;
        co_await sender->Connect({.token = login.roleToken});
        auto reply = co_await sender->Send(Role_Login{});
        if (!reply.Ok()) throw std::runtime_error("the login failed: " + reply.error);
        int kept = reply.data.role->GetBuyCount(Product());
        // With 40 confirmed and 38 stored, two are lost; with 41 stored, max keeps the surplus
        // from cancelling an earlier loss. The stored count then becomes the baseline, so the next
        // login doesn't count the same loss again.
        lost += std::max(0, confirmed - kept);
        confirmed = kept;
        isBuying = true;
        while ((co_await sender->Send(Shop_BuyProduct{Product()})).Ok()) ++confirmed;
    }
};

// A server process with rich players.
class World {
  public:
    // Enrolls the players through a server object in this process, on the folder and key file that
    // the child process gets later. The buyers log in to that child with the tokens they receive
    // here.
    World(std::string program, int port, size_t players) : buyers(players), process(std::move(program), port) {
        const auto& folder = process.folder;
        auto server = Make<GameServer>(GameServerSettings{.folder = folder, .key = SharedKey(folder / "server.key")});
        for (size_t i = 0; i < players; ++i) {
            Player& player = server->Enroll("test", std::to_string(i));
            player.LogIn({});
            player.role.AddItem(ItemType::Diamond, 1'000'000'000);
            buyers[i].login = server->Admit(player);
        }
    }

    void Start() {
        process.Start();
        for (Buyer& buyer : buyers) running.Start(buyer.Buy(process.url));
        RunUntil([&] { return std::ranges::all_of(buyers, &Buyer::isBuying); });
    }

    void Kill() {
        process.Kill();
        RunFor(0.05);  // Replies that were under way still count.
        // The tasks end before the senders are reset, because Buy works through its sender.
        // Clearing isBuying makes the next Start wait for new logins, while confirmed stays for
        // comparison with what the server kept.
        running.End();
        for (Buyer& buyer : buyers) {
            buyer.sender.Reset();
            buyer.isBuying = false;
        }
    }

    int Sum(int Buyer::* count) const {
        int sum = 0;
        for (const Buyer& buyer : buyers) sum += buyer.*count;
        return sum;
    }

    std::set<std::string> Drafts() const {
        std::set<std::string> names;
        for (const auto& entry : std::filesystem::directory_iterator(process.folder)) {
            if (entry.path().string().contains(".kiv.")) names.insert(entry.path());
        }
        return names;
    }

  private:
    std::vector<Buyer> buyers;
    ServerProcess process;
    // Declared last and so destroyed first, while the buyers that its tasks refer to still exist.
    Scope running;
};

bool SurvivesKills(const std::string& program, int port) {
    constexpr int Kills = 30, Players = 12;
    World world(program, port, Players);
    int losses = 0, lost = 0;
    std::set<std::string> drafts;
    world.Start();
    for (int i = 0; i < Kills; ++i) {
        // The kill comes 7 ms later each round, from 0.1 s to 0.303 s after the logins, so it hits
        // different moments of the work.
        RunFor(0.1 + 0.007 * i);
        world.Kill();
        // Collected before the restart, so the check after the loop can tell which of these files
        // are still there.
        drafts.merge(world.Drafts());
        world.Start();
        // The sum is a running total: if it goes from 2 to 5, losses grows by one kill, not by
        // three.
        int before = std::exchange(lost, world.Sum(&Buyer::lost));
        losses += lost > before;
    }
    auto left = std::ranges::count_if(drafts, [](const auto& file) { return std::filesystem::exists(file); });
    fmt::print("{} kills, {} players, {} purchases: {} kills lost {} confirmed purchases; {} of {} drafts survived\n",
               Kills, Players, world.Sum(&Buyer::confirmed), losses, lost, left, drafts.size());
    return lost == 0 && left == 0;
}

void MeasureThroughput(const std::string& program, int port) {
    constexpr int Players = 200, Duration = 5;
    World world(program, port, Players);
    world.Start();
    // Early buyers already purchase while others still log in, so that head start is subtracted.
    int before = world.Sum(&Buyer::confirmed);
    RunFor(Duration);
    fmt::print("{} players: {} purchases a second\n", Players, (world.Sum(&Buyer::confirmed) - before) / Duration);
}

}  // namespace

int main(int count, char** words) {
    if (count < 2) {
        fmt::print(stderr, "server-crash SERVER_PROGRAM [PORT]\n");
        return 2;
    }
    MainLoop loop;
    Service<Assets>().AddContent();
    TableSheetHelper::LoadTable();
    int port = count > 2 ? std::atoi(words[2]) : 17340;
    bool survives = SurvivesKills(words[1], port);
    MeasureThroughput(words[1], port);
    return survives ? 0 : 1;
}
