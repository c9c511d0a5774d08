#pragma once

#include "runtime/scene/resources.h"

namespace rt {

// A font family that is installed on the machine. When the family or a letter is missing, another font replaces it.
class Font : public Asset {
  RT_CLASS(Font, Asset)
 public:
  std::vector<std::string> families;  // the first one that is installed counts
  int weight = 400;                   // 700 is bold
  std::vector<std::string> features;  // OpenType features, such as "lnum"
};

class TextStyle : public Asset {
  RT_CLASS(TextStyle, Asset)
 public:
  Ref<Font> font;
  float size = 28;
  Color color{0, 0, 0, 1};
  float outline = 0;
  Color outlineColor{0, 0, 0, 1};
};

// A component that shows a text.
class ITextComponent {
 public:
  virtual const std::string& text() const = 0;
  virtual void SetText(std::string text) = 0;
  virtual void SetFont(Font* font) = 0;
  virtual bool isLiteral() const { return false; }  // shown as it is; false: the text is a text id

 protected:
  ~ITextComponent() = default;
};

}  // namespace rt
