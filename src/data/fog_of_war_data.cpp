/*
 * Keeps one bit for each cell of a grid over a location's ground. CellAt turns a position into a
 * cell index for both marking and testing, so a point off the grid is ignored by the one and
 * unseen to the other. Saving turns the bitmap into text and loading turns it back. The grid's
 * corner isn't stored, so Init has to set it again after a load.
 */
#include "data/fog_of_war_data.h"

#include "foundation/log.h"
#include "runtime/core/text.h"

RT_DESCRIBE(rpg::game::FogOfWarData) {
  type.stored("data", &FogOfWarData::m_data)
      .stored("cellSize", &FogOfWarData::m_cellSize)
      .stored("sizeX", &FogOfWarData::m_sizeX)
      .stored("sizeY", &FogOfWarData::m_sizeY)
      .beforeWrite(&FogOfWarData::Encode)
      .afterRead(&FogOfWarData::Decode);
}

RT_DESCRIBE_AS(rpg::game::LocationData, "rpg.game.Game+LocationData") {
  type.stored("fogOfWar", &LocationData::fogOfWar);
}

namespace rpg::game {

static int CellsAlong(float length, float cellSize) {
  // The negated test also turns away NaN. A length of 10 with cells of 3 gives ceil(3.33) = 4. The
  // cap comes before the conversion to int, which a huge quotient would overflow.
  if (!(length > 0 && cellSize > 0)) return 0;
  return int(std::fmin(std::ceil(length / cellSize), float(FogOfWarData::kMaxCells)));
}

FogOfWarData::FogOfWarData(float width, float depth, float cellSize)
    : m_cellSize(cellSize), m_sizeX(CellsAlong(width, cellSize)), m_sizeY(CellsAlong(depth, cellSize)) {
  ResizeBitmap();
}

bool FogOfWarData::CheckPosition(Position position) const {
  auto cell = CellAt(position);
  return cell && *cell / 8 < m_bitmap.size() && (m_bitmap[*cell / 8] >> (*cell % 8) & 1);
}

void FogOfWarData::AddPosition(Position position) {
  auto cell = CellAt(position);
  if (!cell) return;
  // After a load the bitmap may still be empty; growing it adds zero bits and keeps those already
  // set.
  ResizeBitmap();
  m_bitmap[*cell / 8] |= std::uint8_t(1 << (*cell % 8));
}

std::optional<std::size_t> FogOfWarData::CellAt(Position position) const {
  float x = std::floor((position.x - m_origin.x) / m_cellSize);
  float z = std::floor((position.z - m_origin.z) / m_cellSize);
  bool inside = x >= 0 && z >= 0 && x < float(m_sizeX) && z < float(m_sizeY);  // false for NaN
  if (!inside) return {};
  // With 5 cells along x, cell (2, 1) gives 2 + 1 * 5 = 7, the highest bit of byte 0.
  return int(x) + int(z) * m_sizeX;
}

static std::size_t BitmapSize(int sizeX, int sizeY) {
  return std::size_t(sizeX * sizeY + 7) / 8;
}

void FogOfWarData::ResizeBitmap() {
  m_bitmap.resize(BitmapSize(m_sizeX, m_sizeY));
}

void FogOfWarData::Encode() {
  m_data = rt::ToBase64(m_bitmap);
}

// A corrupt record costs the player the explored map at most, never the location. The bitmap gets its full size only
// when the fog is used: otherwise a few bytes in a save could claim 2 MB, thousands of times.
void FogOfWarData::Decode() {
  // Clamped sizes keep sizeX * sizeY within int: 4096 * 4096 is about 16.8 million.
  int sizeX = std::clamp(m_sizeX, 0, kMaxCells);
  int sizeY = std::clamp(m_sizeY, 0, kMaxCells);
  bool sound = rt::FromBase64(m_data, m_bitmap) && sizeX == m_sizeX && sizeY == m_sizeY;
  m_sizeX = sizeX;
  m_sizeY = sizeY;
  if (!sound || (!m_bitmap.empty() && m_bitmap.size() != BitmapSize(sizeX, sizeY)))
    vald::LOG::Error("FogOfWarData: the stored grid and bitmap don't fit");
  m_data.clear();
}

}  // namespace rpg::game
