#include "runtime/core/type.h"

#include <gtest/gtest.h>

TEST(Type, Place) { EXPECT_TRUE(rt::FindType("none") == nullptr); }
