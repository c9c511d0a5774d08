#include "shell/saves/patches/entry_tree.h"

#include <algorithm>

namespace rpg::patch {

using rt::Json;

EntryTree::EntryTree(game::IDataProvider& provider, std::string id) : m_provider(provider), m_id(std::move(id)) {
  Json::Parse(provider.LoadString(m_id), m_root);
}

bool EntryTree::Is(std::string_view path, const Json& value) {
  return Find(path) && *Find(path) == value;
}

bool EntryTree::ListContains(std::string_view path, const Json& element) {
  auto* list = At<Json::Array>(path);
  return list && std::ranges::count(*list, element) > 0;
}

void EntryTree::Set(std::string_view path, Json value) {
  std::size_t dot = path.rfind('.');
  if (dot == path.npos) return m_root.Set(path, std::move(value));
  std::string_view owner = path.substr(0, dot);
  if (!At(owner)) Set(owner, Json::Object());
  Find(owner)->Set(path.substr(dot + 1), std::move(value));
}

bool EntryTree::Store() {
  if (!m_provider.Save(m_id, m_root.Write())) throw std::runtime_error(m_id + " can't be stored");
  return true;
}

}  // namespace rpg::patch
