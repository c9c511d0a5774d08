#include "runtime/scene/asset_references.h"

#include <set>

#include "runtime/scene/resources.h"
#include "runtime/scene/scene_object.h"

namespace rt {

namespace {

// The objects and components of a template, to which others may refer.
class TemplateParts {
 public:
  explicit TemplateParts(const ObjectAsset& asset) {
    asset.root().Visit([&](SceneObject& object) {
      m_parts.insert(m_parts.end(), {&object, &object.transform()});
      for (auto& component : object.components()) m_parts.push_back(component.get());
      return false;
    });
    std::ranges::sort(m_parts);
  }

  bool IsReferredTo() {
    std::size_t all = 0, inner = 0;
    for (Object* part : m_parts) all += part->weakReferenceCount();
    if (all == 0) return false;
    for (Object* part : m_parts) inner += CountInMembers(part->type(), part->type().self(part));
    return all != inner;
  }

 private:
  // How many references inside a value lead to a part.
  std::size_t Count(const Type& type, void* value) {
    auto isPart = [&](Object* object) { return std::ranges::binary_search(m_parts, object); };
    std::size_t sum = 0;
    switch (type.kind) {
      case Kind::Reference: return isPart(type.pointer->getObject(value));
      case Kind::Any: {
        auto* object = static_cast<Value*>(value)->GetIf<Ref<Object>>();
        return object && isPart(object->get());
      }
      case Kind::Shared: {
        Record* record = type.pointer->get(value);
        const bool isNew = record && m_records.insert(record).second;
        return isNew ? CountInMembers(record->type(), record->type().self(record)) : 0;
      }
      case Kind::Struct: return CountInMembers(type, value);
      case Kind::List:
        for (std::size_t i = 0; i < type.list->size(value); ++i) sum += Count(type.element(), type.list->at(value, i));
        return sum;
      case Kind::Map:
        for (std::size_t i = 0; i < type.map->size(value); ++i) sum += Count(type.element(), type.map->value(value, i));
        return sum;
      case Kind::Optional: {
        void* held = type.optional->get(value);
        return held ? Count(type.element(), held) : 0;
      }
      default: return 0;
    }
  }
  std::size_t CountInMembers(const Type& type, void* self) {
    std::size_t sum = 0;
    for (const Member& member : type.members) sum += Count(*member.type, static_cast<char*>(self) + member.offset);
    return sum;
  }

  std::vector<Object*> m_parts;  // by address
  std::set<Record*> m_records;   // already counted: several members may share one
};

}  // namespace

bool IsReferredTo(const Asset& asset) {
  if (asset.weakReferenceCount() > 0) return true;
  auto* object = dynamic_cast<const ObjectAsset*>(&asset);
  return object && object->isBuilt() && TemplateParts(*object).IsReferredTo();
}

}  // namespace rt
