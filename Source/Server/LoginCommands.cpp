// Login commands: the manifest, and session tokens in exchange for logins that the publisher has signed. A session then
// begins with Role_Login, which is in RoleCommands.cpp.
#include "Engine/Json.h"
#include "Engine/Numbers.h"
#include "Server/GameServer.h"
#include "Simulation/Ticket.h"

namespace {

constexpr EErrorCode Banned{-20006}, Refused{-20007};  // The client shows the text and quits.
constexpr int64_t TokenSeconds = 6 * 3600;             // Short, because tokens appear in URLs.
constexpr int64_t SameStartMs = 1000;                  // Starts within this time count in the order of their logins.
constexpr int64_t LongWaitMs = 30'000;  // After it, a start no longer ends the session of a connected device.
constexpr size_t MaxPlatformBytes = 64;

// Returns the user id from a login that the publisher has signed.
std::string UserOf(const std::string& info, const std::string& publisherKey) {
    struct Info {
        std::string encryptCombUser, sign;
    } claimed;
    try {
        claimed = FromJson<Info>(info);
    } catch (const JsonError&) {
        throw Refusal(EErrorCode::LOADUSER_FAILED);
    }
    auto said = Ticket::Check(claimed.sign, publisherKey, DateTime::UtcNow().UnixSeconds());
    Demand(said && said->realm == "login" && said->user == claimed.encryptCombUser, EErrorCode::LOADUSER_FAILED);
    return said->user;
}

}  // namespace

// A token holds a login number and the user's name; role ids can be given to somebody else after a file was lost. The
// number is the time at which the person started the game, in Unix milliseconds.
Login_AuthUserR GameServer::Admit(const Player& player, const std::string& referrer) {
    RpcLogin earlier = LoginOf(referrer, 0);
    int64_t number = earlier.number;
    if (earlier.role != player.role.id) {
        int64_t waited = std::max<int64_t>(0, ParseNumber<int64_t>(referrer).value_or(0));
        int64_t& last = lastLogins[player.role.id];
        last = std::max(last, player.file.loginNumber);
        number = NowMs() - waited;
        // Two clients must not share a number, and a clock that was ahead must not keep the player out.
        if (last > NowMs() || std::abs(number - last) < SameStartMs) number = last + 1;
        last = std::max(last, number);
        // The person may have given up waiting and gone back to a device that was started before.
        if (waited > LongWaitMs && rpc->IsConnected(player.role.id)) number = 0;
    }
    std::string login = fmt::format("{}/{}", number, player.role.platformUId);
    Ticket token{.realm = "role", .user = login, .expires = DateTime::UtcNow().UnixSeconds() + TokenSeconds};
    return {.roleToken = token.Sign(settings.key), .roleId = player.role.id};
}

RpcLogin GameServer::LoginOf(const std::string& token, int64_t now) const {
    auto ticket = Ticket::Check(token, settings.key, now);
    if (!ticket || ticket->realm != "role") return {};
    size_t slash = ticket->user.find('/');
    int64_t number = ParseNumber<int64_t>(ticket->user.substr(0, slash)).value_or(0);
    if (slash == ticket->user.npos) {  // Older servers issued tokens with a role id alone.
        const Player* player = Look(number);
        return player && player->file.loginNumber == 0 ? RpcLogin{number} : RpcLogin();
    }
    const Player* player = PlayerOf(ticket->user.substr(slash + 1));
    return player ? RpcLogin{player->role.id, number} : RpcLogin();
}

RpcLogin GameServer::Open(const std::string& token) {
    RpcLogin login = LoginOf(token, DateTime::UtcNow().UnixSeconds());
    Player* player = Find(login.role);
    if (!player) return {};
    if (login.number < player->file.loginNumber) return {.refusal = "other login"};
    player->file.loginNumber = login.number;
    return login;
}

// While a broken file may hold a user's progress, they must not start from the beginning.
void GameServer::DemandUndamaged(const std::string& user) const {
    if (!store || PlayerOf(user)) return;
    for (const auto& [file, content] : store->Broken()) {
        bool isAnybodys = content.find_first_not_of('\0') == content.npos;
        if (isAnybodys || content.contains(KivUtils::B2D(user)))
            throw Refusal::WithText(Refused, "refusal_damaged_file", {file});
    }
}

void GameServer::AddLoginCommands() {
    On<Login_Manifest>([this](const Login_Manifest&) {
        return Login_ManifestR{.serverUrl = settings.publicUrl, .dynamicConfig = settings.dynamicConfig};
    });
    On<Login_AuthUser>([this](const Login_AuthUser& command) {
        Demand(command.platform.size() <= MaxPlatformBytes, EErrorCode::LOADUSER_FAILED);
        std::string user = UserOf(command.info, settings.publisherKey);
        DemandUndamaged(user);
        Player& player = Enroll(command.platform, user);
        if (player.file.ban.endTime > Now()) throw Refusal(Banned, player.file.ban.reason);
        // Nobody plays whose progress can't be saved. Whoever starts the game is told; a lost session tries again.
        const bool isStart = LoginOf(command.referrerInfo, 0).role != player.role.id;
        if (isStart) player.saved.clear();  // Writes the file even if nothing has changed.
        if (!Save({&player}))
            throw isStart ? Refusal::WithText(Refused, "refusal_not_saved") : Refusal(EErrorCode::LOADUSER_FAILED);
        return Admit(player, command.referrerInfo);
    });
    On<Login_SAuth>([this](const Login_SAuth& command) {
        RpcLogin login = Open(command.token);
        Demand(login.role && login.role == command.roleId, EErrorCode::LOADUSER_FAILED);
        return Admit(players.at(login.role), command.token);
    });
    On<Login_UploadManifest>([](const Login_UploadManifest&) { throw Refusal(EErrorCode::UNKOWN_ERROR); });
}
