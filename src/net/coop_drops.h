#pragma once

#include <set>

#include "runtime/core/math.h"
#include "runtime/core/ordered_map.h"

namespace rpg {

class CoopViews;

// On the master: what heroes have thrown or dropped lately, by loid.
class CoopDrops {
 public:
  // The peer that has thrown a thing simulates its flight. Five seconds later the master takes back the ownership, and
  // moves the thing to where the thrower stood if heroes can't reach it. A modified game could otherwise throw
  // something that the story needs over a wall.
  void OnThrown(std::string_view loid, rt::Vec3 thrower);
  void ReturnThingsOutOfReach(CoopViews& views, int masterID);
  void OnSaveLocation() const;  // saves a thing that is out of reach as if it lay where the thrower stood

  // A dropped item belongs to the guest who has dropped it until he and the master know that it has arrived:
  //
  //   guest:  A2O_ItemDropped ->                 (his saves no longer have it)  DropSettled ->
  //   master:                    DropReceived ->                                               (others can pick it up)
  //
  // If he leaves before that, the thing is in his backpack again, and the master removes it from the location.
  void OnReceived(const std::string& loid) { m_unsettled.insert(loid); }
  void OnSettled(const std::string& loid) { m_unsettled.erase(loid); }
  void OnGuestLeft(std::string_view heroID);
  bool IsForOwnerOnly(std::string_view loid) const { return m_unsettled.contains(loid); }

  void Clear() { *this = {}; }

 private:
  struct Throw {
    rt::Vec3 from;  // where the hero stood
    double time = 0;
  };

  rt::OrderedMap<std::string, Throw> m_throws;
  std::set<std::string, std::less<>> m_unsettled;
};

}  // namespace rpg
