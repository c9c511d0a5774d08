/*
 * Builds and throws the error for a null rt::Ref that is followed.
 */
#include "runtime/core/object.h"

#include <stdexcept>

namespace rt {

void ThrowDeadReference(bool wasSet) {
  throw std::logic_error(wasSet ? "followed a reference to an object that has ended" : "followed a reference to none");
}

}  // namespace rt
