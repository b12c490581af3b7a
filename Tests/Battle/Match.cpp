/*
 * Runs whole game clients for the tests, each on its own main loop, with the game server's answers
 * and the network replaced by objects in memory. A client's session reaches the relay through a
 * TestConnection, which can delay, silence or cut the traffic. Code that touches a client's
 * singletons has to run while its loop is current, which Do() arranges. Match keeps one client's
 * loop current and needs no relay; CoOp steps two clients and then pumps the relay between them.
 * Time passes only when a test steps.
 */
#include "Match.h"

#include <deque>

#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Skills/Skill.h"
#include "Battle/Units/Monster.h"
#include "Data/TableInfo.h"
#include "Data/Tables/Units.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Engine/Random.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"
#include "Loops.h"
#include "OutGame/OutGameClient.h"
#include "Simulation/Ticket.h"

namespace match {

GDRoomPlayer Participant(std::string userId, int seat, bool isAI) {
    return {.userId = userId,
            .nickName = "player " + userId,
            .level = 5,
            .isAI = isAI,
            .playerIndex = seat,
            .dailyLuckId = -1};
}

// Wraps the client's end of a connection and registers itself with the client, so that GoSilent()
// and Inject() can reach it.
struct TestConnection final : Connection {
    TestConnection(std::unique_ptr<Connection> connection, Client& client)
        : connection(std::move(connection)), client(client) {
        client.connection = this;
    }
    ~TestConnection() override {
        // Destroying the wrapped connection would close it, and the relay would notice. A silent
        // one is handed to the client instead, which keeps it open.
        if (silentFrom) client.abandoned.push_back(std::move(connection));
        // After a rejoin a newer connection may have registered already; its pointer must not be
        // cleared.
        if (client.connection == this) client.connection = nullptr;
    }
    void Send(std::string_view message) override {
        if (silentFrom) return;
        client.sent += message.size();
        connection->Send(message);
    }
    bool Receive(std::string& message) override {
        if (IsDeaf()) return false;
        // Stamps each message with the step at which it may be read: the current step rounded down
        // to a multiple of 3, plus the lag. With a lag of 6, messages found at steps 9, 10 and 11
        // are all due at 15, those of step 12 at 18. Due steps don't decrease while the lag stays
        // the same, so checking the front is enough.
        for (std::string sent; connection->Receive(sent);)
            arriving.emplace_back(client.steps + std::max(client.lag - client.steps % 3, 0), std::move(sent));
        if (arriving.empty() || arriving.front().first > client.steps) return false;
        message = std::move(arriving.front().second);
        arriving.pop_front();
        return true;
    }
    // A silent connection claims to be open even if the wrapped one has closed. A cut overrides
    // both.
    bool Open() const override { return (silentFrom || connection->Open()) && !client.cut; }
    bool IsDeaf() const { return silentFrom && client.steps >= *silentFrom; }
    std::unique_ptr<Connection> connection;
    Client& client;
    std::deque<std::pair<int, std::string>> arriving;
    std::optional<int> silentFrom;  // The step from which nothing arrives any more.
};

Client::Client(Plan settings, Relay* relay) : plan(std::move(settings)), own(NewLoop()), loop(*own), relay(relay) {
    // The services used below belong to the current loop, so this has to come first.
    UseLoop mine(&loop);
    loop.SetUtcMicroseconds(match::Epoch * 1'000'000);
    // Adding the seat gives two clients with the same seed different random numbers: seed 1 yields
    // 1 and 2.
    Service<Random>().Seed(plan.seed + static_cast<uint64_t>(plan.players.front().playerIndex));
    Service<Assets>().AddContent();
    TableSheetHelper::LoadTable();
    SkillController::Initialize();
    for (GDRoomPlayer& player : plan.players) {
        if (!player.units.empty()) continue;
        // Needs the tables loaded above. Players who came with units keep them.
        for (const Table::PlayerUnit& unit : Table::PlayerUnit::Items())
            if (unit.IsOwnable) player.units.push_back({unit.Id, 1, 0});
    }
    log = Log::Listen([this](LogLevel level, const std::string& line) {
        // The other client's errors arrive here too, so only those logged while this client's loop
        // is current are kept.
        if (level == LogLevel::Error && HasLoop() && &Loop() == &loop) errors.push_back(line);
    });
    auto root = std::make_shared<DataRoot>();
    const GDRoomPlayer& self = plan.players.front();
    root->role.id = std::stoll(self.userId);
    root->role.lv = self.level;
    root->role.currentWaveGroup = plan.config.waveGroup;
    // Signed with the same key that CoOp gives to its relay.
    root->role.roomInfo.license = Ticket{"battle", self.userId, match::Epoch + 1'000'000}.Sign(RelayKey);
    OutGameClient::Instance().root = root;
    Sender::Default().answer = [this](const std::string& command, std::string_view body) {
        return Answer(command, body);
    };
    // The assignment is intended: it sets the screens and, if there are any, builds the scenes for
    // them.
    if ((BattleScreens::OfClient() = plan.screens)) {
        Build("Scenes/GameScene", Service<Stage>().Root());
        Build("UI/PersistantCanvas", Service<Stage>().Root());
    }
    // Every connection attempt gets a fresh pair of ends, which is what makes a rejoin possible
    // after the old connection went silent or was cut.
    GameSession::Relay() = [this](const Endpoint&) {
        auto [near, far] = MemoryConnection();
        this->relay->Accept(std::move(far));
        return std::make_unique<TestConnection>(std::move(near), *this);
    };
}

Client::~Client() {
    // The session goes first, while its loop and its connection still work. The log listener
    // captures this client, so it ends before the loop is destroyed.
    Do([] { GameSession::Drop(); });
    log = {};
    own.reset();  // Destroyed here, while the members that it calls back into still exist.
}

// Stands in for the game server. Every command is recorded, and one without a special case gets an
// empty record.
ServerMsg Client::Answer(const std::string& command, std::string_view body) {
    commands.push_back(command);
    std::string reply(EmptyRecord);
    if (command == WireName<InGame_Enter>()) {
        // Kept for Rejoin(), which has to open the session with the config that was entered and
        // not with the plan's.
        running = KivUtils::D2O<InGame_Enter>(body).config;
        reply = KivUtils::O2D(InGame_EnterR{.roomPlayers = plan.players});
    }
    if (command == WireName<Role_CheckContent>()) reply = KivUtils::O2D(Role_CheckContentR{false, "you ****"});
    if (command == WireName<InGame_Finish>()) results.push_back(KivUtils::D2O<InGame_Finish>(body));
    return {.cmd = command, .body = BinaryOf(reply)};
}

void Client::Start(bool isReconnect) {
    UseLoop mine(&loop);
    GameSession::Open(relay ? SessionMode::Shared : SessionMode::Single, isReconnect ? running : plan.config,
                      isReconnect);
    ::Start([session = Ref(GameSession::Current()), loading = loadingSteps]() -> Task<> {
        auto reason = co_await session->Start();
        for (int step = 0; step < loading; ++step) co_await NextFrame();
        // The session may have been dropped during the loading frames; there is nothing left to
        // run then.
        if (loading > 0 && !session) co_return;
        if (reason == ShutdownReason::Ok)
            co_await GameSession::RunGame();
        else
            Log::Error("no session: {}", EnumName(reason));
    }).Detach();
}
void Client::Begin() { Start(false); }
void Client::Rejoin() { Start(true); }
void Client::Disconnect() {
    Do([] { GameSession::Drop(); });
}

// Sending stops at once, receiving later: at step 100 with 5 incoming steps, nothing arrives from
// step 105 on. There must be a connection.
void Client::GoSilent(int incomingSteps) { connection->silentFrom = steps + incomingSteps; }
// Takes the same way as the client's own messages, so it counts as sent and is lost on a silent
// connection.
void Client::Inject(std::string_view message) { connection->Send(message); }

void Client::Step(RealSeconds passed) {
    // Raised before the loop runs, because Receive() compares due steps with it during the step.
    ++steps;
    Do([&] { loop.Step(passed); });
}
bool Client::Started() {
    return Do([] { return InGameController::IsValid() && InGameController::Instance()->IsStarted; });
}

NetPlayer& Client::Player() {
    return Do([]() -> NetPlayer& { return *PlayerContainer::LocalPlayer(); });
}

PlayerUnit& Client::Summon(int unitId) {
    return Do([&]() -> PlayerUnit& {
        // Spawning is a task, so the loop has to settle before its success can be checked. The new
        // unit is then the last one of the player.
        auto unit = UnitSpawnHelper::SpawnPlayer(Player(), unitId);
        loop.Settle();
        if (!unit.Succeeded()) throw std::runtime_error("no unit " + std::to_string(unitId));
        return *Player().Units().back();
    });
}

Monster& Client::Send(int monsterId, float level) {
    return Do([&]() -> Monster& {
        UnitSpawnHelper::SpawnMonster(1, monsterId, level, 0).Detach();
        loop.Settle();
        // Takes the last actor as the one just spawned; the cast throws if that isn't a monster.
        return dynamic_cast<Monster&>(*Controllers::GetOrNew<ActorContainer>().All().back());
    });
}

// The grade rises every 15 waves and stops at 3: wave 14 gives 0, wave 15 gives 1, wave 45 and
// later give 3.
void Client::Fight() {
    Do([&] {
        int wave = WaveController::Instance()->GetWaveCnt();
        if (!Player().IsFull())
            UnitSpawnHelper::SpawnGrade(Player(), static_cast<EUnitGradeType>(std::min(wave / 15, 3)),
                                        Player().GetCount() * 7 + wave)
                .Detach();
        auto& monsters = Controllers::GetOrNew<MonsterContainer>();
        // Iterates over a copy, because taking a boss away may change the container's list.
        for (Monster* boss : std::vector(monsters.AllBoss()))
            if (WaveController::Instance()->GetRemainTime() < 3) boss->TakeAway();
        // Removes monsters from the front until 60 are left. It stops at one that another client
        // runs, which this client must not destroy.
        while (monsters.GetWaveCount() > 60 && monsters.AllMonster().front()->Mine())
            monsters.AllMonster().front()->Destroy();
    });
}

int Client::Kills() { return Player().TotalKill; }
int Client::Monsters() {
    return Do([] { return Controllers::GetOrNew<MonsterContainer>().GetWaveCount(); });
}
int Client::Wave() {
    return Do([] { return WaveController::Instance()->GetWaveCnt(); });
}

}  // namespace match

// The loop stays current for the life of the object, so tests with a single client don't need
// Do(). The start may take up to 100 frames, or 10 seconds.
Match::Match(match::Plan plan) : Client(std::move(plan)), here(std::make_unique<UseLoop>(&loop)) {
    Begin();
    for (int frame = 0; frame < 100 && !Started(); ++frame) Step();
    if (!Started()) throw std::runtime_error("the match hasn't started");
}

// The limit is in game seconds and is divided by the speed to get real ones. The condition is
// checked before every frame and once more at the end, so the last frame still counts.
bool Match::RunUntil(const std::function<bool()>& done, float mostGameSeconds) {
    for (double left = mostGameSeconds / DefaultSpeed; !done() && left > 0; left -= match::Frame.value)
        loop.Step(match::Frame);
    return done();
}
void Match::Run(float gameSeconds) {
    RunUntil([] { return false; }, gameSeconds);
}

// Seat 0 is user "1" and seat 1 is user "2"; 2 - own names the other one. The own player comes
// first, as a plan requires.
match::Plan CoOp::Seat(int own, int waveGroup, BattleScreens* screens) {
    auto self = match::Participant(std::to_string(own + 1), own),
         other = match::Participant(std::to_string(2 - own), 1 - own);
    return {.config = {.sessionName = "", .gameMode = NormalMode, .waveGroup = waveGroup, .maxPlayers = 2},
            .players = {self, other},
            .screens = screens};
}

CoOp::CoOp(int waveGroup, BattleScreens* screensOfFirst, BattleScreens* screensOfSecond)
    : CoOp(Seat(0, waveGroup, screensOfFirst), Seat(1, waveGroup, screensOfSecond)) {}

CoOp::CoOp(match::Plan ofFirst, match::Plan ofSecond, bool waitForStart)
    : first(std::move(ofFirst), &relay), second(std::move(ofSecond), &relay) {
    first.Begin();
    second.Begin();
    // Without waiting, the caller has to step the clients until they have started.
    if (waitForStart && !RunUntil([this] { return first.Started() && second.Started(); }, 30))
        throw std::runtime_error("the match hasn't started");
}

// The relay comes last, so what the clients send in a step is passed on at its end and read in the
// next one.
void CoOp::Step(RealSeconds passed) {
    first.Step(passed);
    second.Step(passed);
    PumpRelay(passed);
}

void CoOp::PumpRelay(RealSeconds passed) {
    first.Do([&] { relay.Pump(passed); });  // The relay uses the first client's clock.
}

bool CoOp::RunUntil(const std::function<bool()>& done, float mostGameSeconds) {
    constexpr RealSeconds frame{0.025};
    for (double left = mostGameSeconds / DefaultSpeed; !done() && left > 0; left -= frame.value) Step(frame);
    return done();
}
void CoOp::Run(float gameSeconds) {
    RunUntil([] { return false; }, gameSeconds);
}

std::string CoOp::Differences() {
    // No time passes, so the game doesn't move on while the messages arrive. A lag needs as many
    // additional steps.
    for (int i = 0; i < 5 + first.lag + second.lag; ++i) Step(RealSeconds(0));  // Deliver the messages in flight.
    std::string all;
    auto objects = [](match::Client& client) { return client.Do([] { return ClientSession::Runner()->Objects(); }); };
    auto one = objects(first), two = objects(second);
    // The loop below starts from the first client's objects, so one that only the second has shows
    // up just in this count.
    if (one.size() != two.size()) all += fmt::format("{} objects and {}\n", one.size(), two.size());
    for (NetObject* object : one) {
        auto same =
            std::ranges::find(two, object->Id().value, [](const NetObject* other) { return other->Id().value; });
        if (same == two.end())
            all += fmt::format("only one has {}\n", object->Address());
        else
            for (size_t i = 0; i < object->State().size(); ++i) {
                // Words are compared by index up to the length of the first client's state, so the
                // same id must mean the same layout on both.
                uint32_t a = object->State()[i], b = (*same)->State()[i];
                if (a != b)
                    all += fmt::format("{} #{}, word {}: {} and {}\n", object->Address(), object->Id().value, i, a, b);
            }
    }
    return all;
}
