#include "runtime/core/archive.h"

#include <zip.h>
#include <zlib.h>

#include <cstdlib>
#include <cstring>
#include <deque>
#include <future>
#include <memory>
#include <span>
#include <stdexcept>
#include <thread>

namespace rt {

namespace {

using Source = std::unique_ptr<zip_source_t, decltype(&zip_source_free)>;
using Zip = std::unique_ptr<zip_t, decltype(&zip_discard)>;

// The bytes of an empty archive: libzip writes none for it.
constexpr std::string_view kEmptyArchive{"PK\5\6\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0", 22};
constexpr int kFastestCompression = 1;  // compression level: saves are written during play

[[noreturn]] void Fail(std::string_view what, zip_error_t* error) {
  throw std::runtime_error(std::string(what) + ": " + zip_error_strerror(error));
}

Source SourceOf(std::string_view bytes) {
  Source source(zip_source_buffer_create(bytes.data(), bytes.size(), 0, nullptr), &zip_source_free);
  if (!source) throw std::bad_alloc();
  return source;
}

// A source for an archive that will be changed. It gets a copy of the bytes: libzip writes into them, and frees them.
Source CopyOf(std::string_view bytes) {
  void* copy = std::malloc(bytes.size());
  Source source(copy ? zip_source_buffer_create(copy, bytes.size(), 1, nullptr) : nullptr, &zip_source_free);
  if (!source) throw std::bad_alloc();
  std::memcpy(copy, bytes.data(), bytes.size());
  return source;
}

Zip Open(const Source& source, int flags) {
  zip_error_t error;
  zip_error_init(&error);
  std::unique_ptr<zip_error_t, decltype(&zip_error_fini)> owner(&error, &zip_error_fini);
  Zip zip(zip_open_from_source(source.get(), flags, &error), &zip_discard);
  if (!zip) Fail("the archive can't be opened", &error);
  zip_source_keep(source.get());  // a second reference, since the archive frees one
  return zip;
}

// Decompresses an entry. `text` grows with the bytes that really come: the size that the entry claims may be false.
void ReadEntry(zip_t* zip, zip_uint64_t index, const std::string& name, std::string& text) {
  text.clear();
  std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(zip, index, 0), &zip_fclose);
  if (!file) Fail(name, zip_get_error(zip));
  char piece[16384];
  while (zip_int64_t count = zip_fread(file.get(), piece, sizeof piece)) {
    if (count < 0) Fail(name, zip_file_get_error(file.get()));
    if (text.size() + std::size_t(count) > Archive::kMaxEntrySize) throw std::runtime_error(name + ": too large");
    text.append(piece, std::size_t(count));
  }
}

// Adds an entry. Compresses the source's bytes, unless the source says that they are compressed already.
void WriteEntry(zip_t* zip, const std::string& name, Source source, const std::string& password) {
  if (!source) Fail(name, zip_get_error(zip));
  zip_int64_t added = zip_file_add(zip, name.c_str(), source.get(), ZIP_FL_ENC_UTF_8);
  if (added < 0) Fail(name, zip_get_error(zip));
  (void)source.release();  // the archive owns it from now on
  auto index = zip_uint64_t(added);
  if (zip_set_file_compression(zip, index, ZIP_CM_DEFLATE, kFastestCompression) != 0 ||
      (!password.empty() && zip_file_set_encryption(zip, index, ZIP_EM_TRAD_PKWARE, password.c_str()) != 0))
    Fail(name, zip_get_error(zip));
}

void Close(Zip& zip) {
  if (zip_close(zip.get()) != 0) Fail("the archive can't be written", zip_get_error(zip.get()));
  (void)zip.release();  // closing has freed it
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

struct Text {
  std::string name;
  std::string_view text;
};

// Compression takes most of the time of a save, so it runs on all cores. Each share of the texts becomes an archive of
// its own, from which ToBytes copies the compressed entries. The texts must live until the last future is ready.
std::vector<std::future<std::string>> CompressInParallel(std::span<const Text> texts) {
  constexpr std::size_t kMinBytesPerThread = 64 << 10;  // bytes of text; less isn't worth a thread
  std::size_t size = 0;
  for (const Text& text : texts) size += text.text.size();
  const std::size_t share = std::max(kMinBytesPerThread, size / std::max(1u, std::thread::hardware_concurrency()) + 1);

  auto pack = [](std::span<const Text> texts) {
    Source target = SourceOf({});
    Zip zip = Open(target, ZIP_TRUNCATE);
    for (auto& [name, text] : texts) WriteEntry(zip.get(), name, SourceOf(text), {});
    Close(zip);
    return BytesOf(target);
  };
  std::vector<std::future<std::string>> shares;
  for (std::size_t from = 0, to = 0; from < texts.size(); from = to) {
    for (std::size_t taken = 0; to < texts.size() && taken < share; ++to) taken += texts[to].text.size();
    shares.push_back(
        std::async(size > share ? std::launch::async : std::launch::deferred, pack, texts.subspan(from, to - from)));
  }
  return shares;
}

// To be checked first, since libzip allocates a kilobyte for each entry. Counts the marks with which entries begin in
// the list, because the number that the list claims may be false.
bool HasTooManyEntries(std::string_view bytes) {
  constexpr std::size_t kMaxFalseMatches = 16;
  std::size_t marks = 0;
  for (std::size_t at = 0; (at = bytes.find("PK\1\2", at)) != bytes.npos; ++at) ++marks;
  return marks > Archive::kMaxEntries + kMaxFalseMatches;
}

std::size_t CountOf(const Zip& zip) {
  return std::size_t(zip_get_num_entries(zip.get(), 0));
}

// The name of an entry has no checksum, but the archive contains it twice: in the list of entries, and in front of the
// entry's data. Returns the latter names, in the order of the list. A damaged list gives wrong names, but never reads
// beyond the bytes.
std::vector<std::string> NamesInLocalHeaders(std::string_view bytes, std::size_t count) {
  constexpr std::size_t kMaxNameLength = 1024;
  auto number = [&](std::size_t at, int size) {
    std::size_t value = 0;
    for (int i = size; i-- > 0;) value = value << 8 | (at + i < bytes.size() ? std::uint8_t(bytes[at + i]) : 0);
    return value;
  };
  std::vector<std::string> names;
  std::size_t line = number(bytes.rfind("PK\5\6") + 16, 4);
  for (; names.size() < count; line += 46 + number(line + 28, 2) + number(line + 30, 2) + number(line + 32, 2)) {
    std::size_t entry = number(line + 42, 4);
    std::size_t length = std::min(number(entry + 26, 2), kMaxNameLength);
    names.emplace_back(entry + 30 < bytes.size() ? bytes.substr(entry + 30, length) : std::string_view());
  }
  return names;
}

}  // namespace

struct Archive::Packed {
  std::string bytes;
  Source source = SourceOf(bytes);
  Zip zip = Open(source, ZIP_RDONLY);

  explicit Packed(std::string bytes, const std::string& password = {}) : bytes(std::move(bytes)) {
    if (!password.empty()) zip_set_default_password(zip.get(), password.c_str());
  }
  std::string NameOf(std::size_t index) const {
    const char* name = zip_get_name(zip.get(), index, 0);
    return name ? name : "";
  }
  std::size_t ClaimedSize(std::size_t index) const {  // the compressed size that the entry claims
    zip_stat_t stat;
    return zip_stat_index(zip.get(), index, 0, &stat) == 0 ? std::min<std::size_t>(stat.comp_size, bytes.size()) : 0;
  }
};

Archive Archive::FromBytes(std::string_view bytes, std::string password) {
  Archive archive(std::move(password));
  if (bytes.empty()) return archive;
  if (HasTooManyEntries(bytes)) throw std::runtime_error("the archive has too many entries");
  auto packed = archive.m_packed = std::make_shared<Packed>(std::string(bytes), archive.m_password);
  auto check = [&](auto reading) {
    try {
      reading();
      return true;
    } catch (const std::runtime_error& error) {
      if (archive.m_damage.empty()) archive.m_damage = error.what();
      return false;
    }
  };

  std::string text;
  std::size_t total = 0, claimedSize = 0;
  for (std::size_t i = 0; i < CountOf(packed->zip); ++i) {
    std::string name = packed->NameOf(i);
    if (name.ends_with('/')) continue;  // a folder
    // Rejects entries that overlap: thousands could share the same bytes, and each would be decompressed and kept.
    // Twice the archive's size is allowed, since a single entry with a damaged size may claim all bytes once more.
    if ((claimedSize += packed->ClaimedSize(i)) > 2 * bytes.size())
      throw std::runtime_error("the archive's entries overlap");
    if (check([&] { ReadEntry(packed->zip.get(), i, name, text); })) archive.m_entries.Add(name, {.index = i});
    else archive.m_lost.push_back(name);
    if ((total += text.size()) > kMaxSize) throw std::runtime_error("the archive holds too much");
  }
  if (!check([&] { Open(SourceOf(bytes), ZIP_RDONLY | ZIP_CHECKCONS); })) {
    std::vector<std::string> second = NamesInLocalHeaders(bytes, CountOf(packed->zip));
    for (std::size_t i = 0; i < second.size(); ++i)
      if (std::string name = packed->NameOf(i); name != second[i])
        archive.m_lost.insert(archive.m_lost.end(), {name, second[i]});
  }
  if (archive.m_damage.empty()) return archive;
  if (archive.m_entries.empty()) throw std::runtime_error(archive.m_damage);
  return archive.Repacked();
}

// Copies the readable entries into a new archive. Damage around them would otherwise get into every later archive, or
// make writing it fail.
Archive Archive::Repacked() const {
  Archive sound(m_password);
  sound.m_damage = m_damage;
  sound.m_lost = m_lost;
  std::size_t batchSize = 0;
  for (auto& [name, entry] : m_entries) {
    std::string text = *Get(name);
    batchSize += text.size();
    sound.Set(name, std::move(text));
    if (batchSize < kMaxEntrySize) continue;
    sound.ToBytes();
    batchSize = 0;
  }
  return sound;
}

std::string Archive::ToBytes() {
  if (m_entries.empty()) return std::string(kEmptyArchive);
  std::vector<Text> newTexts;
  for (auto& [name, entry] : m_entries)
    if (entry.newText) newTexts.emplace_back(name, *entry.newText);
  auto shares = CompressInParallel(newTexts);
  std::deque<Packed> packed;  // must live until Close, which reads from them
  Source target = m_packed ? CopyOf(m_packed->bytes) : SourceOf({});
  Zip zip = Open(target, m_packed ? 0 : ZIP_TRUNCATE);
  std::vector<bool> stays(CountOf(zip));
  for (auto& [name, entry] : m_entries)
    if (!entry.newText) stays[entry.index] = true;
  for (std::size_t i = 0; i < stays.size(); ++i)
    if (!stays[i]) zip_delete(zip.get(), i);
  for (auto& share : shares) {
    const Packed& from = packed.emplace_back(share.get());
    for (std::size_t i = 0; i < CountOf(from.zip); ++i) {
      Source entry(zip_source_zip(zip.get(), from.zip.get(), i, ZIP_FL_COMPRESSED, 0, -1), &zip_source_free);
      WriteEntry(zip.get(), from.NameOf(i), std::move(entry), m_password);
    }
  }
  Close(zip);

  m_packed = std::make_shared<Packed>(BytesOf(target), m_password);
  for (std::size_t i = 0; i < CountOf(m_packed->zip); ++i) m_entries[m_packed->NameOf(i)] = {.index = i};
  return m_packed->bytes;
}

std::optional<std::string> Archive::Get(std::string_view name) const {
  const Entry* entry = m_entries.Get(name);
  if (!entry) return {};
  if (entry->newText) return *entry->newText;
  std::string text;
  ReadEntry(m_packed->zip.get(), entry->index, std::string(name), text);
  return text;
}

Archive::Fingerprint Archive::FingerprintOf(std::string_view name) const {
  const Entry* entry = m_entries.Get(name);
  if (!entry) return {};
  if (const auto& text = entry->newText)
    return {std::uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(text->data()), text->size())), text->size()};
  zip_stat_t stat;
  if (zip_stat_index(m_packed->zip.get(), entry->index, 0, &stat) != 0) return {};
  return {stat.crc, stat.size};
}

bool Archive::Set(std::string_view name, std::string text) {
  if (text.size() > kMaxEntrySize || (m_entries.size() >= kMaxEntries && !Has(name))) return false;
  m_entries[name].newText = std::make_shared<const std::string>(std::move(text));
  return true;
}

void Archive::RemoveFolder(std::string_view folder) {
  std::string below = std::string(folder) + "/";
  m_entries.EraseIf([&](auto& entry) { return entry.first.starts_with(below); });
}

std::vector<std::string> Archive::names() const {
  std::vector<std::string> result;
  for (auto& [name, entry] : m_entries) result.push_back(name);
  return result;
}

}  // namespace rt
