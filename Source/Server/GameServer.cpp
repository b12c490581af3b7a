/*
 * Keeps all players in memory, runs their commands and records the payments that are reported over
 * HTTP. Answer looks a command up in the table that the constructor fills, runs its handler on the
 * player's record, and takes back the record and the queued pushes if it is refused. Find puts a
 * role into `unsaved`. Update then hands over the queued pushes, saves the roles that are due, and
 * lets the RPC server release messages only for roles that are no longer in that set. Load has to
 * come before serving, because it restores the records, the index by user and the last ids.
 */
#include "Server/GameServer.h"

#include <ranges>

#include "Data/ResetCalculator.h"
#include "Data/TableInfo.h"
#include "Data/Tables/Items.h"
#include "Engine/Log.h"
#include "Engine/Random.h"
#include "Protocol/ChatPause.h"
#include "Protocol/Pushes.h"
#include "Rpc/KivBytes.h"
#include "Server/Modules.h"
#include "Server/Publisher.h"
#include "Server/ServerAddress.h"
#include "Simulation/Ticket.h"

namespace {

constexpr int64_t TicketSeconds = 2 * 86400;
constexpr RealSeconds SaveRetry{1};
constexpr size_t MaxPaidOrders = 20;  // Remembered per player, because the publisher may report a payment twice.

// Runs while the const member `settings` is being initialized, so the rest of the server sees only
// the completed values.
GameServerSettings WithDefaults(GameServerSettings settings) {
    for (std::string* key : {&settings.key, &settings.publisherKey, &settings.relayKey}) {
        if (key->empty()) *key = Publisher::NewSecret();
    }
    auto& relay = settings.publicRelay;
    if (!settings.publicUrl.empty()) {
        ServerAddress own = ServerAddress::Parse(settings.publicUrl, "publicUrl");
        settings.publicUrl = own.url;
        if (relay.host.empty()) relay.host = own.host;
        // Values that were set explicitly win. Otherwise a remote publicUrl with port 443 gives
        // the relay port 443 too, while a loopback one leaves it at 0, which becomes relayPort
        // below.
        if (!relay.port && !own.IsLoopback()) relay.port = own.port;
    }
    if (relay.host.empty()) relay.host = "127.0.0.1";
    if (!relay.port) relay.port = settings.relayPort;
    return settings;
}

int32_t SecretSeed() {
    uint32_t bits = 0;
    Random::Secret({reinterpret_cast<uint8_t*>(&bits), sizeof bits});
    // The remainder lies between 0 and 2,147,483,646, so the seed lies between 1 and
    // 2,147,483,647. For example, 4,294,967,295 leaves 1 and gives 2.
    return static_cast<int32_t>(bits % INT32_MAX) + 1;  // 0 stands for no roll.
}

RpcAnswer AnswerTo(const Refusal& refusal) {
    RpcAnswer answer{.code = static_cast<int>(refusal.code), .error = refusal.what()};
    // A refusal's own text goes first, then the text table, and the bare name of the code is the
    // last resort.
    if (!answer.error.empty()) return answer;
    std::string name(EnumName(refusal.code));
    const Table::Text* text = Table::Text::Get("errorcode_" + name);
    answer.error = text ? text->zh_cn : name;
    return answer;
}

}  // namespace

GameServer::GameServer(GameServerSettings chosen)
    : settings(WithDefaults(std::move(chosen))),
      newSeed(SecretSeed),
      web(Make<WebServer>(settings.port, "127.0.0.1",
                          WebServerLimits{
                              .body = RpcServer::MaxLoginBytes,
                              .socket = {.message = RpcServer::MaxMessageBytes, .queue = 2 * RpcServer::MaxKeptBytes},
                          })),
      rpc(Make<RpcServer>(RpcRules{
          .open = [this](const std::string& token) { return Open(token); },
          .answer = [this](const RpcCall& call) { return Answer(call); },
          .holdsMessages = true,
      })),
      update(Loop().On(Phase::Late, {this, &GameServer::Update})) {
    // All handlers are registered and all players loaded before rpc->Serve, so no command meets a
    // half-filled table.
    AddLoginCommands();
    AddRoleCommands(*this);
    AddBattleCommands(*this);
    AddQuestCommands(*this);
    AddShopCommands(*this);
    AddCollectionCommands(*this);
    AddChatCommands(*this);
    AddMailCommands(*this);
    AddContractCommands(*this);
    Load();
    rpc->Serve(*web);
    web->On("/publisher/paid", [self = Ref(this)](HttpRequest request) -> Task<HttpReply> {
        // The handler holds only a weak link to the server, which may be gone by the time a
        // request arrives.
        if (!self) co_return HttpReply{.status = 503};
        auto paid = Ticket::Check(request.body, self->settings.publisherKey, DateTime::UtcNow().UnixSeconds());
        // The realm is compared as well, so that a ticket signed with the same key for another
        // purpose doesn't count as a payment. In a payment ticket, `user` holds the order.
        if (!paid || paid->realm != "payment") co_return HttpReply{.status = 403};
        Player* buyer = self->Paid(paid->user);
        // Saves at once instead of at the end of the frame, so 200 is sent only after Save has
        // succeeded. After a 503 the payment can be reported again, since Paid recognizes an order
        // it has already booked.
        co_return HttpReply{.status = !buyer ? 404 : self->Save({buyer}) ? 200 : 503};
    });
}

// ---- players --------------------------------------------------------------------------------------------------------

// Older files hold only the battle in progress.
static void AddFormerBattle(PlayerFile& file, const std::string& bytes) {
    struct Former {
        std::optional<GDInGame> battle;
    };
    // Decodes the same bytes a second time, as a record with just the old field. A file without
    // that field keeps the battles it has.
    auto former = KivUtils::D2O<Former>(bytes);
    if (former.battle) file.battles = {{.roomName = file.role.enteredRoomId, .progress = std::move(*former.battle)}};
}

void GameServer::Load() {
    // Without a folder `store` stays empty, which the other methods take as "memory only".
    if (settings.folder.empty()) return;
    for (auto& [id, bytes] : store.emplace(settings.folder).Load()) {
        // The try block is inside the loop, so one bad file is set aside and the others still
        // load.
        try {
            auto file = KivUtils::D2O<PlayerFile>(bytes);
            if (file.role.id != id) throw std::runtime_error("it doesn't hold this player's record");
            AddFormerBattle(file, bytes);
            // Ids must ascend even if the clock was set back.
            for (const RMailUserMail& mail : file.mail) lastId = std::max(lastId, mail.id);
            for (const RIMMsg& message : file.messages) lastId = std::max(lastId, message.id);
            roles.try_emplace(file.role.platformUId, id);
            // The original bytes are kept so that Save can tell whether the record has changed.
            players.try_emplace(id, *this, std::move(file)).first->second.saved = std::move(bytes);
        } catch (const std::exception& error) {
            store->SetAside(id, error.what());
        }
    }
    // With 10,250 as the highest stored role, the next new one is 10,251. An empty store leaves
    // the start value, so the first is 10,001.
    lastRole = std::max(lastRole, store->HighestRole());
}

void GameServer::SaveDue() {
    std::vector<Player*> due;
    for (int64_t id : unsaved) {
        // The players are collected first because Save erases from `unsaved`, which would break
        // this loop. Those whose last save failed are skipped until their retry time.
        if (Player& player = players.at(id); Loop().RealTime() >= player.saveAt) due.push_back(&player);
    }
    if (store && store->PrefersBatch(due.size())) {
        Save(due);
    } else {
        // Saved one by one, a failure holds back only the player concerned; in a batch it holds
        // back the whole group.
        for (Player* player : due) Save({player});
    }
    if (store) store->Update();
}

bool GameServer::Save(const std::vector<Player*>& group) {
    PlayerStore::Records changed;
    try {
        for (const Player* player : group) {
            // Without a store the text is empty, like `saved`, so nothing counts as changed and
            // the save succeeds.
            std::string bytes = store ? KivUtils::O2D(player->file) : "";
            // Find also marks players that were merely read, so the bytes decide whether there is
            // anything to write.
            if (bytes != player->saved) changed[player->role.id] = std::move(bytes);
        }
        if (!changed.empty()) store->Write(changed);
    } catch (const std::exception& error) {
        Log::Error("player {} can't be saved: {}", fmt::join(changed | std::views::keys, ", "), error.what());
        // The group stays in `unsaved`, and SaveDue tries it again after this pause.
        for (Player* player : group) player->saveAt = Loop().RealTime() + SaveRetry;
        return false;
    }
    // Only after Write has succeeded. If `saved` were updated earlier, a retry would find no
    // difference and report unsaved data as saved.
    for (auto& [id, bytes] : changed) players.at(id).saved = std::move(bytes);
    for (Player* player : group) unsaved.erase(player->role.id);
    return true;
}

void GameServer::OnEnd() {
    // Cancels the pauses after failed saves, so that SaveDue leaves nobody out.
    for (auto& [id, player] : players) player.saveAt = {};
    SaveDue();
    if (store) Log::Guard("writing the players' files", [this] { store->CatchUp(); });
}

Player* GameServer::Find(int64_t role) {
    auto found = players.find(role);
    if (found == players.end()) return nullptr;
    // The caller gets a pointer it can write through, so the role is marked in advance. Use Look
    // for reading: it spares the next save from encoding the record.
    unsaved.insert(role);
    return &found->second;
}

const Player* GameServer::PlayerOf(const std::string& user) const {
    auto found = roles.find(user);
    return found == roles.end() ? nullptr : Look(found->second);
}

Player& GameServer::Enroll(const std::string& platform, const std::string& user) {
    // The platform that the client claims is ignored.
    if (const Player* known = PlayerOf(user)) return *Find(known->role.id);
    int64_t id = ++lastRole;
    // References into a std::map stay valid when other players are added, so callers may hold on
    // to the result.
    Player& player = players.try_emplace(id, *this, PlayerFile{}).first->second;
    player.role.id = id;
    player.role.platform = platform;
    player.role.platformUId = user;
    roles[user] = id;
    unsaved.insert(id);
    return player;
}

const Player* GameServer::Look(int64_t role) const {
    auto found = players.find(role);
    return found == players.end() ? nullptr : &found->second;
}

GDRoomInfo GameServer::RoomInfoFor(const Player& player) const {
    std::string ticket = player.role.roomInfo.license;
    int64_t now = DateTime::UtcNow().UnixSeconds();
    // The check is made as if it were a day later, so a ticket is reused only while more than
    // about half of its two days is left. An empty ticket, or one signed with another key, is
    // replaced as well.
    bool lasts = Ticket::Check(ticket, settings.relayKey, now + TicketSeconds / 2).has_value();
    if (!lasts) {
        Ticket issued{.realm = "battle", .user = std::to_string(player.role.id), .expires = now + TicketSeconds};
        ticket = issued.Sign(settings.relayKey);
    }
    const auto& [host, port] = settings.publicRelay;
    return {.nameServer = host, .license = ticket, .useNameServer = true, .port = port};
}

// Normally this is the current time in milliseconds. If that isn't above the last id, as with two
// calls in one millisecond or a clock that was set back, it counts up by one: after 5000 comes
// 5001.
int64_t GameServer::NextId() { return lastId = std::max(lastId + 1, NowMs()); }

void GameServer::WhileOffline(Player& player, const std::function<void()>& changes) {
    size_t pushes = outbox.size();
    // Put back after the changes, so that the next reply is still compared with what the client
    // knew before them.
    std::optional<GDRole> synced = player.synced;
    changes();
    player.synced = std::move(synced);
    // Cuts off only what `changes` has queued; earlier pushes stay.
    outbox.resize(pushes);
}

Player* GameServer::Paid(const std::string& order) {
    for (auto& [id, player] : players) {
        auto& paid = player.file.paidOrders;
        // A repeated report ends here, before the product is added a second time.
        if (Has(paid, order)) return &player;
        const int* product = player.file.orders.Get(order);
        if (!product) continue;
        // `product` points into the entry of `orders`, so both uses of it must come before the
        // erase below.
        player.role.orderList.push_back({*product});
        Push(id, CallBackSuccess{*product});
        player.file.orders.erase(order);
        paid.push_back(order);
        // The 21st order pushes out the oldest.
        if (paid.size() > MaxPaidOrders) paid.erase(paid.begin());
        unsaved.insert(id);
        return &player;
    }
    Log::Warning("the publisher reported a payment for an unknown order");
    return nullptr;
}

void GameServer::Update() {
    for (int64_t id : unsaved) {
        ResetCalculator::ClockScope serverClock(DateTime::UtcNow, timeOffset);
        players.at(id).PushItemChanges();
    }
    // The outbox is emptied before the first push is handed over. The RPC server holds messages,
    // so sending them ahead of the save doesn't confirm anything yet.
    for (const auto& [role, name, body] : std::exchange(outbox, {})) rpc->Push(role, name, body);

    // One save covers all of a player's commands in this frame. Nothing is confirmed to them until it has succeeded.
    SaveDue();
    // A role whose save failed is still in `unsaved`, so its messages wait for a later frame.
    rpc->Release([this](int64_t role) { return !unsaved.contains(role); });
}

// ---- commands -------------------------------------------------------------------------------------------------------

std::optional<RpcAnswer> GameServer::Answer(const RpcCall& call) {
    auto known = commands.find(call.cmd);
    if (known == commands.end()) return AnswerTo(Refusal(EErrorCode::UNKOWN_ERROR, "unknown command"));
    const Command& command = known->second;
    ResetCalculator::ClockScope serverClock(DateTime::UtcNow, timeOffset);
    Player* player = Find(call.role);
    if (player) {
        TableSheetHelper::LoadTable();  // A client in the same process loads them only after its login.
        if (player->HasLoggedIn()) player->Renew();
        // The reply to a command with a reward carries this seed, so an old roll must not leak
        // into it.
        player->rollSeed = 0;
    }

    // Copied after Renew, so a refused command doesn't take back the renewal. The number of pushes
    // is noted at the same point for the same reason.
    PlayerFile before = player ? player->file : PlayerFile();
    size_t pushes = outbox.size();
    auto undo = [&] {
        if (player) player->file = std::move(before);
        outbox.resize(pushes);
    };
    auto refuse = [&](const Refusal& refusal) {
        undo();
        // A command whose record declares no Reply gets no answer, even if it is refused.
        return command.isAnswered ? std::optional(AnswerTo(refusal)) : std::nullopt;
    };
    try {
        if (beforeCommand) beforeCommand(call.cmd);
        DemandChatPause(call);
        if (call.cmd == WireName<Role_Login>()) {
            RpcAnswer answer = *command.run(&Demand(player, EErrorCode::LOADUSER_FAILED), call.body);
            // Login skips the check below, which it couldn't pass yet. The session is stored only
            // once the handler has succeeded, so a failed login leaves the former session in
            // charge.
            player->session = call.session;
            return answer;
        }
        // After a login with session 7, calls from session 5 are refused. Session 0 is exempt from
        // the comparison.
        bool isLoggedIn = player && player->HasLoggedIn() && (call.session == 0 || call.session == player->session);
        // HTTP commands work without a player, and On passes their handlers just the command.
        Demand(command.isHttp || isLoggedIn, EErrorCode::LOADUSER_FAILED);
        return command.run(player, call.body);
    } catch (const Refusal& refusal) {
        return refuse(refusal);
    } catch (const KivError& error) {
        return refuse(Refusal(EErrorCode::UNKOWN_ERROR, error.what()));
    } catch (...) {
        // Other exceptions aren't turned into an answer, but the record and the outbox are still
        // restored before they travel on.
        undo();
        throw;
    }
}

// Each line reaches many players, so the server takes them no faster than the client sends them. A few may come at
// once, as after a restart of the client.
void GameServer::DemandChatPause(const RpcCall& call) {
    constexpr double LinesAtOnce = 3;
    bool isLine = call.cmd == WireName<Chat_WorldChat>() || call.cmd == WireName<Chat_PrivateChat>();
    if (!isLine || call.session == 0) return;
    RealSeconds& next = chatPauses[call.role];
    // From a standstill at time T with a pause P, three lines move `next` to T+P, T+2P and T+3P.
    // The fourth finds T+3P above the limit of T+2P and is refused until P has passed.
    if (next > Loop().RealTime() + ChatPause * (LinesAtOnce - 1))
        throw Refusal::WithText(EErrorCode::CHAT_BLOCKED, "popup_chat_tips_2");
    // Starting from the current time at the earliest keeps a long silence from earning more than
    // three lines at once.
    next = std::max(next, Loop().RealTime()) + ChatPause;
}

std::map<std::string, const TypeInfo*> GameServer::Commands() const {
    std::map<std::string, const TypeInfo*> all;
    for (const auto& [name, command] : commands) all[name] = command.record;
    return all;
}

RpcAnswer GameServer::Reply(Player* player, KivValue reply, bool withRole) {
    // On calls this after the handler has run, so the difference includes the handler's changes.
    if (player && withRole) (*reply.AsDocument())["role"] = player->Changes();
    return {.body = KivUtils::B2D(reply)};
}
