// Tests MaskRows and filterParts, on which most filters are based, with simple sums as kernels.
#include "filter/mask_rows.h"
#include "filter/parts.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/neighbourhood.h"

namespace nuqi::test {
namespace {

// Odd and even sides, single rows and single columns. A new mask also has to fit into the 4096
// bytes of the in-place test below.
const Mask masks[] = {{1, 1}, {3, 3}, {2, 2}, {1, 4}, {4, 1}, {5, 2}, {2, 7}, {9, 8}};

// Weights each position under the mask differently, so that sums show if pixels are swapped.
template <typename At>
uint32_t weightedSum(const Mask& mask, At at) {
  uint32_t sum = 0;
  for (int i = 0; i < mask.height; ++i) {
    // Unsigned sums wrap around without harm. The pixels 1, 2 give 1 * 31 + 2 = 33, but 2, 1 give
    // 63.
    for (int j = 0; j < mask.width; ++j) sum = sum * 31 + at(j, i);
  }
  return sum;
}

// Computes the expected sums from single pixels, and lets filter compute the same ones through one
// of the frames. Results are uint32_t for any T, so that they hold the whole weighted sum.
template <typename T, typename Filter>
void expectSums(Layout layout, Filter filter) {
  const int channels = elementsOf(layout);
  for (const Mask& mask : masks) {
    expectFiltered<T, uint32_t>(
        {.mask = mask,
         .channels = channels,
         .name = std::to_string(mask.width) + " x " + std::to_string(mask.height)},
        [&](const auto& at, int x, int y, int c) {
          return weightedSum(mask, [&](int j, int i) {
            return at(x - static_cast<int>(mask.left) + j, y - static_cast<int>(mask.top) + i, c);
          });
        },
        [&](auto& src, auto& dst) {
          filter(mask, Image<const T>{src.pixels(), src.step()}, Region(src.size()),
                 Border<T>(layout, src.type(), src.value()),
                 Image<uint32_t>{dst.pixels(), dst.step()});
          // The frames report no status, but expectFiltered expects one.
          return nuqOk;
        });
  }
}

template <typename T>
void expectRows(Layout layout) {
  const int channels = elementsOf(layout);
  expectSums<T>(layout, [&](const Mask& mask, auto src, const Region& region, auto border,
                            auto dst) {
    filterRows(layout, src, region, border, mask,
               [&](const MaskRows<T>& rows, int64_t x, int64_t y, int64_t width) {
                 // The width counts pixels and i counts elements, so one loop covers all channels.
                 for (int64_t i = 0; i < width * channels; ++i) {
                   storeElement(dst.row(y) + x * channels + i, weightedSum(mask, [&](int j, int k) {
                                  // Rows start at the leftmost pixel under the mask of the first
                                  // result, so neither x nor mask.left appears here. Steps of
                                  // channels stay in the same channel: with 3 channels, i = 4 and
                                  // j = 1 give element 7, which is channel 1 again.
                                  return loadElement(rows.row(k) + i + j * channels);
                                }));
                 }
               });
  });
}

template <typename T>
void expectParts(Layout layout, const SplitOptions& options) {
  const int channels = elementsOf(layout);
  expectSums<T>(
      layout, [&](const Mask& mask, auto src, const Region& region, auto border, auto dst) {
        // The library counts elements, the buffer bytes. The options must be the same as those
        // passed to filterParts, since they decide how the region is split.
        ExactBuffer strips(elementsOfStrips(layout, region, mask, options).value() * sizeof(T));
        filterParts(
            layout, src, region, border, mask, strips.data<T>(),
            [&](Image<const T> window, const NuqRectL& part) {
              for (int64_t y = 0; y < part.height; ++y) {
                for (int64_t i = 0; i < part.width * channels; ++i) {
                  // The window starts at the part's own first mask position, while results are
                  // placed relative to the whole region. Only the latter need part.x and part.y.
                  storeElement(dst.row(part.y + y) + part.x * channels + i,
                               weightedSum(mask, [&](int j, int k) {
                                 return loadElement(window.row(y + k) + i + j * channels);
                               }));
                }
              }
            },
            options);
      });
}

TEST(MaskRows, ContainThePixelsUnderTheMask) {
  expectRows<uint8_t>(Layout::C1);
  expectRows<uint8_t>(Layout::C3);
  expectRows<uint16_t>(Layout::C4);
}

TEST(MaskRows, FitIntoTheirMemory) {
  // The first argument is only there to deduce T.
  const auto expectFit = []<typename T>(T, Layout layout) {
    for (const Mask& mask : masks) {
      const int64_t columns = columnsOfRows<T>(layout, mask);
      // The number of columns has to be nearly as large as the memory allows: it fits, but 32 more
      // columns don't.
      EXPECT_LE((MaskRows<T>::bytes(layout, mask, columns).value()), rowMemoryBytes);
      EXPECT_GT((MaskRows<T>::bytes(layout, mask, columns + 32).value()), rowMemoryBytes);
    }
  };
  expectFit(uint8_t{}, Layout::C1);
  expectFit(uint16_t{}, Layout::C3);
  expectFit(0.0f, Layout::C4);
}

TEST(Parts, CoverEveryResultOnce) {
  for (const SplitOptions& options :
       {SplitOptions{}, SplitOptions{.splitsInMemoryEdges = true}, SplitOptions{.minSize = 20}}) {
    expectParts<uint8_t>(Layout::C1, options);
    expectParts<uint8_t>(Layout::C3, options);
    expectParts<uint16_t>(Layout::C4, options);
  }
}

// Compares elementsOfStrips() with the largest copy for any region up to this size, with any
// border.
TEST(Parts, ReportTheLargestCopyOfAnySmallerRegion) {
  const auto expect = [](const Mask& mask, const SplitOptions& options) {
    constexpr int sides = 20;
    int64_t most[sides + 1][sides + 1] = {};
    for (int width = 1; width <= sides; ++width) {
      for (int height = 1; height <= sides; ++height) {
        int64_t& copied = most[width][height];
        // Starts from the largest copy in regions that are one column or one row smaller, which by
        // induction covers all smaller regions. Row 0 and column 0 of the table stay 0 for this.
        copied = std::max(most[width - 1][height], most[width][height - 1]);
        for (NuqBorderType type : {0x01, 0x03, 0x13, 0x43, 0x36, 0xC1}) {
          const parts::Parts parts(Region(width, height), mask, type, options);
          for (int i = 0; i < parts.count; ++i) {
            const auto& [place, needsBorder] = parts.all[i];
            // A part also needs the pixels around it: 4 x 1 results under a 3 x 3 mask read 6 x 3
            // = 18 pixels.
            const int64_t pixels =
                (place.width + mask.width - 1) * (place.height + mask.height - 1);
            // Other parts are read in place and need no strip.
            if (needsBorder) copied = std::max(copied, pixels);
          }
        }
        EXPECT_EQ(elementsOfStrips(Layout::C3, {width, height}, mask, options).value(), 3 * copied)
            << width << " x " << height << ", mask " << mask.width << " x " << mask.height;
      }
    }
  };
  for (const Mask& mask : masks) {
    // A mask of one pixel doesn't reach the border.
    if (mask.pixels() > 1) expect(mask, {});
  }
  expect({5, 5}, {.minSize = 8});
}

TEST(MaskRows, KeepPixelsThatAreOverwrittenInPlace) {
  for (const Mask& mask : masks) {
    for (NuqBorderType type : {nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant}) {
      for (int height : {1, 2, 3, 9}) {
        Neighbourhood<uint32_t> image({21, height, Placement::EndsAtGuard}, 1, mask, type);
        // Copies the image before the filter overwrites it. The expected sums are then complete
        // before the first row is written.
        TestImage<uint32_t> expected = image.image();
        expected.forEach([&](int x, int y, int c) {
          expected.set(x, y, c, weightedSum(mask, [&](int j, int i) {
                         return image.at(x - static_cast<int>(mask.left) + j,
                                         y - static_cast<int>(mask.top) + i);
                       }));
        });
        // Source and result are the same memory. Row 1 under a 3 x 3 mask needs the original row
        // 0, which already holds sums by then, so MaskRows has to keep its own copy.
        const Image<uint32_t> pixels{image.image().pixels(), image.step()};
        alignas(32) char memory[4096];
        ASSERT_LE((MaskRows<uint32_t>::bytes(Layout::C1, mask, 21).value()), 4096);
        MaskRows<uint32_t> rows(Layout::C1, {pixels.pixels, pixels.step}, image.size(),
                                {Layout::C1, type, image.value()}, mask, 0, 21, memory);
        for (int y = 0; y < height; ++y) {
          // Comes before row y is written, and also before the first row.
          rows.advance();
          for (int x = 0; x < 21; ++x) {
            pixels.row(y)[x] = weightedSum(mask, [&](int j, int i) { return rows.row(i)[x + j]; });
          }
        }
        ASSERT_SAME_IMAGE(image.image(), expected)
            << mask.width << " x " << mask.height << ", border " << type << ", height " << height;
      }
    }
  }
}

}  // namespace
}  // namespace nuqi::test
