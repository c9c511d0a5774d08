#pragma once

namespace rt {

class Asset;

// Whether anybody refers to the asset, or to an object or component of a template from outside of it.
bool IsReferredTo(const Asset& asset);

}  // namespace rt
