#include "foundation/store/item.h"

RT_DESCRIBE(vald::store::Item) {
  type.editor("_ID", &Item::_ID).editor("_Title", &Item::_Title).editor("_Description", &Item::_Description);
}
