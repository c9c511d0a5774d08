#include "game/storage/interfaces.h"

#include <stdexcept>

#include "foundation/log.h"
#include "runtime/core/files.h"

namespace rpg::game {

PathModifier MakeEndingAppender(std::string ending) {
  return [ending = std::move(ending)](std::string_view id) { return std::string(id) + ending; };
}

std::string DataPath::Join(std::string_view id) const {
  if (subpath.empty() || id.starts_with('/')) return std::string(id);
  return fmt::format("{}{}{}", subpath, subpath.ends_with('/') ? "" : "/", id);
}

std::string DataPath::FullPathOf(std::string_view id) const {
  return modifier ? Join(modifier(id)) : Join(id);
}

bool IsValidDataID(std::string_view id) {
  if (rt::IsSafePath(id)) return true;
  vald::LOG::ErrorF("the id {0:?} is refused", id);
  return false;
}

bool IDataReader::LoadRecord(std::string_view id, const rt::Type&, void*) const {
  throw std::logic_error(fmt::format("not implemented: loading {} as anything but text", id));
}

bool IDataWriter::SaveRecord(std::string_view id, RecordView) {
  throw std::logic_error(fmt::format("not implemented: saving {} as anything but text", id));
}

bool IDataWriter::IsSavableText(std::string_view id, std::string_view text) {
  if (text.empty()) vald::LOG::ErrorF("{0:?} is not saved: there is no text", id);
  return !text.empty();
}

}  // namespace rpg::game
