/*
 * Lists the myth recipes that the local player has, shows one in detail and sends the summon; a
 * second popup announces a summoned or changed unit. The list popup builds the same kind of record
 * for its detail view and its slots, and their taps come back through the record's OnClick. The
 * selection is kept in the popup's Data and the mark in SignedMyth, so a change to either is
 * followed by a redraw of the popup.
 */
#include "Screens/Battle/InGameMythicalUnitPopup.h"

#include "Battle/ClientSession.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/SignedMyth.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/OutGameClient.h"

REGISTER_COMPONENT(InGameMythicalUnitItemView);
REGISTER_COMPONENT(InGameMythicalUnitDetailView);
REGISTER_SCREEN(InGameMythicalUnitPopup);
REGISTER_SCREEN(InGameMythicalUnitSpawnPopup);

BATTLE_EXAMPLE(InGameMythicalUnitPopup, Marked) {
    SignedMyth::Set(3004);
    return {Table::MythicalUnit::Get(3004)};
}
BATTLE_EXAMPLE(InGameMythicalUnitSpawnPopup, Change) {
    return {.TableData = Table::MythicalUnit::Get(5004), .ChangeId = 5104};
}

InGameMythicalUnitSpawnParam InGameMythicalUnitSpawnParam::Example() {
    return {.TableData = Table::MythicalUnit::Get(5001)};
}

static std::string RecipeIcon(const NetPlayer& player, const Table::MythicalUnit& recipe) {
    bool hasSkin = player.GetCurUnitSkin(recipe.Id) > 0;
    return hasSkin ? UnitIcon(player, *recipe.Unit) : recipe.Unit->IconResoucePathChange();
}

static void ShowProgress(Label& text, float completeness) {
    // A completeness of 0.75 is shown as 75.
    text.Say("ingame_popup_myth_progress", FormatNumber(completeness * 100, "0"));
}

// ---- a recipe -------------------------------------------------------------------------------------------------------

void InGameMythicalUnitItemView::OnRefresh(const Param& param) {
    const NetPlayer& player = *PlayerContainer::LocalPlayer();
    ShowProgress(percentageTextDefault, param.Percentage);
    // Two measures are in use: the text and activeRoot follow param.Percentage, which the popup
    // takes from GetAmount, while the mark's gauge and canSummonIcon follow GetPercentage.
    float held = param.TableData->GetPercentage(player.UnitIds());
    summonTips.Show(param.IsMarked);
    summonTipsIcon.SetAmount(held);
    canSummonIcon.Show(held >= 1);
    unitImage.Load(RecipeIcon(player, *param.TableData));
    activeRoot.Show(param.Percentage >= 1);
    selectRoot.Show(param.IsActive);
    favoriteButton.Show(param.IsFavorite);
}

void InGameMythicalUnitDetailView::OnLoad() { guideButton.Show(ClientSession::Config().gameMode == TutorialB3); }

void InGameMythicalUnitDetailView::OnRefresh(const Param& param) {
    const NetPlayer& player = *PlayerContainer::LocalPlayer();
    const Table::MythicalUnit& recipe = *param.TableData;
    // Set without the callback, because OnToggleValueChanged redraws the popup, which would lead
    // back here.
    toggle.SetSilently(param.IsMarked);
    nameText.Say(recipe.Unit->Name);
    ShowProgress(percentageText, param.Percentage);
    progress.SetAmount(param.Percentage);
    unitImage.Load(RecipeIcon(player, recipe));
    std::vector<int> needed;
    for (const Table::PlayerUnit* unit : recipe.NeedUnits) needed.push_back(unit->Id);
    unitItemViews.Fill(InGameMythicalUnitChildrenParam::Of(std::move(needed), player));
    spawnButton.RefreshIf(param.Percentage >= 1, {.OnClick = {this, &InGameMythicalUnitDetailView::OnClickSpawn}});
    favoriteButton.Show(param.IsFavorite);
}

void InGameMythicalUnitDetailView::OnToggleValueChanged(bool on) {
    int id = Data.TableData->Id;
    // There is one marked id, and 0 means none. Marking 5001 while 3004 is marked replaces it.
    // Switching a toggle off clears the mark only if it belongs to this recipe, so another
    // recipe's mark survives.
    if (on || SignedMyth::Id() == id) SignedMyth::Set(on ? id : 0);
    // The slots show the mark too, so redrawing this detail view alone would leave them stale.
    if (ViewBase* popup = ParentView()) popup->Redraw();
    Screens().Refresh();
}

// ---- the popup ------------------------------------------------------------------------------------------------------

// Favourites come first, and within each group the most complete recipes.
static Table::MythicalUnit::List Recipes(const NetPlayer& player) {
    Table::MythicalUnit::List recipes;
    for (const Table::MythicalUnit& recipe : Table::MythicalUnit::Items()) {
        if (player.HasUnit(recipe.Id)) recipes.push_back(&recipe);
    }
    recipes = Table::MythicalUnit::GetSortedUnitsByAmount(std::move(recipes), player.UnitIds());
    // This must follow the sort, and must be stable to keep the sorted order inside both groups.
    // If the sort gives B, C, A and A and B are favourites, the result is B, A, C.
    std::ranges::stable_partition(recipes, [](const auto* row) { return OutGameClient::Role().IsFavorite(row->Id); });
    return recipes;
}

void InGameMythicalUnitPopup::OnRefresh(const Param&) {
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    auto recipes = player ? Recipes(*player) : Table::MythicalUnit::List{};
    // A missing player also gives an empty list, so past this line both the player and the first
    // recipe exist.
    if (recipes.empty()) return Hide();
    // Storing the default in Data keeps the same recipe selected on later redraws, even when the
    // board changes the order of the list.
    if (!Data.TableData) Data.TableData = recipes.front();
    std::vector<int> onBoard = player->UnitIds();
    auto record = [&](const Table::MythicalUnit* recipe, Action<const Table::MythicalUnit*> onClick) {
        return MythRecipeParam{.TableData = recipe,
                               .Percentage = recipe->GetAmount(onBoard),
                               .IsActive = recipe == Data.TableData,
                               .IsFavorite = OutGameClient::Role().IsFavorite(recipe->Id),
                               .IsMarked = SignedMyth::Id() == recipe->Id,
                               .OnClick = std::move(onClick)};
    };
    detailView.Refresh(record(Data.TableData, {this, &InGameMythicalUnitPopup::OnClickSpawn}));
    slotItemViews.Fill(recipes, [&](const Table::MythicalUnit* recipe) {
        return record(recipe, {this, &InGameMythicalUnitPopup::OnClickSlot});
    });
}

void InGameMythicalUnitPopup::OnClickSlot(const Table::MythicalUnit* recipe) {
    Data.TableData = recipe;
    Redraw();
}

void InGameMythicalUnitPopup::OnClickSpawn(const Table::MythicalUnit* recipe) {
    NetPlayer* player = PlayerContainer::LocalPlayer();
    int cell = -1;
    // The board may have changed since the button was drawn, so the summon is checked again. If it
    // fails, nothing is sent and the popup stays open.
    if (!player || !player->TryCanSpawnMyth(recipe->Id, cell)) return;
    InGameController::Instance()->Rpc_MythicalSpawn(player, recipe->Id);
    Hide();
}

// ---- the announcement -----------------------------------------------------------------------------------------------

void InGameMythicalUnitSpawnPopup::OnRefresh(const Param& param) {
    const Table::PlayerUnit& unit = *param.TableData->Unit;
    const NetPlayer* player = param.Player ? param.Player.Get() : PlayerContainer::LocalPlayer();
    bool changes = param.ChangeId > 0;
    // The bool serves as an index: 0 picks the title for a summon, 1 the title for a change.
    titleImages.Only(changes);
    playerText.SetText(player ? player->NickName.Get() : "");
    nameText.Say(changes ? fmt::format("title_player_unit_{}_change", param.ChangeId) : unit.NameChange());
    // A change id takes the place of the skin: 5104 loads icon_player_unit_full_5104. Without a
    // change or a skin the value is 0, and the unit's own full icon is used.
    int look = changes ? param.ChangeId : player ? player->GetCurUnitSkin(unit.Id) : 0;
    unitImage.Load(look > 0 ? fmt::format("Icon/PlayerUnit/icon_player_unit_full_{}", look) : unit.GetMythFullIcon());
}

void InGameMythicalUnitSpawnPopup::OnOpen(const Param& param) {
    // The sounds belong to the opening, as OnRefresh can run again while the banner is shown.
    SoundController::Play(mythSpawnSoundName);
    SoundController::Play(param.TableData->Unit->SummonSoundName);
}
