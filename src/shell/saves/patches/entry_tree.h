#pragma once

#include "game/storage/interfaces.h"

namespace rpg::patch {

// For save migration: an entry of a slot as a JSON tree. It still has the members that today's records have dropped.
// Paths are names joined by "."; for a path that doesn't exist, the functions return null or false.
class EntryTree {
 public:
  EntryTree(game::IDataProvider& provider, std::string id);

  template <class T = rt::Json::Object>
  T* At(std::string_view path = {}) {
    rt::Json* found = Find(path);
    return found ? found->GetIf<T>() : nullptr;
  }
  rt::Json* Find(std::string_view path) { return m_root.Path(path); }
  bool Is(std::string_view path, const rt::Json& value);
  bool ListContains(std::string_view path, const rt::Json& element);

  // Sets or adds a value. Whatever is missing along the path, or is no object, becomes an object.
  void Set(std::string_view path, rt::Json value);
  bool Store();  // always true; throws if the entry can't be stored

 private:
  game::IDataProvider& m_provider;
  std::string m_id;
  rt::Json m_root;
};

}  // namespace rpg::patch
