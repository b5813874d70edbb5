/*
 * Checks that both library headers compile and that NuqSize has 8 bytes.
 */
#include <gtest/gtest.h>
#include <nuqi.h>
#include <nuqr.h>
TEST(Smoke, Runs) { EXPECT_EQ(sizeof(NuqSize), 8u); }
