#include "shell/saves/patches/patches.h"

#include <algorithm>

#include "game/hero/hero.h"
#include "quests/nodes/flow_nodes.h"
#include "shell/saves/patches/entry_tree.h"

// The node ids in this file are those of the quests that the old versions shipped with.
namespace rpg::patch {

using questsystem::NodeState;
using questsystem::QuestSystemState;
using rt::Json;

namespace {

constexpr std::string_view kLevelVariablesPath = "gameVariables.m_variables.v";
constexpr std::string_view kQuestFlagsPath = "gameVariables.m_variables.v.sys_globalQuestVariables.v";
constexpr const char* kWarriorEncounter = "level_c2_road_encounter_first_warrior";
constexpr const char* kBanditBossQuestNodeID = "EySfVwyVi0mEsHxZKho1";

// --- Progress, in the entry "game"

bool IsOpen(EntryTree& game, std::string_view level) {
  return game.Is(fmt::format("{}.{}.v.sys_open", kLevelVariablesPath, level), true);
}

// Keeps the variables that the level has already. It may have some before it is open, since even reading a variable
// creates the level's store.
bool Open(EntryTree& game, std::string_view level) {
  std::string store = fmt::format("{}.{}", kLevelVariablesPath, level);
  game.Set(store + ".v.sys_open", true);
  if (auto* members = game.At(store); !game.Find(store + ".$type"))
    members->insert(members->begin(), {"$type", "rpg.game.Variables, thornquill"});  // must be the first member
  return game.Store();
}

bool OpenSwamp(const Params& param) {
  EntryTree game(*param.saveProvider, "game");
  return game.At(kLevelVariablesPath) && !IsOpen(game, "level_c3_swamp_lord") && Open(game, "level_c3_swamp_lord");
}

// --- The states of quests

bool IsCurrent(const QuestSystemState& state, std::string_view nodeID) {
  return std::ranges::count(state.currentNodes, nodeID) > 0;
}

void AddCurrentNode(QuestSystemState& state, std::string_view nodeID) {
  if (!IsCurrent(state, nodeID)) state.currentNodes.emplace_back(nodeID);
}

NodeState* StateOf(const QuestSystemState* state, std::string_view nodeID) {
  auto* found = state ? state->nodeStates.Get(nodeID) : nullptr;
  return found ? found->get() : nullptr;
}

QuestSystemState* SubquestStateOf(const NodeState* node) {
  auto* subquest = dynamic_cast<const questsystem::SubquestNode::SubquestNodeState*>(node);
  return subquest ? subquest->questState.get() : nullptr;
}

// These two look into subquests, too.
bool IsNodeActive(std::string_view nodeID, const QuestSystemState* state) {
  if (!state) return false;
  auto inSubquest = [&](const auto& entry) { return IsNodeActive(nodeID, SubquestStateOf(entry.second.get())); };
  return IsCurrent(*state, nodeID) || std::ranges::any_of(state->nodeStates, inSubquest);
}

NodeState* FindNodeState(std::string_view nodeID, const QuestSystemState* state) {
  if (!state) return nullptr;
  for (auto& [id, node] : state->nodeStates) {
    if (id == nodeID) return node.get();
    if (NodeState* found = FindNodeState(nodeID, SubquestStateOf(node.get()))) return found;
  }
  return nullptr;
}

// Removes the first current node that has a replacement, and adds the replacement at the end.
bool ReplaceCurrentNode(const Params& param, std::string locationID, std::string_view subquestNodeID,
                        const rt::OrderedMap<std::string, std::string>& replacements) {
  EntryTree state(*param.questStateProvider, std::move(locationID));
  auto* current = state.At<Json::Array>(
      subquestNodeID.empty() ? "currentNodes" : fmt::format("nodeStates.{}.questState.currentNodes", subquestNodeID));
  if (!current) return false;
  for (auto node = current->begin(); node != current->end(); ++node) {
    const std::string* replacement =
        node->GetIf<std::string>() ? replacements.Get(*node->GetIf<std::string>()) : nullptr;
    if (!replacement) continue;
    current->erase(node);
    current->emplace_back(*replacement);
    return state.Store();
  }
  return false;
}

// --- The two halves of 0.9.95

bool PatchDealerActive(const Params& param, const QuestSystemState& tavern) {
  constexpr std::string_view START_DIALOG_ID = "_uZD0L6cjEWRVhQaSmWA", START_DIALOG2_ID = "t1IkmzMOlEOd8S1DLwCc";
  if (!IsNodeActive(START_DIALOG_ID, &tavern) && !IsNodeActive(START_DIALOG2_ID, &tavern)) return false;
  EntryTree state(*param.locationStateProvider, "level_c2_interior_tavern");
  Json* dealer = state.Find("objects.npc_dealer");
  if (!dealer || !dealer->Remove("ia")) return false;
  if (!state.Find("objects.npc_dealer_shop.ia")) state.Set("objects.npc_dealer_shop.ia", true);
  return state.Store();
}

bool PatchThiefQuest1(const Params& param, const QuestSystemState& tavern) {
  constexpr std::string_view ACTIVATE_SHOP_ID = "MBuzYX7KzEypM0tnaBal";
  NodeState* shopOpened = FindNodeState(ACTIVATE_SHOP_ID, &tavern);
  if (!shopOpened || !shopOpened->passed) return false;
  EntryTree game(*param.saveProvider, "game");
  std::string flag = fmt::format("{}.tavern_thief_quest1", kQuestFlagsPath);
  if (!game.At(kQuestFlagsPath) || game.Is(flag, "true")) return false;
  game.Set(flag, "true");
  return game.Store();
}

}  // namespace

bool Patch_0_9_11::PatchSave(const Params& param) const {
  EntryTree camp(*param.locationStateProvider, "level_camp");
  auto quests = param.questStateProvider->Load<QuestSystemState>("level_camp");
  if (!camp.At() || !quests) return false;
  auto isElsewhere = [](const auto& entry) {
    QuestSystemState* subquest = SubquestStateOf(entry.second.get());
    return subquest && !IsCurrent(*subquest, "nid#aae123:605");
  };
  if (std::ranges::none_of(quests->nodeStates, isElsewhere)) return false;
  bool mentioned = param.locationStateProvider->LoadString("level_camp").find("graveyard_column2") != std::string::npos;
  if (mentioned && !camp.Is("objects.graveyard_column2", Json::Object{{"ia", true}})) return false;
  camp.Set("objects.graveyard_column2.ia", false);
  return camp.Store();
}

bool Patch_0_9_12::PatchSave(const Params& param) const {
  constexpr const char* kHammer = "item_quest_smithhammer";
  if (param.saveProvider->LoadString("game").find(kHammer) != std::string::npos) return false;
  EntryTree game(*param.saveProvider, "game"), dungeon(*param.locationStateProvider, "level_smith_dungeon");
  auto smith = param.questStateProvider->Load<QuestSystemState>("level_smith");
  NodeState* quest = StateOf(smith.get(), "questNode33");
  auto* items = game.At<Json::Array>("questItems");
  if (!dungeon.ListContains("deletedObjects", "soldier_red_enemy") || !quest || quest->passed || !items) return false;
  items->insert(items->begin(), kHammer);
  return game.Store();
}

bool Patch_0_9_18::PatchSave(const Params& param) const {
  EntryTree game(*param.saveProvider, "game");
  bool entered = game.Is("currentLocationState.entered", true);
  if (entered) game.Set("currentLocationEntered", true);
  auto* place = game.At("currentLocationState.save.heroTrans");
  bool placed = place && game.Is("currentLocationState.save.hasHeroPos", true);
  if (placed) game.Set("currentLocationSavePos", *place);
  return (entered || placed) && game.Store();
}

bool Patch_0_9_31::PatchSave(const Params& param) const {
  EntryTree old(*param.saveProvider, "hero");
  auto slotOf = [&](std::string_view member) {
    if (!old.Find(member)) return 0;  // a 0 was stored by leaving the member out
    auto* number = old.At<std::int64_t>(member);
    return number && std::in_range<int>(*number) ? int(*number) : -1;
  };
  int weapon = slotOf("weaponSlotIndex"), hat = slotOf("hatSlotIndex"), shield = slotOf("shieldSlotIndex");
  if (!old.At() || (weapon == -1 && hat == -1 && shield == -1)) return false;
  auto hero = param.saveProvider->Load<gameitem::Hero>("hero");
  if (!hero) return false;
  if (weapon != -1) hero->EquipWeapon(weapon);
  if (hat != -1) hero->EquipHat(hat);
  if (shield != -1) hero->EquipShield(shield);
  return param.saveProvider->Save("hero", hero);
}

bool Patch_0_9_80::PatchSave(const Params& param) const {
  EntryTree game(*param.saveProvider, "game");
  return IsOpen(game, "level_bald_skull") && Open(game, "level_c2_big_gate");
}

bool Patch_0_9_83::PatchSave(const Params& param) const {
  EntryTree game(*param.saveProvider, "game");
  return !IsOpen(game, "level_c2_big_gate") && IsOpen(game, "level_random_dungeon04") &&
         Open(game, "level_c2_big_gate");
}

bool Patch_0_9_84::PatchSave(const Params& param) const {
  EntryTree game(*param.saveProvider, "game");
  auto butcher = param.questStateProvider->Load<QuestSystemState>("level_c2_butcher");
  if (!game.At(kQuestFlagsPath) || !butcher) return false;
  bool changed = false;
  for (auto [nodeID, name] :
       {std::pair("6_GiGDqQdEmmGg9XA76h", "butcher_take_pie"), std::pair("xFVsaXubCE6pDP8I_Y3d", "butcher_speaked")}) {
    std::string flag = fmt::format("{}.{}", kQuestFlagsPath, name);
    bool isUnset = !game.Find(flag) || (game.At<std::string>(flag) && !game.Is(flag, "true"));
    if (!isUnset || !IsCurrent(*butcher, nodeID)) continue;
    game.Set(flag, "true");
    changed = true;
  }
  return changed && game.Store();
}

bool Patch_0_9_85::PatchSave(const Params& param) const {
  auto state = param.questStateProvider->Load<QuestSystemState>("level_bandit_boss");
  QuestSystemState* subquest = SubquestStateOf(StateOf(state.get(), kBanditBossQuestNodeID));
  NodeState* node = StateOf(subquest, "YpjayMEajUGgxubWgPdl");
  if (!node) return false;
  if (node->passed) {
    AddCurrentNode(*subquest, "WKdSq6iK2k6wHtt1Rwj3");
    AddCurrentNode(*subquest, "12f0E4fqV06FuveRreG2");
  } else AddCurrentNode(*state, "VaTAsp5AMU2G9GZecyIa");
  return param.questStateProvider->Save("level_bandit_boss", state);
}

bool Patch_0_9_86::PatchSave(const Params& param) const {
  if (!param.locationStateProvider->Exist("level_c2_random_dungeon01")) return false;
  param.locationStateProvider->Delete("level_c2_random_dungeon01");
  return true;
}

bool Patch_0_9_90::PatchSave(const Params& param) const {
  return EntryTree(*param.saveProvider, "world_map").ListContains("playedRobbery", kWarriorEncounter) &&
         OpenSwamp(param);
}

bool Patch_0_9_95::PatchSave(const Params& param) const {
  auto tavern = param.questStateProvider->Load<QuestSystemState>("level_c2_interior_tavern");
  if (!tavern) return false;
  bool dealer = PatchDealerActive(param, *tavern);
  return PatchThiefQuest1(param, *tavern) || dealer;
}

bool Patch_1_0_8::PatchSave(const Params& param) const {
  struct Dialog {
    const char *locationID, *subquestNodeID, *loopedNodeID, *startNodeID;
  };
  constexpr Dialog kDialogs[] = {
      {"level_c3_bandits_camp", "", "VMs8mubJrUKd9_cCf6S8", "iLn52ZXEmkaVMOeLfY73"},  // at the ship
      {"level_c2_interior_butcher_house", "", "LkseoHhAnkuJPNVfUjqp", "n9WTh7k7QUWivvi2ndO9"},
      {"level_bandit_boss", kBanditBossQuestNodeID, "vmL6TviXTEKS7k95-zZv", "iidWqJvmbkqnqUs1jMey"},
      {"level_camp", "nid#aae306:542", "nid#aae0d5:475", "nid#aae0d5:473"},  // the drunkard
  };
  bool changed = false;
  for (const Dialog& d : kDialogs)
    changed |= ReplaceCurrentNode(param, d.locationID, d.subquestNodeID, {{d.loopedNodeID, d.startNodeID}});
  return changed;
}

bool Patch_1_0_11::PatchSave(const Params& param) const {
  constexpr const char *TRIGGER_BRAVE_ID = "YhV0iU3QAUeWKbuO7FSs", *BRAVE_FIX_ID = "p62c-55btkKyW_Xw_uKU";
  constexpr const char *TRIGGER_COWARD_ID = "tPlUJOT3AUq_WNTIH4le", *COWARD_FIX_ID = "t_LITlvCKkSfUl31TX11";
  return ReplaceCurrentNode(param, "level_c3_final_interior_dungeon", {},
                            {{TRIGGER_BRAVE_ID, BRAVE_FIX_ID}, {TRIGGER_COWARD_ID, COWARD_FIX_ID}});
}

bool Patch_1_0_15::PatchSave(const Params& param) const {
  EntryTree map(*param.saveProvider, "world_map");
  if (!map.At<Json::Array>("playedRobbery")) return false;
  bool arrived =
      map.ListContains("playedRobbery", kWarriorEncounter) || param.locationStateProvider->Exist("level_c2_tavern_out");
  return arrived && OpenSwamp(param);
}

}  // namespace rpg::patch
