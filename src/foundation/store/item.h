/*
 * Lets a scene component serve as a store item. Its public fields are returned directly, so a
 * change to _ID shows in id() at once.
 */
#pragma once

#include "foundation/store/interfaces.h"
#include "runtime/scene/component.h"

namespace vald::store {

// Describes a store item in a scene.
class Item : public rt::Component, public virtual IItem {
  RT_CLASS(Item, rt::Component)
 public:
  std::string _ID;
  std::string _Title;
  std::string _Description;

  const std::string& id() const override { return _ID; }
  std::string title() const override { return _Title; }
  const std::string& description() const { return _Description; }
};

}  // namespace vald::store
