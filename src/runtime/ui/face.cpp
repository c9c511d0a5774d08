#include "runtime/ui/face.h"

#include <fontconfig/fontconfig.h>
#include <freetype/freetype.h>
#include <freetype/ftoutln.h>
#include <freetype/ftstroke.h>
#include <hb.h>
#include <linebreak.h>

#include <list>

#include "runtime/ui/font.h"

namespace rt {

class Face {
 public:
  Face(FT_Library library, const char* file, int index) {
    hb_blob_t* bytes = hb_blob_create_from_file(file);
    hb_face_t* face = hb_face_create(bytes, unsigned(index) & 0xffff);
    shaper = hb_font_create(face);
    emPerUnit = 1 / float(hb_face_get_upem(face));
    hb_face_destroy(face);
    hb_blob_destroy(bytes);
    if (FT_New_Face(library, file, index, &rasterizer)) rasterizer = nullptr;
  }
  ~Face() { hb_font_destroy(shaper); }
  Face(const Face&) = delete;

  bool Has(hb_codepoint_t letter) const {
    hb_codepoint_t glyph;
    return hb_font_get_nominal_glyph(shaper, letter, &glyph);
  }

  hb_font_t* shaper;
  FT_Face rasterizer;  // freed with the library
  float emPerUnit;
};

namespace {

using Break = ShapedText::Glyph::Break;

// The installed fonts that a font asset resolves to.
struct Family {
  int weight;
  const Face* first;  // null: the machine has no font at all
  std::vector<hb_feature_t> features;
  std::vector<const Face*> fallbacks;
  std::unordered_set<hb_codepoint_t> missingLetters;
  std::unordered_map<std::string, std::shared_ptr<const ShapedText>> shaped;
};

// The machine's fonts belong to the process: all peers run on its main thread.
struct Fonts {
  FcConfig* config = FcInitLoadConfigAndFonts();
  FT_Library library = nullptr;
  hb_buffer_t* buffer = hb_buffer_create();
  std::map<std::pair<std::string, int>, Face> faces;
  std::list<std::pair<Font, Family>> families;

  Fonts() {
    FT_Init_FreeType(&library);
    init_linebreak();
  }

  const Face* Find(const std::vector<std::string>& names, int weight, hb_codepoint_t letter = 0);
  Family& FamilyOf(const Font& font);
  const Face* FaceFor(Family& family, hb_codepoint_t letter);
  void ShapeRun(const Family& family, const Face& face, std::string_view text, std::size_t from, std::size_t to,
                ShapedText& out);
};

Fonts& fonts() {
  static Fonts& all = *new Fonts;
  return all;
}

const Face* Fonts::Find(const std::vector<std::string>& names, int weight, hb_codepoint_t letter) {
  FcPattern* wanted = FcPatternCreate();
  for (const std::string& name : names)
    FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>(name.c_str()));
  FcPatternAddInteger(wanted, FC_WEIGHT, FcWeightFromOpenType(weight));
  FcPatternAddBool(wanted, FC_SCALABLE, FcTrue);
  if (letter) {
    FcCharSet* letters = FcCharSetCreate();
    FcCharSetAddChar(letters, letter);
    FcPatternAddCharSet(wanted, FC_CHARSET, letters);
    FcCharSetDestroy(letters);
  }
  FcConfigSubstitute(config, wanted, FcMatchPattern);
  FcDefaultSubstitute(wanted);
  FcResult result;
  FcPattern* found = FcFontMatch(config, wanted, &result);
  FcPatternDestroy(wanted);
  if (!found) return nullptr;
  const Face* face = nullptr;
  FcChar8* name = nullptr;
  int index = 0;
  FcPatternGetInteger(found, FC_INDEX, 0, &index);
  if (FcPatternGetString(found, FC_FILE, 0, &name) == FcResultMatch) {
    auto* file = reinterpret_cast<const char*>(name);
    face = &faces.try_emplace({file, index}, library, file, index).first->second;
  }
  FcPatternDestroy(found);
  return face;
}

Family& Fonts::FamilyOf(const Font& font) {
  for (auto& [known, family] : families)
    if (known.weight == font.weight && known.families == font.families && known.features == font.features)
      return family;
  Family& made = families.emplace_back(font, Family{font.weight, Find(font.families, font.weight)}).second;
  if (!made.first) LogError("No font is installed: texts will not show");
  for (const std::string& name : font.features)
    if (hb_feature_t feature; hb_feature_from_string(name.c_str(), -1, &feature)) made.features.push_back(feature);
  return made;
}

const Face* Fonts::FaceFor(Family& family, hb_codepoint_t letter) {
  // Limits how often a letter is searched for that no font has: the search is slow, and other players' names may
  // contain many such letters.
  constexpr std::size_t kMaxMissingLetters = 256;
  if (letter < ' ' || family.first->Has(letter)) return family.first;
  for (const Face* face : family.fallbacks)
    if (face->Has(letter)) return face;
  if (family.missingLetters.size() >= kMaxMissingLetters || family.missingLetters.contains(letter)) return family.first;
  const Face* found = Find({"sans-serif"}, family.weight, letter);
  if (found && found->Has(letter)) return family.fallbacks.emplace_back(found);
  family.missingLetters.insert(letter);
  return family.first;
}

void Fonts::ShapeRun(const Family& family, const Face& face, std::string_view text, std::size_t from, std::size_t to,
                     ShapedText& out) {
  hb_buffer_clear_contents(buffer);
  hb_buffer_add_utf8(buffer, text.data(), int(text.size()), unsigned(from), int(to - from));
  hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
  hb_buffer_guess_segment_properties(buffer);
  hb_shape(face.shaper, buffer, family.features.data(), unsigned(family.features.size()));
  unsigned count = 0;
  const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer, &count);
  const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, nullptr);
  for (unsigned i = 0; i < count; ++i) {
    auto byte = std::uint8_t(text[glyphs[i].cluster]);
    out.glyphs.push_back(
        {&face, glyphs[i].codepoint, glyphs[i].cluster, byte < ' ' ? 0 : float(places[i].x_advance) * face.emPerUnit,
         Vec2{float(places[i].x_offset), float(places[i].y_offset)} * face.emPerUnit, Break::Never, byte <= ' '});
  }
}

void FindBreaks(std::string_view text, ShapedText& shaped) {
  std::string breaks(text.size(), LINEBREAK_NOBREAK);  // after each byte
  set_linebreaks_utf8(reinterpret_cast<const utf8_t*>(text.data()), text.size(), nullptr, breaks.data());
  auto& glyphs = shaped.glyphs;
  float width = 0;
  for (std::size_t i = 0; i < glyphs.size(); ++i) {
    shaped.width = std::max(shaped.width, width += glyphs[i].advance);
    if (i + 1 == glyphs.size() || glyphs[i + 1].place == glyphs[i].place) continue;
    char kind = breaks[glyphs[i + 1].place - 1];
    if (kind == LINEBREAK_ALLOWBREAK) glyphs[i].breakAfter = Break::Allowed;
    if (kind == LINEBREAK_MUSTBREAK && glyphs[i].blank) glyphs[i].breakAfter = Break::Required, width = 0;
  }
}

}  // namespace

std::shared_ptr<const ShapedText> Shape(const Font* font, std::string_view text) {
  constexpr std::size_t kMaxShapedTexts = 4096;
  Fonts& all = fonts();
  Family& family = font ? all.FamilyOf(*font) : all.FamilyOf(Font());
  if (family.shaped.size() >= kMaxShapedTexts) family.shaped.clear();
  auto& known = family.shaped[std::string(text)];
  if (known) return known;
  auto made = std::make_shared<ShapedText>();
  if (text.empty() || !family.first) return known = made;

  // Splits the text into runs of letters that one face has.
  hb_buffer_clear_contents(all.buffer);
  hb_buffer_add_utf8(all.buffer, text.data(), int(text.size()), 0, -1);
  unsigned count = 0;
  const hb_glyph_info_t* letters = hb_buffer_get_glyph_infos(all.buffer, &count);
  std::vector<std::pair<const Face*, std::size_t>> runs;
  for (const hb_glyph_info_t& letter : std::span(letters, count))
    if (const Face* face = all.FaceFor(family, letter.codepoint); runs.empty() || runs.back().first != face)
      runs.emplace_back(face, letter.cluster);
  made->glyphs.reserve(count);
  for (std::size_t i = 0; i < runs.size(); ++i)
    all.ShapeRun(family, *runs[i].first, text, runs[i].second, i + 1 < runs.size() ? runs[i + 1].second : text.size(),
                 *made);
  FindBreaks(text, *made);
  return known = made;
}

GlyphPicture PaintGlyph(const Face& face, std::uint32_t number, float size, float shift, float outline) {
  auto fixed = [](float pixels) { return std::lround(pixels * 64); };
  FT_Face rasterizer = face.rasterizer;
  FT_Glyph glyph = nullptr;
  if (!rasterizer || FT_Set_Char_Size(rasterizer, 0, fixed(size), 72, 72) ||
      FT_Load_Glyph(rasterizer, number, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP) ||
      FT_Get_Glyph(rasterizer->glyph, &glyph))
    return {};
  if (FT_Stroker pen; outline > 0 && !FT_Stroker_New(fonts().library, &pen)) {
    FT_Stroker_Set(pen, fixed(outline), FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
    FT_Glyph_StrokeBorder(&glyph, pen, false, true);
    FT_Stroker_Done(pen);
  }
  GlyphPicture picture;
  FT_Vector origin{fixed(shift), 0};
  if (!FT_Glyph_To_Bitmap(&glyph, FT_RENDER_MODE_NORMAL, &origin, true)) {
    const auto& painted = *reinterpret_cast<FT_BitmapGlyph>(glyph);
    const FT_Bitmap& bitmap = painted.bitmap;
    picture = {painted.left, painted.top - int(bitmap.rows), int(bitmap.width), int(bitmap.rows)};
    for (int row = picture.height - 1; row >= 0; --row)
      std::copy_n(bitmap.buffer + row * bitmap.pitch, picture.width, std::back_inserter(picture.coverage));
  }
  FT_Done_Glyph(glyph);
  return picture;
}

}  // namespace rt
