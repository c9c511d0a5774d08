#include "runtime/core/archive.h"

#include <zip.h>

#include <memory>
#include <stdexcept>

namespace rt {

namespace {

using Source = std::unique_ptr<zip_source_t, decltype(&zip_source_free)>;
using Zip = std::unique_ptr<zip_t, decltype(&zip_discard)>;

constexpr std::string_view kNoEntries{"PK\5\6\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0", 22};  // libzip writes none such
constexpr int kQuickest = 1;  // saves are written while the player plays

[[noreturn]] void Fail(std::string_view what, zip_error_t* error) {
  throw std::runtime_error(std::string(what) + ": " + zip_error_strerror(error));
}

Source SourceOf(std::string_view bytes) {
  Source source(zip_source_buffer_create(bytes.data(), bytes.size(), 0, nullptr), &zip_source_free);
  if (!source) throw std::bad_alloc();
  return source;
}

Zip Open(const Source& source, int flags) {
  zip_error_t error;
  zip_error_init(&error);
  std::unique_ptr<zip_error_t, decltype(&zip_error_fini)> owner(&error, &zip_error_fini);
  Zip zip(zip_open_from_source(source.get(), flags, &error), &zip_discard);
  if (!zip) Fail("the archive can't be opened", &error);
  zip_source_keep(source.get());  // the archive frees it, too
  return zip;
}

// Grows with what really comes, never by the size that the entry claims.
std::string ReadEntry(zip_t* zip, zip_uint64_t index, const char* name, std::size_t room) {
  std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(zip, index, 0), &zip_fclose);
  if (!file) Fail(name, zip_get_error(zip));
  std::string text;
  char piece[16384];
  while (zip_int64_t count = zip_fread(file.get(), piece, sizeof piece)) {
    if (count < 0) Fail(name, zip_file_get_error(file.get()));
    text.append(piece, std::size_t(count));
    if (text.size() > room) throw std::runtime_error("the archive holds too much");
  }
  return text;
}

std::string BytesOf(const Source& source) {
  zip_stat_t stat;
  if (zip_source_stat(source.get(), &stat) != 0 || zip_source_open(source.get()) != 0)
    Fail("the archive can't be written", zip_source_error(source.get()));
  std::string bytes(stat.size, '\0');
  bool whole = zip_source_read(source.get(), bytes.data(), bytes.size()) == zip_int64_t(bytes.size());
  zip_source_close(source.get());
  if (!whole) Fail("the archive can't be written", zip_source_error(source.get()));
  return bytes;
}

}  // namespace

Archive Archive::FromBytes(std::string_view bytes, std::string password) {
  Archive archive(std::move(password));
  if (bytes.empty()) return archive;
  Source source = SourceOf(bytes);
  Zip zip = Open(source, ZIP_RDONLY);
  if (!archive.m_password.empty()) zip_set_default_password(zip.get(), archive.m_password.c_str());
  std::size_t room = kLargest;
  for (zip_uint64_t i = 0, count = zip_uint64_t(zip_get_num_entries(zip.get(), 0)); i < count; ++i) {
    const char* name = zip_get_name(zip.get(), i, 0);
    if (!name) Fail("an entry has no name", zip_get_error(zip.get()));
    if (std::string_view(name).ends_with('/')) continue;  // a folder
    std::string text = ReadEntry(zip.get(), i, name, room);
    room -= text.size();
    archive.Set(name, std::move(text));
  }
  return archive;
}

std::string Archive::ToBytes() const {
  if (m_entries.empty()) return std::string(kNoEntries);
  Source target = SourceOf({});
  Zip zip = Open(target, ZIP_TRUNCATE);
  for (auto& [name, text] : m_entries) {
    Source source = SourceOf(text);
    zip_int64_t added = zip_file_add(zip.get(), name.c_str(), source.get(), ZIP_FL_ENC_UTF_8);
    if (added < 0) Fail(name, zip_get_error(zip.get()));
    (void)source.release();  // the archive's from now on
    auto index = zip_uint64_t(added);
    if (zip_set_file_compression(zip.get(), index, ZIP_CM_DEFLATE, kQuickest) != 0 ||
        (!m_password.empty() && zip_file_set_encryption(zip.get(), index, ZIP_EM_TRAD_PKWARE, m_password.c_str()) != 0))
      Fail(name, zip_get_error(zip.get()));
  }
  if (zip_close(zip.get()) != 0) Fail("the archive can't be written", zip_get_error(zip.get()));
  (void)zip.release();  // closing has freed it
  return BytesOf(target);
}

void Archive::RemoveFolder(std::string_view folder) {
  std::string below = std::string(folder) + "/";
  m_entries.EraseIf([&](auto& entry) { return entry.first.starts_with(below); });
}

std::vector<std::string> Archive::names() const {
  std::vector<std::string> result;
  for (auto& [name, text] : m_entries) result.push_back(name);
  return result;
}

}  // namespace rt
