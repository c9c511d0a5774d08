#include "game/storage/data_provider_zip.h"

#include <stdexcept>

#include "foundation/log.h"

namespace rpg::game {

struct DataProvider_Zip::ZipFileWrapper {
  rt::Archive zip;
  std::vector<rt::Archive> before;  // a backup for each running RunTransaction, the outermost first
  int failedSaves = 0;
  bool unreadable = false;
};

static std::string_view AsText(vald::ByteView bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Refuses a text under a folder's name: it would be lost when the archive is loaded again.
static bool IsNotFolder(std::string_view name) {
  if (name.ends_with('/')) vald::LOG::ErrorF("{0} is not saved: it is a folder", name);
  return !name.ends_with('/');
}

DataProvider_Zip::DataProvider_Zip(vald::ByteView data, std::string_view password)
    : m_zip(std::make_shared<ZipFileWrapper>()) {
  std::string key(AsText(vald::utils::String::AsciiStringToBytes(password)));
  try {
    m_zip->zip = rt::Archive::FromBytes(AsText(data), key);
    if (damaged()) vald::LOG::ErrorF("DataProvider_Zip: {0}", m_zip->zip.damage());
  } catch (...) {
    vald::LOG::Exception("DataProvider_Zip");
    m_zip->zip = rt::Archive(key);
    m_zip->unreadable = true;
  }
}

bool DataProvider_Zip::unreadable() const {
  return m_zip->unreadable;
}

bool DataProvider_Zip::damaged() const {
  return !m_zip->zip.damage().empty();
}

const std::vector<std::string>& DataProvider_Zip::lost() const {
  return m_zip->zip.lost();
}

rt::Archive::Fingerprint DataProvider_Zip::FingerprintOf(std::string_view id) const {
  return m_zip->zip.FingerprintOf(m_path.FullPathOf(id));
}

std::vector<std::string> DataProvider_Zip::names() const {
  return m_zip->zip.names();
}

void DataProvider_Zip::AllowOverwrite() {
  m_zip->unreadable = false;
}

vald::Bytes DataProvider_Zip::Save() const {
  if (unreadable()) throw std::runtime_error("the saves could not be read, and are not overwritten");
  std::string bytes = (m_zip->before.empty() ? m_zip->zip : m_zip->before.front()).ToBytes();
  return {bytes.begin(), bytes.end()};
}

bool DataProvider_Zip::RunTransaction(const std::function<void()>& changes) {
  int failedBefore = m_zip->failedSaves;
  m_zip->before.push_back(m_zip->zip);
  auto end = [&](bool keep) {
    if (!keep) m_zip->zip = std::move(m_zip->before.back());
    m_zip->before.pop_back();
    return keep;
  };
  try {
    changes();
  } catch (...) {
    end(false);
    throw;
  }
  return end(m_zip->failedSaves == failedBefore);
}

void DataProvider_Zip::RunAndRollBack(const std::function<void()>& changes) {
  struct Rollback {
    ZipFileWrapper& zip;
    ZipFileWrapper before = zip;
    ~Rollback() { zip = std::move(before); }
  } takenBack{*m_zip};
  changes();
}

bool DataProvider_Zip::Exist(std::string_view id) const {
  return !id.empty() && IsValidDataID(id) && m_zip->zip.Has(m_path.FullPathOf(id));
}

std::string DataProvider_Zip::LoadString(std::string_view id) const {
  return Exist(id) ? *m_zip->zip.Get(m_path.FullPathOf(id)) : std::string();
}

bool DataProvider_Zip::SaveString(std::string_view id, std::string text) {
  std::string name = m_path.FullPathOf(id);
  if (IsValidDataID(id) && IsNotFolder(name) && IsSavableText(name, text)) {
    if (m_zip->zip.Set(name, std::move(text))) return true;
    vald::LOG::ErrorF("{0} is not saved: it is too large", name);
  }
  ++m_zip->failedSaves;
  return false;
}

void DataProvider_Zip::Delete(std::string_view id) {
  if (Exist(id)) m_zip->zip.Remove(m_path.FullPathOf(id));
}

void DataProvider_Zip::DeleteFolder(std::string_view path) {
  if (!path.empty() && IsValidDataID(path)) m_zip->zip.RemoveFolder(path);
}

std::shared_ptr<IDataProviderExt> DataProvider_Zip::GetSubprovider(std::string_view path, PathModifier pathModifier) {
  if (!path.empty() && !IsValidDataID(path)) return nullptr;
  auto provider = std::make_shared<DataProvider_Zip>(*this);
  provider->m_path = {m_path.FullPathOf(path), pathModifier ? pathModifier : m_path.modifier};
  return provider;
}

}  // namespace rpg::game
