#pragma once

#include <unordered_map>

#include "runtime/ui/widget.h"

namespace rt {

class Face;
class Skin;
class Texture;

// One texture for all letters, skins and icons, each painted when it is first asked for, at its final size in pixels.
// Its colours have premultiplied alpha.
class Atlas {
 public:
  struct Entry {
    Area uv;
    Vec2 size;    // pixels
    Vec2 origin;  // of a glyph: from the pen to its lower left corner; of a skin or icon: how far it sticks out
    Color middle{0, 0, 0, 0};  // a skin's centre colour, not premultiplied
  };
  struct Patch {  // new pixels to upload
    int x, y, width, height;
    std::vector<std::uint8_t> bytes;
  };

  // `maxSize`: the pixels of a side
  explicit Atlas(int maxSize) : m_maxSize(maxSize), m_size(std::min(maxSize, 512)) {}
  int size() const { return m_size; }

  const Entry& Glyph(const Face& face, std::uint32_t number, float size, float shift, float outline);
  const Entry& Of(const Skin& skin, float pixelsPerUnit);  // a square picture; its middle row and column stretch
  const Entry& Icon(Texture& painted, int pixels, int outline);
  const Entry& White();

  bool full() const { return m_full; }  // something has found no room, and is empty
  void ClearAndGrow();                  // empties the atlas and doubles its size, up to the largest
  void Clear() { *this = Atlas(m_maxSize); }
  std::vector<Patch> patches;

 private:
  struct Key {
    std::size_t contentID;
    std::uint32_t number = 0;
    float size = 0, shift = 0, outline = 0;
    bool operator==(const Key&) const = default;
  };
  struct Hash {
    std::size_t operator()(const Key& key) const;
  };
  struct Shelf {
    int y, height, used;
  };
  Entry& Add(const Key& key, int width, int height, const std::function<Color(int x, int y)>& pixel);

  int m_maxSize, m_size;
  bool m_full = false;
  std::vector<Shelf> m_shelves;
  std::unordered_map<Key, Entry, Hash> m_entries;
  std::vector<Ref<Texture>> m_icons;  // keeps their identities from being used again
};

}  // namespace rt
