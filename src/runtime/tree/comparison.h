/*
 * Names the six comparisons of tree files, gives their signs, and applies them to two numbers.
 */
#pragma once

#include "runtime/core/type.h"

namespace rt::tree {

// The order must match kComparisonSigns: GreaterOrEqual has the value 4, and the sign at index 4
// is ">=".
enum class Comparison { Less, LessOrEqual, Equal, NotEqual, GreaterOrEqual, Greater };
RT_ENUM(Comparison, Less, LessOrEqual, Equal, NotEqual, GreaterOrEqual, Greater)
inline constexpr std::string_view kComparisonSigns[] = {"<", "<=", "==", "!=", ">=", ">"};  // as tree files write them

constexpr bool Holds(double a, Comparison comparison, double b) {
  switch (comparison) {
    case Comparison::Less: return a < b;
    case Comparison::LessOrEqual: return a <= b;
    case Comparison::Equal: return a == b;
    case Comparison::NotEqual: return a != b;
    case Comparison::GreaterOrEqual: return a >= b;
    case Comparison::Greater: return a > b;
  }
  return false;
}

}  // namespace rt::tree
