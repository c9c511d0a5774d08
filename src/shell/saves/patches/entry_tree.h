#pragma once

#include "game/storage/interfaces.h"

namespace rpg::patch {

// An entry of a slot as a JSON tree, in which what today's records no longer know is still there. Paths are names
// joined by "."; one that leads nowhere answers no.
class EntryTree {
 public:
  EntryTree(game::IDataProvider& provider, std::string id);

  template <class T = rt::Json::Object>
  T* At(std::string_view path = {}) {
    rt::Json* found = Find(path);
    return found ? found->If<T>() : nullptr;
  }
  rt::Json* Find(std::string_view path) { return m_root.Path(path); }
  bool Is(std::string_view path, const rt::Json& value);
  bool Lists(std::string_view path, const rt::Json& element);

  // Sets or adds it. Whatever on the way is missing, or no object, becomes one.
  void Set(std::string_view path, rt::Json value);
  bool Store();  // true; throws when it can't be

 private:
  game::IDataProvider& m_provider;
  std::string m_id;
  rt::Json m_root;
};

}  // namespace rpg::patch
