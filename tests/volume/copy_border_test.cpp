/*
 * Copies a volume into a larger one and checks the border around it, filled with a constant or
 * with the nearest voxel. expectBorders builds the expected volume by clamping coordinates to the
 * source, so one loop describes both kinds of border. EXPECT_FORMS binds it to the functions of
 * each voxel type. The last test feeds in sizes, steps and offsets that don't fit and makes sure
 * nothing is written.
 */
#include <nuqr/copy_border.h>

#include "tests/volume/test_volume.h"

namespace nuqi::test {
namespace {

// The offsets are the widths of the border before the source on each axis. The border behind it is
// whatever the destination has left: 40 - 16 - 7 = 17 columns in the third of the cases below.
struct Case {
  NuqVolumeSize src, dst;
  int left, top, front;
};

// If the destination is too shallow, a constant border leaves out the last planes.
const Case shallow = {{4, 3, 4}, {8, 5, 3}, 2, 1, 1};
// Covers no border at all, a single voxel spread over everything, borders on just one side of an
// axis, and borders all around.
const Case cases[] = {
    {{5, 4, 3}, {5, 4, 3}, 0, 0, 0},    {{1, 1, 1}, {4, 5, 5}, 1, 2, 2},
    {{7, 3, 2}, {40, 6, 6}, 16, 0, 0},  {{33, 2, 3}, {36, 5, 6}, 0, 3, 3},
    {{6, 5, 4}, {12, 11, 10}, 3, 3, 3},
};

template <typename T, typename Call>
void expectBorders(bool isConst, Call call) {
  // 201 fits into every integer type used here. Negative zero differs from zero in its sign bit
  // alone.
  const T value = std::is_integral_v<T> ? static_cast<T>(201) : static_cast<T>(-0.0);
  std::vector<Case> all(std::begin(cases), std::end(cases));
  // Here 1 + 4 planes don't fit into 3, so source planes 2 and 3 are dropped. This goes to the
  // constant form only, since the replicating one reports an error when the source sticks out.
  if (isConst) all.push_back(shallow);
  for (const Case& c : all) {
    for (Placement placement : {Placement::EndsAtGuard, Placement::OddAddress}) {
      TestVolume<T> src(c.src, placement), dst(c.dst, placement), expected = dst;
      expected.forEach([&](int x, int y, int z) {
        // With left = 3 and a width of 6, x = 2 gives -1 and is clamped to column 0, and x = 9
        // gives 6 and is clamped to 5.
        const int column = std::clamp(x - c.left, 0, c.src.width - 1);
        const int row = std::clamp(y - c.top, 0, c.src.height - 1);
        const int plane = std::clamp(z - c.front, 0, c.src.depth - 1);
        // A voxel belongs to the source if clamping moved none of its coordinates. One moved axis
        // is enough to make it border.
        const bool isInside = column == x - c.left && row == y - c.top && plane == z - c.front;
        expected.set(x, y, z, isConst && !isInside ? value : src.at(column, row, plane));
      });
      ASSERT_EQ(call(src, dst, c, &value), nuqOk);
      ASSERT_SAME_VOLUME(dst, expected) << c.dst.width << ", " << static_cast<int>(placement);
    }
  }
}

// The functions take top before left, the reverse of the order in Case, and the plane step before
// the row step.
#define EXPECT_FORMS(code, T)                                                                  \
  expectBorders<T>(true, [](auto& src, auto& dst, const Case& c, const T* value) {             \
    return nuqrCopyConstBorder_##code##_C1V_L(                                                 \
        src.voxels(), src.planeStep(), src.step(), src.sizeL(), dst.voxels(), dst.planeStep(), \
        dst.step(), dst.sizeL(), c.top, c.left, c.front, value);                               \
  });                                                                                          \
  expectBorders<T>(false, [](auto& src, auto& dst, const Case& c, const T*) {                  \
    return nuqrCopyReplicateBorder_##code##_C1V_L(                                             \
        src.voxels(), src.planeStep(), src.step(), src.sizeL(), dst.voxels(), dst.planeStep(), \
        dst.step(), dst.sizeL(), c.top, c.left, c.front);                                      \
  })

TEST(VolumeCopyBorder, SurroundsTheVolume) {
  EXPECT_FORMS(8u, uint8_t);
  EXPECT_FORMS(16u, uint16_t);
  EXPECT_FORMS(16s, int16_t);
  EXPECT_FORMS(32f, float);
  EXPECT_FORMS(64f, double);
}

TEST(VolumeCopyBorder, RejectsWhatDoesNotFit) {
  uint8_t src[64] = {}, dst[512] = {};
  const uint8_t one = 1;
  // The defaults describe a valid call on tightly packed volumes: 4 * 4 * 4 bytes fill src and 8 *
  // 8 * 8 fill dst. Each entry below changes just what it is about. The missing value makes the
  // constant form fail too, but later than the size, step and offset checks.
  struct Call {
    NuqStatus status;
    NuqVolumeSizeL srcSize = {4, 4, 4}, dstSize = {8, 8, 8};
    int64_t left = 1, top = 1, front = 1, planeStep = 16, step = 4, dstStep = 8;
    const uint8_t* value = nullptr;
  };
  const auto constant = [&](const Call& c) {
    return nuqrCopyConstBorder_8u_C1V_L(src, c.planeStep, c.step, c.srcSize, dst, 64, c.dstStep,
                                        c.dstSize, c.top, c.left, c.front, c.value);
  };
  const auto replicate = [&](const Call& c) {
    return nuqrCopyReplicateBorder_8u_C1V_L(
        src, c.planeStep, c.step, c.srcSize, dst, 64, c.dstStep, c.dstSize, c.top, c.left, c.front);
  };
  // Entries with two faults fix the order: an empty source wins over a bad step, and a bad step
  // over a negative offset. A top of 5 fails because 5 + 4 exceeds 8, and INT64_MAX would overflow
  // if the width were simply added to it.
  const Call both[] = {
      {.status = nuqErrSize, .srcSize = {4, 4, 0}, .step = -1},
      {.status = nuqErrSize, .dstSize = {0, 8, 8}},
      {.status = nuqErrStep, .left = -1, .planeStep = 3},
      {.status = nuqErrStep, .step = -4},
      {.status = nuqErrStep, .step = 0},
      {.status = nuqErrStep, .dstStep = 65},
      {.status = nuqErrSize, .left = -1},
      {.status = nuqErrSize, .top = 5},
      {.status = nuqErrSize, .left = INT64_MAX},
      {.status = nuqErrSize, .front = 9},
  };
  for (const Call& call : both) {
    EXPECT_EQ(constant(call), call.status) << &call - both;
    EXPECT_EQ(replicate(call), call.status) << &call - both;
  }
  // 5 + 4 planes exceed the depth of 8. The constant form accepts offsets in depth up to 8, as the
  // call further down shows.
  EXPECT_EQ(replicate({.status = nuqErrSize, .front = 5}), nuqErrSize);
  EXPECT_EQ(constant({.status = nuqErrNullPointer}), nuqErrNullPointer);
  // None of the rejected calls may have touched the destination.
  EXPECT_EQ(std::count(dst, dst + 512, 0), 512);
  // The source starts right behind the last plane, so every voxel is border and all 512 bytes
  // become 1.
  EXPECT_EQ(constant({.status = nuqOk, .front = 8, .value = &one}), nuqOk);
  EXPECT_EQ(std::count(dst, dst + 512, 1), 512);
  // The null pointer is reported ahead of the empty source.
  EXPECT_EQ(
      nuqrCopyReplicateBorder_8u_C1V_L(nullptr, 16, 4, {0, 4, 4}, dst, 64, 8, {8, 8, 8}, 1, 1, 1),
      nuqErrNullPointer);
}

}  // namespace
}  // namespace nuqi::test
