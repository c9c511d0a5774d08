#pragma once

#include <functional>

#include "foundation/conversions.h"
#include "foundation/record_json.h"

// Texts and records by id: saves, settings, and the game's own data. Every store holds texts. DataProvider and
// DataReader put a serializer on top of one, and are what the game uses:
//
//   DataProvider saves(std::make_shared<DataProvider_Zip>(bytes, password), std::make_shared<DataSerializer_Json>());
//   auto states = saves.GetSubprovider("saves/1/locations", MakeEndingAppender(".locationstate"));
//   states->Save("level_camp", state);                    // the entry saves/1/locations/level_camp.locationstate
//   auto again = states->Load<LocationState>("level_camp");
namespace rpg::game {

using PathModifier = std::function<std::string(std::string_view id)>;
PathModifier MakeEndingAppender(std::string ending);

// How a provider makes a path from an id: it may modify the id, and puts its folder in front.
struct DataPath {
  std::string subpath;
  PathModifier modifier;

  // Folder and id with one "/" between them; an id that begins with "/" stands alone.
  std::string Join(std::string_view id) const;
  std::string FullPathOf(std::string_view id) const;  // the modified id, joined
};

// Use it for ids that may come from a save or a peer. False, with one line in the log, for an id that could lead out of
// its folder.
bool IsValidDataID(std::string_view id);

using vald::RecordView;

// A failure is logged, and returns an empty text or false.
class IDataSerializer {
 public:
  virtual ~IDataSerializer() = default;
  virtual std::string Serialize(RecordView data) const = 0;
  virtual bool DeserializeInto(std::string_view stored, const rt::Type& type, void* value) const = 0;

  template <class T>
  vald::Loaded<T> Deserialize(std::string_view stored) const {
    return vald::LoadWith<T>([&](const rt::Type& type, void* value) { return DeserializeInto(stored, type, value); });
  }
};

class IDataReader {
 public:
  virtual ~IDataReader() = default;
  virtual bool Exist(std::string_view id) const = 0;
  virtual std::string LoadString(std::string_view id) const = 0;

  // For an entry that is missing or isn't a T, the result is empty. Texts are returned as a std::string, all else as
  // vald::Loaded says.
  template <class T>
  auto Load(std::string_view id) const {
    if constexpr (std::is_same_v<T, std::string>) return LoadString(id);
    else return vald::LoadWith<T>([&](const rt::Type& type, void* value) { return LoadRecord(id, type, value); });
  }

 private:
  // Asking a store of plain texts for a record is a mistake of the caller: std::logic_error.
  virtual bool LoadRecord(std::string_view id, const rt::Type& type, void* value) const;
};

class IBinaryDataReader {
 public:
  virtual ~IBinaryDataReader() = default;
  virtual bool Exist(std::string_view id) const = 0;
  virtual std::optional<vald::Bytes> Load(std::string_view id) const = 0;
};

// Save returns false if the id is refused or there is no text to store: for a null record, or one that the serializer
// fails on. The old entry then stays as it is.
class IDataWriter {
 public:
  virtual ~IDataWriter() = default;
  virtual bool SaveString(std::string_view id, std::string text) = 0;
  virtual void Delete(std::string_view id) = 0;

  template <class T>
  bool Save(std::string_view id, const T& data) {
    if constexpr (std::is_convertible_v<T, std::string_view>) return SaveString(id, std::string(data));
    else return SaveRecord(id, data);
  }

 protected:
  static bool IsSavableText(std::string_view id, std::string_view text);

 private:
  // Giving a record to a store of plain texts is a mistake of the caller: std::logic_error.
  virtual bool SaveRecord(std::string_view id, RecordView data);
};

class IDataProvider : public IDataReader, public IDataWriter {};

class IDataProviderExt : public IDataProvider {
 public:
  virtual void DeleteFolder(std::string_view path) = 0;
  // A view of the entries below `path`, which keeps the store alive. Without a modifier it uses this provider's. Null
  // if the path is refused.
  virtual std::shared_ptr<IDataProviderExt> GetSubprovider(std::string_view path, PathModifier pathModifier = {}) = 0;
};

}  // namespace rpg::game
