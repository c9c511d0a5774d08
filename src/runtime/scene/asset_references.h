#pragma once

namespace rt {

class Asset;

// Whether anything refers to the asset, or from outside to an object or component of its template.
bool IsReferredTo(const Asset& asset);

}  // namespace rt
