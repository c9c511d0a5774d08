#pragma once

#include "runtime/core/json.h"

namespace rt {

class SceneObject;
class TemplateNotes;

// Something that content files hold: a text, a picture, a clip. Shared by all who load it, and read again when it was
// unloaded.
class Asset : public Object {
  RT_CLASS(Asset, Object)
 public:
  static constexpr bool kMadeByContent = true;  // never by a save or a peer

  const std::string& path() const { return m_path; }  // without ending

 private:
  friend class Resources;
  std::string m_path;
};

class TextAsset : public Asset {
  RT_CLASS(TextAsset, Asset)
 public:
  std::string bytes;
  std::string_view text() const;  // without a byte order mark
};

// What a *.object.json file holds: an object that never runs, to be copied.
class ObjectAsset : public Asset {
  RT_CLASS(ObjectAsset, Asset)
 public:
  ~ObjectAsset() override;
  SceneObject& root() const { return *m_root; }
  bool built() const { return m_root != nullptr; }  // false while its file is being read
  bool whole() const { return m_whole; }            // the templates that it names are there, too
  // The paths of objects named like "_Text" that have filled no member: a fault, unless the file is a piece for others.
  const std::vector<std::string>& idleNames() const { return m_idleNames; }

 private:
  friend class ContentReader;
  SceneObject* m_root = nullptr;
  bool m_whole = false;
  std::shared_ptr<const TemplateNotes> m_notes;
  std::vector<std::string> m_idleNames;
};

// A *.scene.json file: its objects are the children of the root.
class SceneAsset : public ObjectAsset {
  RT_CLASS(SceneAsset, ObjectAsset)
};

// Content by path ("Items/item_torch": "/" between folders, no ending) and by type. The folder `content/` and what
// tests add in memory; nothing outside is ever read.
//
//   *.object.json   a template, loaded as SceneObject or as the class of a component on its root
//   *.scene.json    a scene, for World::LoadScene
//   *.asset.json    an asset with described members: {"class": "rt.Material", ...}
//   other endings   by the loaders that register for them; .txt, .json and .bytes also as TextAsset
//
// An object. Everything may be left out; an unknown key or member is an error.
//   {"name": "Door", "layer": "Wall", "active": true, "position": [0, 1, 0], "rotation": [0, 90, 0], "scale": 2,
//    "rpg.location.Door": {"_Angle": 90, "_Hinge": "./Frame/Hinge", "_Sound": "Sounds/creak"},       a component
//    "BoxCollider": [{"_Size": 2}, {"_Size": [1, 3, 1]}],                    two of a class; "rt." is left out
//    "children": [...]}
//
// Values. Vectors are lists, or one number for all axes; colours lists or "#ffcc00"; rotations three angles; flags
// "A|B". "$gold" is that entry of the theme (theme.h), wherever no text is wanted.
//
// References. "./A/B" is the object A/B below the root of this file, "." the root, and "*/B" the one object of that
// name: the names inside templates count only where the file has none. The member gets the object, or its component of
// the kind that it wants; "*/B:Light" names the kind. Other texts are paths of content.
//
// Names that wire. An object named "_Hinge" fills the member _Hinge of the root's components, unless the file sets it;
// several fill a list. A member that is a record is filled in the same way from below its object, which may also be
// given as a path: "_Player": "*/Left". In a scene, each of its "objects" is a root for this, and for calls.
// What has to keep its name, as the parts of a template do, says it apart: {"name": "*/Label", "fills": "_Health"}. So
// may a record's own object.
//
// Calls (actions.h) without a target go to the root, and may be just a name: "_OnClick": ["UI_Yes", "CloseWindow"].
//
// Templates. With "template": "UI/Kit/button" an object starts as a copy of that file, and the rest changes it:
//   - a class changes the component that is there; a derived class takes its place, its members and the references to
//     it. A list takes the place of the one that is there; a map adds its entries to those that are there;
//   - a child named like one that is there ("Label", "Frame/Label", "*/Label") changes that one; any other is new.
// The root of a template may offer two things to the files that use it, and to those that use these:
//   "parameters": {"text": "./Label:Text._Text"}     they write "text": "yes", and the value is read as theirs. A
//                                                    parameter may also lead to a key of an inner object
//                                                    ("*/Icon:active", "*/Ok:text"), or to a list of several
//   "inside": "./Panel/Content"                      their new children go there, and "./Child" still finds them
class Resources {
 public:
  // None, without a line in the log, when there is nothing of this type at the path. Wrong content is logged with its
  // file, object and member, and gives none; so does a path that leaves the root.
  static Object* Load(std::string_view path, const Type& type);
  template <class T>
  static T* Load(std::string_view path) {
    return static_cast<T*>(Load(path, TypeOf<T>()));
  }
  static void Keep(std::unique_ptr<Asset> asset);  // one without a path
  static void Unload(Object* asset);               // who still refers to it finds none
  // When a new place is ready, all goes that nobody refers to: most of it has only been copied. What was asked for in
  // the last place while no loading was underway stays, so that nobody waits for it in play.
  static void SetLoading(bool underway);
  // Paths of all assets of a type in a folder, sorted.
  static std::vector<std::string> List(std::string_view folder, const Type& type);

  // Makes an asset of `type` from the bytes of files that end like this (".png"). At program start.
  using Loader = std::unique_ptr<Asset> (*)(std::string_view bytes);
  struct Registered {
    Registered(std::string_view ending, const Type& (*type)(), Loader loader);
  };

  // Derives files from a source that people would rather write: from "Locations/camp.script" the files
  // "Locations/camp.quest.json" and "Locations/camp.info.json". When a file is missing, the sources are asked that have
  // its name up to the first ".". What they make is kept until the next place is ready, and a file that exists goes
  // before a derived one. A maker logs the mistakes in its source, or throws.
  struct Source {
    std::string path;   // without ending
    std::string place;  // its file, for messages
    std::string_view text;
  };
  using Derived = OrderedMap<std::string, std::string>;  // ending -> bytes
  using Maker = Derived (*)(const Source& source);
  struct RegisteredMaker {
    RegisteredMaker(std::string_view sourceEnding, Maker maker);
  };

  static void SetRoot(std::string folder);
  static const std::string& root();
  static void AddFile(std::string file, std::string bytes);  // with ending; in front of the folder's files
  // The bytes of a file below the root, by path with ending.
  static bool Read(std::string_view file, std::string& bytes);
  static Json ReadJson(std::string_view file);  // null for a file that is missing; for a broken one, with a log line
  // All whose path begins like this, sorted; with what can be derived from them.
  static std::vector<std::string> Files(std::string_view start = {});
  // A file as what its ending says: for checking all of content. None when no loader knows the ending.
  static Asset* LoadFile(std::string_view file);

 private:
  struct FileKind;
  static std::vector<FileKind>& fileKinds();
  static Asset* LoadFile(const std::string& file, const FileKind& kind);
};

}  // namespace rt
