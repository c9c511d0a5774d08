#include "runtime/ui/font.h"

RT_DESCRIBE(rt::Font) {}
