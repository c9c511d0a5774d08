#pragma once

#include "data/geometry.h"

namespace rpg::game {

// Which cells of a location's ground the party has seen.
class FogOfWarData : public rt::Record {
  RT_CLASS(FogOfWarData, rt::Record)
 public:
  static constexpr int kMaxCells = 4096;  // along one side

  FogOfWarData() = default;
  FogOfWarData(float width, float depth, float cellSize);

  float cellSize() const { return m_cellSize; }
  int sizeX() const { return m_sizeX; }
  int sizeY() const { return m_sizeY; }  // along z

  bool HasSameGridAs(const FogOfWarData& other) const {
    return m_cellSize == other.m_cellSize && m_sizeX == other.m_sizeX && m_sizeY == other.m_sizeY;
  }

  void Init(Position min) { m_origin = min; }  // `min`: the grid's corner, which isn't saved
  bool CheckPosition(Position position) const;
  void AddPosition(Position position);

 private:
  std::optional<std::size_t> CellAt(Position position) const;  // none outside the grid
  void ResizeBitmap();
  void Encode();
  void Decode();

  std::string m_data;  // the bitmap in Base64, used only while saving and loading
  float m_cellSize = 0;
  int m_sizeX = 0, m_sizeY = 0;
  Position m_origin;
  std::vector<std::uint8_t> m_bitmap;  // a bit a cell, row by row, the lowest bit first
};

// The game's own part of a location's saved state. Saves know it by the name of a class inside Game.
class LocationData : public rt::Record {
  RT_CLASS(LocationData, rt::Record)
 public:
  std::shared_ptr<FogOfWarData> fogOfWar;
};

}  // namespace rpg::game
