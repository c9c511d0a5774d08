#include "game/location/behavior.h"
#include "location_kit.h"

namespace location_test {
namespace {

// Changes the member to another value than its default. False for types that this function doesn't know.
bool Alter(const rt::Type& type, void* value) {
  switch (type.kind) {
    case rt::Kind::Bool: return *static_cast<bool*>(value) ^= true, true;
    case rt::Kind::Int32: return ++*static_cast<std::int32_t*>(value), true;
    case rt::Kind::Float: return ++*static_cast<float*>(value), true;
    case rt::Kind::Double: return ++*static_cast<double*>(value), true;
    case rt::Kind::Text: return *static_cast<std::string*>(value) += "x", true;
    case rt::Kind::Enum: return rt::WriteEnum(type, value, type.enumerators.back().second), true;
    case rt::Kind::List: return type.list->append(value) != nullptr;
    case rt::Kind::Optional: return Alter(type.element(), type.optional->make(value));
    default: return false;
  }
}

// A save keeps an object of the location's record only if its behaviour's changed() returns true. A stored member that
// changed() ignores would be lost silently: this test names it. Add it to changed(), or to one of the lists below if it
// needn't be saved.
TEST_F(LocationTest, SaveKeepsEveryStoredMember) {
  Lines lost;
  for (const rt::Type* type : rt::allTypes()) {
    if (!type->Is(Behavior::StaticType()) || !type->make) continue;
    for (const rt::Member& member : type->members) {
      auto record = type->make();
      auto* behavior = dynamic_cast<Behavior*>(record.get());
      const bool isOthersConcern = !(member.uses & rt::kStored) || Behavior::StaticType().FindMember(member.name);
      if (isOthersConcern || !Alter(*member.type, static_cast<char*>(type->self(record.get())) + member.offset))
        continue;
      if (!behavior->changed()) lost.push_back(type->name.substr(type->name.rfind('.') + 1) + "." + member.name);
    }
  }
  std::ranges::sort(lost);
  const Lines onlySetByThePlan = {"Drop.by",
                                  "Drop.da",
                                  "Drop.dgid",
                                  "Drop.for",
                                  "Drop.guest",
                                  "Drop.spi",
                                  "Interactable_Exit.eid",
                                  "Interactable_Exit.lcf",
                                  "Interactable_Exit.lid",
                                  "Interactable_Tomb.esp",
                                  "Interactable_Tomb.st",
                                  "Spawn.st",
                                  "Spawn.stt"};
  const Lines resetAtEachVisit = {"Enemy.eh",
                                  "Enemy.eph",  // saved for bosses only
                                  "Interactable_LocationDoor.interacted",
                                  "Interactable_Movable.interacted",
                                  "Interactable_Shop.interacted",
                                  "Interactable_Storage.interacted",
                                  "Interactable_Transportable.interacted"};
  std::erase_if(lost, [&](const std::string& name) {
    return std::ranges::count(onlySetByThePlan, name) || std::ranges::count(resetAtEachVisit, name) ||
           name.ends_with(".smis");  // its default is true
  });
  EXPECT_EQ(lost, Lines());
}

}  // namespace
}  // namespace location_test
