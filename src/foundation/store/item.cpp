/*
 * Names the scene item's three text fields in the runtime's description macros.
 */
#include "foundation/store/item.h"

RT_DESCRIBE(vald::store::Item) {
  RT_EDITOR(_ID, _Title, _Description);
}
