#pragma once

#include "runtime/scene/resources.h"

namespace rt {

// The letters that a text is drawn with.
class Font : public Asset {
  RT_CLASS(Font, Asset)
};

// A component that shows a text.
class ITextComponent {
 public:
  virtual const std::string& text() const = 0;
  virtual void SetText(std::string text) = 0;
  virtual void SetFont(Font* font) = 0;

 protected:
  ~ITextComponent() = default;
};

}  // namespace rt
