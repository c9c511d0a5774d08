#include "game/storage/unknown_items.h"

#include "data/game_item_manager.h"
#include "game/hero/hero.h"
#include "game/identifiers.h"
#include "runtime/core/json.h"
#include "runtime/core/log_limits.h"

namespace rpg::game {

using gameitem::GameItem;
using gameitem::GameItemManager;
using rt::Json;

namespace {

// The members that hold item ids: of an item, of an object in a location, and of what lies on the ground. An item's
// "iid" is its instance id.
constexpr std::string_view kItemIDKeys[] = {"ii", "iid", "dgid"};

class UnknownItemRestorer {
 public:
  explicit UnknownItemRestorer(std::set<std::string> unknown) : m_unknown(std::move(unknown)) {}

  void Keep(Json& now, const Json& before) const {
    const auto* members = before.GetIf<Json::Object>();
    if (!members || !now.GetIf<Json::Object>() || IsDifferentItem(now, before)) return;
    for (const auto& [name, old] : *members) {
      if (!HasUnknown(old)) continue;
      Json* present = now.Get(name);
      if (!present) now.Add(name, old);
      else if (name == "m_slots") KeepSlots(*present, old);
      else if (IsDifferentItem(*present, old)) PutToBackpack(now, before, name, old);
      else Keep(*present, old);
    }
  }

 private:
  bool HasUnknown(const Json& tree) const {
    if (const auto* list = tree.GetIf<Json::Array>())
      return std::ranges::any_of(*list, [&](const Json& element) { return HasUnknown(element); });
    const auto* members = tree.GetIf<Json::Object>();
    return members && std::ranges::any_of(*members, [&](const Json::Member& member) {
             const auto* text = member.value.GetIf<std::string>();
             return text ? std::ranges::count(kItemIDKeys, member.name) && m_unknown.contains(*text)
                         : HasUnknown(member.value);
           });
  }

  // Whether the two records are different heroes, or different pieces of gear.
  static bool IsDifferentItem(const Json& now, const Json& before) {
    const Json *id = now.Get("iid"), *old = before.Get("iid");
    return id && old && *id != *old;
  }

  void KeepSlots(Json& now, const Json& before) const {
    auto* slots = now.GetIf<Json::Array>();
    const auto* old = before.GetIf<Json::Array>();
    for (std::size_t i = 0; slots && old && i < old->size(); ++i)
      if (HasUnknown((*old)[i])) PutToSlot(*slots, i, (*old)[i]);
  }

  static void PutToSlot(Json::Array& slots, std::size_t index, const Json& stack) {
    const Json empty = Json::Object();
    auto place = index < slots.size() && slots[index] == empty ? slots.begin() + std::ptrdiff_t(index)
                                                               : std::ranges::find(slots, empty);
    if (place == slots.end()) slots.push_back(stack);
    else *place = stack;
  }

  static void PutToBackpack(Json& hero, const Json& before, std::string_view name, const Json& gear) {
    const rt::Member* member = rt::TypeOf<gameitem::Hero>().FindMember(name);  // only gear is a std::shared_ptr
    Json* slots = hero.Path("m_backpack.m_slots");
    if (!member || member->type->kind != rt::Kind::Shared || !slots || !slots->GetIf<Json::Array>()) return;
    // Skips the default weapon if it is also the one in use: then it stands under both names.
    const Json* equipped = name == "defaultWeapon" ? before.Get("equippedWeapon") : nullptr;
    if (equipped && *equipped == gear) return;
    Json::Object item{{"$type", member->type->element().name}};  // a slot may hold any class of items
    std::ranges::copy(*gear.GetIf<Json::Object>(), std::back_inserter(item));
    PutToSlot(*slots->GetIf<Json::Array>(), 0, Json::Object{{"item", std::move(item)}, {"amount", 1}});
  }

  std::set<std::string> m_unknown;
};

}  // namespace

std::set<std::string> UnknownItemsIn(std::string_view text) {
  std::set<std::string> ids;
  for (std::string_view member : kItemIDKeys) {
    const std::string start = fmt::format(R"("{}":")", member);
    for (std::size_t at = text.find(start); at != text.npos; at = text.find(start, at)) {
      at += start.size();
      ids.emplace(text.substr(at, text.find('"', at) - at));
    }
  }
  std::erase_if(ids, [](const std::string& id) {
    // Leaves out instance ids: they may begin like an item id, by chance or because a guest has chosen them.
    return !GameItem::IsGameItemID(id) || UniqueIDGenerator::IsID(id) || GameItemManager::IsValidItemID(id);
  });
  return ids;
}

std::string KeepUnknownItems(std::string_view before, std::string_view now) {
  int lines = 0;  // logs nothing: the items were named when the save was opened
  rt::ScopedLogLimit logLimit(lines);
  std::set<std::string> unknown = UnknownItemsIn(before);
  Json old, tree;
  if (unknown.empty() || !Json::Parse(before, old) || !Json::Parse(now, tree)) return {};
  UnknownItemRestorer(std::move(unknown)).Keep(tree, old);
  return tree.Write();
}

}  // namespace rpg::game
