/*
 * Checks cross-correlations and squared distances between an image and a template against a plain
 * model in double. Places turns the sizes and the shape into the number of results and the
 * template's first position, expected computes one result at such a position, and call selects the
 * library function for a Measure. Tests ask bufferSize first, pass a buffer of that size to call,
 * and then compare the pixels of dst. Several images hide small differences below large sums,
 * where rounding could swamp them, and checksums, buffer sizes and the order of argument checks
 * are compared with constants.
 */
#include <nuqi/fourier.h>
#include <nuqi/template_match.h>

#include <cfenv>
#include <cmath>

#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

enum class Measure {
  Correlation,
  Distance
};

// dst carries no size into the library call, so the caller must give it the one that Places
// computes for the same type.
template <typename T, typename Result>
NuqStatus call(Measure measure, const TestImage<T>& image, const TestImage<T>& tpl,
               TestImage<Result>& dst, NuqAlgorithmType type, void* buffer,
               int32_t scaleFactor = 0) {
  // Both functions of a pair take the same arguments, so one call expression serves either
  // measure. The pack holds the scale factor for 8u results and is empty otherwise.
  const auto run = [&](auto correlation, auto distance, auto... scaleFactors) {
    return (measure == Measure::Correlation ? correlation : distance)(
        image.pixels(), image.step(), image.size(), tpl.pixels(), tpl.step(), tpl.size(),
        dst.pixels(), dst.step(), scaleFactors..., type, buffer);
  };
  // Results of 8u are tested first, because their images are 8u too and would also match the next
  // branch. For the other result type, scaleFactor is ignored.
  if constexpr (sizeof(Result) == 1) {
    return run(nuqiCrossCorrNorm_8u_C1RSfs, nuqiSqrDistanceNorm_8u_C1RSfs, scaleFactor);
  } else if constexpr (sizeof(T) == 1) {
    return run(nuqiCrossCorrNorm_8u32f_C1R, nuqiSqrDistanceNorm_8u32f_C1R);
  } else if constexpr (sizeof(T) == 2) {
    return run(nuqiCrossCorrNorm_16u32f_C1R, nuqiSqrDistanceNorm_16u32f_C1R);
  } else {
    return run(nuqiCrossCorrNorm_32f_C1R, nuqiSqrDistanceNorm_32f_C1R);
  }
}

int bufferSize(Measure measure, NuqSize image, NuqSize tpl, NuqAlgorithmType type) {
  int bytes = -1;
  // This is an EXPECT, since an ASSERT can't be used in a function that returns a value. After a
  // failure the caller still receives bytes, which is -1 if nothing was written.
  EXPECT_EQ((measure == Measure::Correlation
                 ? nuqiCrossCorrNormGetBufferSize
                 : nuqiSqrDistanceNormGetBufferSize)(image, tpl, type, &bytes),
            nuqOk);
  return bytes;
}

// The position of the template's first pixel for the first result, and the size of the results.
struct Places {
  int left = 0, top = 0;
  int width, height;

  // For an image of 20 columns and a template of 5, left and width are -4 and 24 for the full
  // shape, 0 and 16 for the valid one, and -2 and 20 for the same one.
  Places(NuqSize image, NuqSize tpl, NuqAlgorithmType type)
      : width(image.width), height(image.height) {
    if ((type & 0xFF0000) == nuqShapeFull) {
      left = 1 - tpl.width, top = 1 - tpl.height;
      width += tpl.width - 1, height += tpl.height - 1;
    } else if ((type & 0xFF0000) == nuqShapeValid) {
      width -= tpl.width - 1, height -= tpl.height - 1;
    } else {
      // The division cuts off, so a template of 4 columns starts at -2 as well, with two columns
      // before the result's pixel and one after it.
      left = -(tpl.width / 2), top = -(tpl.height / 2);
    }
  }
};

// A result, and the divisor it was normalised by. Small divisors, as they occur beside bright
// pixels, magnify the errors of the Fourier transform.
struct Expected {
  // The divisor stays 1 without normalisation, and also where the value is set to 0 for lack of
  // energy.
  double value, divisor = 1;
};

// Computes one result with the template's first pixel at (x, y), which may lie outside the image.
// Pixels beyond the image are 0 but still belong to the mean, so count is the same at the edges as
// inside.
template <typename T>
Expected expected(Measure measure, const TestImage<T>& image, const TestImage<T>& tpl,
                  NuqAlgorithmType type, int x, int y) {
  const int normalization = type & 0xFF00;
  const double count = tpl.width() * tpl.height();
  double products = 0, imageSum = 0, templateSum = 0, imageSquares = 0, templateSquares = 0;
  tpl.forEach([&](int i, int j, int) {
    const bool isInside =
        x + i >= 0 && y + j >= 0 && x + i < image.width() && y + j < image.height();
    const double a = isInside ? image.at(x + i, y + j) : 0, b = tpl.at(i, j);
    products += a * b, imageSum += a, templateSum += b;
    imageSquares += a * a, templateSquares += b * b;
  });
  // The sum of (a - b)^2 equals that of a^2 - 2ab + b^2, so the same loop serves both measures.
  if (measure == Measure::Distance) products = imageSquares - 2 * products + templateSquares;
  if (normalization == nuqNormalizeNone) return {products};
  if (normalization == nuqNormalizeCoefficient) {
    // Removes the means without a second loop. For image pixels 1 and 3 and template pixels 2 and
    // 4, the three lines give 14 - 4 * 6 / 2 = 2, 10 - 16 / 2 = 2 and 20 - 36 / 2 = 2, so the
    // coefficient is 2 / sqrt(2 * 2) = 1.
    products -= imageSum * templateSum / count;
    imageSquares -= imageSum * imageSum / count;
    templateSquares -= templateSum * templateSum / count;
  }
  // Where the image has no energy, the distance is multiplied by 2^23 instead. The norm of a
  // template is never 0.
  if (measure == Measure::Distance) {
    // The lower bound keeps the divisor above 0 for a template of zeros. Without image energy,
    // products is the template's own energy, so 4 becomes 4 * 2^23 = 33554432.
    const double norm = std::max(std::sqrt(templateSquares), 0x1p-23);
    const double divisor = imageSquares == 0 ? 0x1p-23 : std::sqrt(imageSquares) * norm;
    return {products / divisor, divisor};
  }
  // If the image or the template is flat, at most a rounding error is left after the means are
  // removed. Treating such small products as 0 also avoids a division by 0.
  if (imageSquares * templateSquares < 0.01) return {0};
  const double divisor = std::sqrt(imageSquares * templateSquares);
  return {products / divisor, divisor};
}

const std::pair<NuqSize, NuqSize> sizes[] = {
    {{1, 1}, {1, 1}},       {{2, 2}, {1, 1}},      {{20, 20}, {5, 5}},   {{10, 10}, {10, 10}},
    {{64, 9}, {1, 2}},      {{70, 12}, {7, 4}},    {{40, 31}, {17, 30}}, {{150, 40}, {12, 3}},
    {{90, 70}, {11, 9}},    {{67, 3}, {4, 1}},     {{5, 140}, {2, 3}},   {{128, 65}, {128, 65}},
    {{3000, 1}, {2990, 1}}, {{1, 3000}, {1, 2990}}};
const NuqAlgorithmType shapes[] = {nuqShapeFull, nuqShapeValid, nuqShapeSame};

template <typename T>
void expectMatches(Measure measure, T limit) {
  for (const auto& pair : sizes) {
    const NuqSize &imageSize = pair.first, &templateSize = pair.second;
    for (NuqAlgorithmType shape : shapes) {
      // The model visits each template pixel for each result. 128 x 65 with itself has one valid
      // result, but would have 255 * 129 = 32895 full ones of 8320 products each.
      if (std::max(templateSize.width, templateSize.height) > 100 && shape != nuqShapeValid) {
        continue;
      }
      for (NuqAlgorithmType normalization :
           {nuqNormalizeNone, nuqNormalizeByEnergy, nuqNormalizeCoefficient}) {
        // The library rejects distances with this normalisation, which BufferSizesAreReported
        // checks.
        if (measure == Measure::Distance && normalization == nuqNormalizeCoefficient) continue;
        for (NuqAlgorithmType algorithm : {nuqAlgorithmAuto, nuqAlgorithmFft}) {
          const NuqAlgorithmType type = shape + normalization + algorithm;
          const auto make = [&](NuqSize size, Placement placement) {
            TestImage<T> image({size.width, size.height, placement}, 1);
            // fmod serves integers and floats alike. The limit itself isn't reached: with 255,
            // pixels of 8u end at 254.
            image.forEach([&](int x, int y, int) {
              image.set(x, y, 0, static_cast<T>(std::fmod(image.at(x, y), limit)));
            });
            return image;
          };
          const TestImage<T> image = make(imageSize, Placement::EndsAtGuard);
          const TestImage<T> tpl = make(templateSize, Placement::OddAddress);
          const Places places(imageSize, templateSize, type);
          TestImage<float> dst({places.width, places.height, Placement::OddAddress}, 1);
          ExactBuffer buffer(bufferSize(measure, imageSize, templateSize, type));
          ASSERT_EQ(call(measure, image, tpl, dst, type, buffer.data()), nuqOk);
          // 16.0 comes first so that the product is computed in double, as 60000 squared exceeds
          // an int. For 8u and a 5 x 5 template, this is 16 * 255^2 * 25 = 26010000, which allows
          // an error of about 26 without normalisation. Dividing by the result's own divisor
          // widens the tolerance where that divisor is small.
          const double energy = 16.0 * limit * limit * templateSize.width * templateSize.height;
          int errors = 0;
          dst.forEach([&](int x, int y, int) {
            const auto [value, divisor] =
                expected(measure, image, tpl, type, places.left + x, places.top + y);
            const double tolerance = 1e-6 * (energy / divisor + std::abs(value));
            const double error = std::abs(dst.at(x, y) - value);
            // Reports the first error of a case and merely counts the others.
            if (error > tolerance && ++errors == 1) {
              ADD_FAILURE() << dst.at(x, y) << " instead of " << value << " at " << x << ", " << y
                            << " of " << imageSize.width << " x " << imageSize.height << " with "
                            << templateSize.width << " x " << templateSize.height << ", type "
                            << std::hex << type;
            }
          });
        }
      }
    }
  }
}

TEST(TemplateMatch, CorrelatesImages) {
  expectMatches<uint8_t>(Measure::Correlation, 255);
  expectMatches<uint16_t>(Measure::Correlation, 60000);
  expectMatches<float>(Measure::Correlation, 1000);
}

TEST(TemplateMatch, ComputesSquaredDistances) {
  expectMatches<uint8_t>(Measure::Distance, 255);
  expectMatches<uint16_t>(Measure::Distance, 60000);
  expectMatches<float>(Measure::Distance, 1000);
}

TEST(TemplateMatch, ResultsOfFloatsAreFixedToTheLastBit) {
  TestImage<float> image({100, 40}, 1), tpl({20, 7}, 1);
  fillReproducibly(image), fillReproducibly(tpl);
  image.forEach([&](int x, int y, int) { image.set(x, y, 0, image.at(x, y) + 700); });
  Checksum checksum;
  // Up to 27 positions in a row are summed up directly.
  for (NuqSize size : {NuqSize{100, 40}, {47, 20}, {46, 20}}) {
    // Steps of 0x100 count through the normalisation bits and carry into the shape bits. Values
    // above nuqNormalizeCoefficient are skipped, and the low byte with the algorithm stays 0.
    for (NuqAlgorithmType type = 0; type <= nuqShapeSame + nuqNormalizeCoefficient; type += 0x100) {
      const NuqAlgorithmType normalization = type & 0xFF00;
      if (normalization > nuqNormalizeCoefficient) continue;
      const Places places(size, tpl.size(), type);
      // part is the top left corner of the image. The template is 20 columns wide, so the three
      // sizes have 81, 28 and 27 valid positions in a row, and the last two lie on both sides of
      // the limit named above.
      TestImage<float> part({size.width, size.height}, 1), dst({places.width, places.height}, 1);
      part.forEach([&](int x, int y, int) { part.set(x, y, 0, image.at(x, y)); });
      for (Measure measure : {Measure::Correlation, Measure::Distance}) {
        if (measure == Measure::Distance && normalization == nuqNormalizeCoefficient) continue;
        ExactBuffer buffer(bufferSize(measure, size, tpl.size(), type));
        ASSERT_EQ(call(measure, part, tpl, dst, type, buffer.data()), nuqOk);
        checksum.add(dst);
      }
    }
  }
  EXPECT_EQ(checksum.value(), 3010383810);
}

// Sums of integers are exact, and a template has the distance 0 from itself.
TEST(TemplateMatch, ResultsOfSmallIntegersAreExact) {
  // The template is cut out of the image at (70, 30), where its distance must be 0. The largest
  // sum is 7 * 5 * 255^2 = 2275875, below 2^24, so a float holds each result exactly and the
  // comparison needs no tolerance.
  TestImage<uint8_t> image({90, 40, Placement::EndsAtGuard}, 1);
  TestImage<uint8_t> tpl({7, 5, Placement::EndsAtGuard}, 1);
  tpl.forEach([&](int x, int y, int) { tpl.set(x, y, 0, image.at(70 + x, 30 + y)); });
  for (Measure measure : {Measure::Correlation, Measure::Distance}) {
    TestImage<float> dst({84, 36, Placement::EndsAtGuard}, 1);
    ExactBuffer buffer(bufferSize(measure, image.size(), tpl.size(), nuqShapeValid));
    ASSERT_EQ(call(measure, image, tpl, dst, nuqShapeValid, buffer.data()), nuqOk);
    dst.forEach([&](int x, int y, int) {
      EXPECT_EQ(dst.at(x, y), expected(measure, image, tpl, nuqShapeValid, x, y).value);
    });
  }
}

// The sum of all products exceeds 31 bits.
TEST(TemplateMatch, HandlesLargeTemplatesOf8u) {
  // 180 * 186 * 255 * 255 = 2177037000 is more than 2^31. The dark pixel at (50, 90) is the only
  // structure in the image. The template is cut out at (4, 3), so the dark pixels meet just there
  // and give 1. At the other positions the coefficient is about -1 / 33480.
  TestImage<uint8_t> image({190, 190}, 1), tpl({180, 186}, 1);
  image.forEach([&](int x, int y, int) { image.set(x, y, 0, x == 50 && y == 90 ? 0 : 255); });
  tpl.forEach([&](int x, int y, int) { tpl.set(x, y, 0, image.at(4 + x, 3 + y)); });
  const NuqAlgorithmType type = nuqShapeValid + nuqNormalizeCoefficient;
  TestImage<float> dst({11, 5}, 1);
  ExactBuffer buffer(bufferSize(Measure::Correlation, image.size(), tpl.size(), type));
  ASSERT_EQ(call(Measure::Correlation, image, tpl, dst, type, buffer.data()), nuqOk);
  dst.forEach([&](int x, int y, int) {
    EXPECT_NEAR(dst.at(x, y), x == 4 && y == 3 ? 1 : 0, 0.01) << x << ", " << y;
  });
}

TEST(TemplateMatch, CorrelatesSmallDifferencesOfBrightPixels) {
  TestImage<uint16_t> image({90, 40, Placement::EndsAtGuard}, 1);
  TestImage<uint16_t> tpl({20, 15, Placement::EndsAtGuard}, 1);
  // Pixels lie between 60000 and 60049. The 300 squares in a window add up to about 1.08 * 10^12,
  // where neighbouring floats are 65536 apart, while the squared deviations from the mean add up
  // to 180075 at most. Float sums of the raw products would therefore be too coarse for a
  // coefficient.
  image.forEach([&](int x, int y, int) { image.set(x, y, 0, 60000 + image.at(x, y) % 50); });
  tpl.forEach([&](int x, int y, int) { tpl.set(x, y, 0, image.at(30 + x, 20 + y)); });
  const NuqAlgorithmType type = nuqShapeValid + nuqNormalizeCoefficient;
  TestImage<float> dst({71, 26, Placement::EndsAtGuard}, 1);
  ExactBuffer buffer(bufferSize(Measure::Correlation, image.size(), tpl.size(), type));
  ASSERT_EQ(call(Measure::Correlation, image, tpl, dst, type, buffer.data()), nuqOk);
  dst.forEach([&](int x, int y, int) {
    EXPECT_NEAR(dst.at(x, y), expected(Measure::Correlation, image, tpl, type, x, y).value, 0.01);
  });
}

// A tile holds either all results or some of them. At the edges of the image, distances are large.
template <typename T>
void expectSmallDistances(T brightness, int contrast, double tolerance) {
  const std::pair<NuqSize, NuqSize> sizesOfTiles[] = {
      {{90, 40}, {20, 15}}, {{20, 20}, {5, 5}}, {{90, 7}, {30, 7}}, {{30, 60}, {29, 2}}};
  for (const auto& pair : sizesOfTiles) {
    const NuqSize &imageSize = pair.first, &templateSize = pair.second;
    TestImage<T> image({imageSize.width, imageSize.height, Placement::EndsAtGuard}, 1);
    TestImage<T> tpl({templateSize.width, templateSize.height, Placement::EndsAtGuard}, 1);
    image.forEach([&](int x, int y, int) {
      // The remainder runs from 0 to contrast - 1. For 8u, 250 with contrast 5 gives 250 to 254
      // and stays within the type.
      image.set(x, y, 0, static_cast<T>(brightness + randomEngine()() % contrast));
    });
    // Cut out one column from the left, so each image must be at least one column wider than its
    // template. 30 with 29 just meets this.
    tpl.forEach([&](int x, int y, int) { tpl.set(x, y, 0, image.at(1 + x, y)); });
    for (NuqAlgorithmType shape : shapes) {
      const Places places(imageSize, templateSize, shape);
      TestImage<float> dst({places.width, places.height, Placement::EndsAtGuard}, 1);
      ExactBuffer buffer(bufferSize(Measure::Distance, imageSize, templateSize, shape));
      ASSERT_EQ(call(Measure::Distance, image, tpl, dst, shape, buffer.data()), nuqOk);
      dst.forEach([&](int x, int y, int) {
        const double value =
            expected(Measure::Distance, image, tpl, shape, places.left + x, places.top + y).value;
        // The relative part serves the edges, where bright pixels meet zeros. With a tolerance of
        // 0, distances of 8u inside the image have to be exact: at most 300 * 4^2 = 4800, they may
        // be off by 0.0048. A failing ASSERT_NEAR leaves the lambda only, so the next pixels are
        // still compared.
        ASSERT_NEAR(dst.at(x, y), value, tolerance + 1e-6 * value)
            << x << ", " << y << " of " << imageSize.width << " x " << imageSize.height
            << ", shape " << std::hex << shape;
      });
    }
  }
}

TEST(TemplateMatch, MeasuresSmallDistancesOfBrightPixels) {
  // The arguments are brightness, contrast and tolerance. For 60000 and contrast 3, a distance
  // inside the image is at most 300 * 2^2 = 1200, much less than the gap between floats as large
  // as the energies. The last call repeats this with negative pixels.
  expectSmallDistances<uint8_t>(250, 5, 0);
  expectSmallDistances<uint16_t>(30000, 11, 8);
  expectSmallDistances<float>(60000, 3, 1);
  expectSmallDistances<float>(-60000, 3, 1);
}

TEST(TemplateMatch, MeasuresSmallDistancesDespiteAMuchBrighterPixel) {
  // The corner pixel of 10^7 has a square of 10^14, where neighbouring floats are 8388608 apart.
  // Among the other pixels, distances are at most 3600 * 0.0875^2 = 27.6. A running sum that once
  // included the corner could carry its rounding error to positions that don't touch it.
  TestImage<float> image({250, 250}, 1), tpl({60, 60}, 1), dst({191, 191}, 1);
  image.forEach([&](int x, int y, int) {
    image.set(x, y, 0, x + y == 0 ? 1e7f : 1 + 0.0125f * static_cast<float>(randomEngine()() % 8));
  });
  tpl.forEach([&](int x, int y, int) { tpl.set(x, y, 0, image.at(95 + x, 95 + y)); });
  ExactBuffer buffer(bufferSize(Measure::Distance, image.size(), tpl.size(), nuqShapeValid));
  ASSERT_EQ(call(Measure::Distance, image, tpl, dst, nuqShapeValid, buffer.data()), nuqOk);
  // Checks 19 positions in column 16. None of their windows contains the bright corner.
  for (int y = 1; y < 191; y += 10) {
    const double value = expected(Measure::Distance, image, tpl, nuqShapeValid, 16, y).value;
    EXPECT_NEAR(dst.at(16, y), value, 0.5) << y;
  }
}

// The template's mean is subtracted from all pixels, unless it is huge.
TEST(TemplateMatch, DistancesFromHugePixelsAreInfinite) {
  // The image counts as negligible beside these templates, so all 4 * 3 = 12 pixels contribute
  // brightness^2. This is finite for 2^39 and 2^41. For 2^70, 12 * 2^140 lies beyond the largest
  // float, so both sides become infinite, which EXPECT_FLOAT_EQ accepts as equal.
  TestImage<float> image({20, 10}, 1), tpl({4, 3}, 1), dst({17, 8}, 1);
  ExactBuffer buffer(bufferSize(Measure::Distance, image.size(), tpl.size(), nuqShapeValid));
  for (float brightness : {0x1p39f, 0x1p41f, 0x1p70f}) {
    tpl.forEach([&](int x, int y, int) { tpl.set(x, y, 0, brightness); });
    ASSERT_EQ(call(Measure::Distance, image, tpl, dst, nuqShapeValid, buffer.data()), nuqOk);
    const float expected = 12 * brightness * brightness;
    dst.forEach([&](int x, int y, int) { EXPECT_FLOAT_EQ(dst.at(x, y), expected); });
  }
}

TEST(TemplateMatch, FindsTheOnlyDifferencesInABrightImage) {
  // Just three pixels, at (30, 220), (99, 151) and (200, 50), differ from 60000, each by 8. The
  // squares in a window add up to about 2.36 * 10^14, while the squared deviations from the mean
  // stay below 3 * 8^2 = 192.
  TestImage<uint16_t> image({261, 259}, 1), tpl({256, 256}, 1);
  image.forEach([&](int x, int y, int) { image.set(x, y, 0, 60000); });
  for (int i : {30, 99, 200}) image.set(i, 250 - i, 0, 60008);
  // Cut out at (3, 2), where all three pixels meet their copies and the coefficient is 1. They lie
  // much further apart than the results can shift the template, so no two of them meet elsewhere.
  tpl.forEach([&](int x, int y, int) { tpl.set(x, y, 0, image.at(3 + x, 2 + y)); });
  const NuqAlgorithmType type = nuqShapeValid + nuqNormalizeCoefficient;
  TestImage<float> dst({6, 4}, 1);
  ExactBuffer buffer(bufferSize(Measure::Correlation, image.size(), tpl.size(), type));
  ASSERT_EQ(call(Measure::Correlation, image, tpl, dst, type, buffer.data()), nuqOk);
  dst.forEach([&](int x, int y, int) {
    EXPECT_NEAR(dst.at(x, y), x == 3 && y == 2 ? 1 : 0, 0.01) << x << ", " << y;
  });
}

// Flat pixels must give 0 even if rounding errors remain: beside bright pixels, and with a template
// that is flat itself.
template <typename T, typename Result>
void expectZeroForFlatPixels(T flat, T bright, NuqSize size = {9, 9}) {
  constexpr int brightColumns = 50;
  for (bool isTemplateFlat : {false, true}) {
    for (int algorithm : {nuqAlgorithmAuto, nuqAlgorithmFft}) {
      const NuqAlgorithmType type = nuqShapeValid + nuqNormalizeCoefficient + algorithm;
      // The margins of 63 and 21 give 64 x 22 results for any template size.
      TestImage<T> image({size.width + 63, size.height + 21, Placement::EndsAtGuard}, 1),
          tpl({size.width, size.height, Placement::EndsAtGuard}, 1);
      TestImage<Result> dst({64, 22, Placement::EndsAtGuard}, 1);
      image.forEach([&](int x, int y, int) {
        image.set(x, y, 0, x < brightColumns ? bright : flat);
      });
      tpl.forEach([&](int x, int y, int) {
        // x * y varies in both directions, so this template isn't flat. For 9 x 9 pixels it ends
        // at 64, which fits into 8u.
        tpl.set(x, y, 0, isTemplateFlat ? flat : static_cast<T>(x * y));
      });
      ExactBuffer buffer(bufferSize(Measure::Correlation, image.size(), tpl.size(), type));
      // Cleared here so that flags from the preparations don't count. In the call, 0 / 0 would
      // raise FE_INVALID, and another number divided by 0 would raise FE_DIVBYZERO.
      std::feclearexcept(FE_ALL_EXCEPT);
      ASSERT_EQ(call(Measure::Correlation, image, tpl, dst, type, buffer.data()), nuqOk);
      EXPECT_EQ(std::fetestexcept(FE_INVALID | FE_DIVBYZERO), 0);
      dst.forEach([&](int x, int y, int) {
        // A window is flat if it lies entirely in the bright columns or entirely beyond them. With
        // 9 columns this holds up to x = 41 and from x = 50 on, and the positions between are
        // mixed. With 380 columns, only those from 50 on remain, unless the template is flat.
        const bool isFlat = isTemplateFlat || x + size.width <= brightColumns || x >= brightColumns;
        EXPECT_TRUE(!isFlat || dst.at(x, y) == 0) << dst.at(x, y) << " at " << x << ", " << y;
      });
    }
  }
}

TEST(TemplateMatch, CoefficientsOfFlatPixelsAreZero) {
  expectZeroForFlatPixels<uint8_t, uint8_t>(251, 255);
  expectZeroForFlatPixels<uint8_t, float>(251, 3);
  expectZeroForFlatPixels<uint16_t, float>(60001, 13);
  expectZeroForFlatPixels<float, float>(0.1f, 1234.567f);
  expectZeroForFlatPixels<float, float>(7.1f, 14200, {380, 20});
}

TEST(TemplateMatch, CoefficientsOfNearlyFlatPixelsAreZero) {
  TestImage<float> image({40, 30}, 1), tpl({9, 9}, 1), dst({32, 22}, 1);
  image.forEach([&](int x, int y, int) { image.set(x, y, 0, static_cast<float>(x * y % 7)); });
  const NuqAlgorithmType type = nuqShapeValid + nuqNormalizeCoefficient + nuqAlgorithmFft;
  ExactBuffer buffer(bufferSize(Measure::Correlation, image.size(), tpl.size(), type));
  for (float brightness : {1e6f, 1e9f}) {
    // The template is the image's top left corner times brightness, so its true coefficient at (0,
    // 0) would be 1 both times. With 1e9, 0 is expected instead, since the image then counts as
    // flat beside such a template.
    tpl.forEach([&](int x, int y, int) { tpl.set(x, y, 0, brightness * image.at(x, y)); });
    ASSERT_EQ(call(Measure::Correlation, image, tpl, dst, type, buffer.data()), nuqOk);
    EXPECT_NEAR(dst.at(0, 0), brightness == 1e9f ? 0 : 1, 1e-3);
  }
}

// Where the sums are NaN, the coefficient is 0. Other positions aren't affected.
TEST(TemplateMatch, DirectCoefficientsOfNansAreZero) {
  TestImage<float> image({40, 14, Placement::EndsAtGuard}, 1), tpl({9, 4}, 1);
  TestImage<float> dst({32, 11, Placement::EndsAtGuard}, 1), expected = dst;
  const NuqAlgorithmType type = nuqShapeValid + nuqNormalizeCoefficient;
  ExactBuffer buffer(bufferSize(Measure::Correlation, image.size(), tpl.size(), type));
  // The reference comes from the library itself, with finite pixels, so the comparisons below show
  // that results away from the NaN don't change.
  ASSERT_EQ(call(Measure::Correlation, image, tpl, expected, type, buffer.data()), nuqOk);
  // A 9 x 4 template covers the pixel (20, 8) from the positions x = 12 to 20 and y = 5 to 8.
  for (int y = 5; y < 9; ++y) {
    for (int x = 12; x < 21; ++x) expected.set(x, y, 0, 0);
  }
  for (float pixel : {NAN, INFINITY}) {
    image.set(20, 8, 0, pixel);
    ASSERT_EQ(call(Measure::Correlation, image, tpl, dst, type, buffer.data()), nuqOk);
    EXPECT_SAME_IMAGE(dst, expected) << "with " << pixel;
  }
  // Each position uses all template pixels, so a single NaN here turns the whole result to 0.
  tpl.set(3, 1, 0, NAN);
  expected.forEach([&](int x, int y, int) { expected.set(x, y, 0, 0); });
  ASSERT_EQ(call(Measure::Correlation, image, tpl, dst, type, buffer.data()), nuqOk);
  EXPECT_SAME_IMAGE(dst, expected);
}

TEST(TemplateMatch, ResultsOf8uAreScaled) {
  TestImage<uint8_t> image({50, 30, Placement::EndsAtGuard}, 1);
  TestImage<uint8_t> tpl({6, 4, Placement::EndsAtGuard}, 1);
  tpl.forEach([&](int x, int y, int) { tpl.set(x, y, 0, image.at(20 + x, 10 + y)); });
  struct Case {
    Measure measure;
    NuqAlgorithmType type;
    int scaleFactor;
  };
  constexpr NuqAlgorithmType valid = nuqShapeValid;
  // Results are multiplied by 2^-scaleFactor: 12 divides by 4096, and -7 turns a coefficient of 1
  // into 128. With -90, even small positive coefficients saturate at 255, and negative ones end at
  // 0.
  const Case cases[] = {
      {Measure::Correlation, valid, 12},
      {Measure::Correlation, valid + nuqNormalizeByEnergy, -7},
      {Measure::Correlation, valid + nuqNormalizeCoefficient, -7},
      {Measure::Correlation, valid + nuqNormalizeCoefficient, -90},
      {Measure::Correlation, valid + nuqNormalizeCoefficient + nuqAlgorithmFft, -7},
      {Measure::Distance, valid, 13},
      {Measure::Distance, valid + nuqNormalizeByEnergy, -6},
  };
  for (const Case& c : cases) {
    TestImage<uint8_t> dst({45, 27, Placement::EndsAtGuard}, 1);
    ExactBuffer buffer(bufferSize(c.measure, image.size(), tpl.size(), c.type));
    ASSERT_EQ(call(c.measure, image, tpl, dst, c.type, buffer.data(), c.scaleFactor), nuqOk);
    dst.forEach([&](int x, int y, int) {
      // Scales in double. The clamped value may differ from the result by half a step for
      // rounding, plus 0.01 for errors in the sums.
      const double value =
          std::ldexp(expected(c.measure, image, tpl, c.type, x, y).value, -c.scaleFactor);
      // Near ties, both neighbours are right.
      EXPECT_LE(std::abs(dst.at(x, y) - std::clamp(value, 0.0, 255.0)), 0.51) << x << ", " << y;
    });
  }
  // Distances from an image without energy ignore the scale factor.
  image.forEach([&](int x, int y, int) { image.set(x, y, 0, 0); });
  TestImage<uint8_t> dst({45, 27, Placement::EndsAtGuard}, 1);
  const NuqAlgorithmType type = valid + nuqNormalizeByEnergy;
  ExactBuffer buffer(bufferSize(Measure::Distance, image.size(), tpl.size(), type));
  // A scale factor of 100 would otherwise divide by 2^100 and leave 0. The template was filled
  // before the image was cleared and keeps its pixels, so its distance isn't 0.
  ASSERT_EQ(call(Measure::Distance, image, tpl, dst, type, buffer.data(), 100), nuqOk);
  dst.forEach([&](int x, int y, int) { EXPECT_EQ(dst.at(x, y), 255); });
}

TEST(TemplateMatch, BufferSizesAreReported) {
  // columns and rows describe the positions held by a tile. doubles is 0 for the plain
  // correlation, 1 for distances and the query with 0x100, and 2 for coefficients.
  const auto ofTiles = [](int orderX, int orderY, int columns, int rows, int doubles) {
    int bytes[3];
    nuqiFFTGetSize_R_32f(
        orderX, orderY, nuqFftDivideInverse, nuqHintNone, &bytes[0], &bytes[1], &bytes[2]);
    // Rounded up to a multiple of 64: 23 * 23 * 4 = 2116 becomes 2176.
    const int energies = doubles == 0 ? 0 : (columns * rows * 4 + 63) / 64 * 64;
    const int tile = std::max(4 << (orderX + orderY), 64);
    // Of the FFT's third size and the doubles, just the larger one counts, while both tiles are
    // added in full.
    return bytes[0] + bytes[1] + std::max(bytes[2], 8 * doubles * columns) + energies + 2 * tile +
           64;
  };
  struct Query {
    // Both size functions have this type, so one table can hold queries for either.
    decltype(&nuqiCrossCorrNormGetBufferSize) function;
    NuqSize image, tpl;
    NuqAlgorithmType type;
    NuqStatus status;
    int bytes;  // -1 if nothing is written
  };
  const auto correlation = nuqiCrossCorrNormGetBufferSize;
  const auto distance = nuqiSqrDistanceNormGetBufferSize;
  constexpr NuqAlgorithmType valid = nuqShapeValid, same = nuqShapeSame;
  constexpr NuqAlgorithmType coefficient = nuqNormalizeCoefficient;
  // In the first query, a tile of 2^6 = 64 columns has room for 64 - 10 + 1 = 55 positions of the
  // template. Among the failing queries, a template that is too wide is reported before the bad
  // type. An overflow sets bytes to 0, and the other errors leave it alone.
  const Query queries[] = {
      {correlation, {100, 100}, {10, 10}, valid, nuqOk, ofTiles(6, 6, 55, 55, 0)},
      {correlation, {640, 480}, {100, 50}, valid + coefficient, nuqOk, ofTiles(8, 7, 157, 79, 2)},
      {correlation, {640, 480}, {31, 31}, same + 0x100, nuqOk, ofTiles(7, 7, 98, 98, 1)},
      {correlation, {20, 20}, {5, 5}, coefficient, nuqOk, ofTiles(5, 5, 24, 24, 2)},
      {correlation, {10, 10}, {10, 10}, valid + coefficient, nuqOk, ofTiles(5, 5, 23, 23, 2)},
      {distance, {50, 40}, {3, 3}, valid, nuqOk, ofTiles(4, 4, 14, 14, 1)},
      {distance, {10, 10}, {10, 10}, valid, nuqOk, ofTiles(5, 5, 23, 23, 1)},
      {correlation, {5, 5}, {6, 5}, 3, nuqErrSize, -1},
      {correlation, {5, 5}, {5, 5}, 3, nuqErrAlgorithmType, -1},
      {correlation, {5, 5}, {5, 5}, 0x30000, nuqErrAlgorithmType, -1},
      {correlation, {5, 5}, {5, 5}, 0x300, nuqErrAlgorithmType, -1},
      {distance, {5, 5}, {5, 5}, coefficient, nuqErrAlgorithmType, -1},
      {correlation, {20000, 20000}, {16000, 16000}, 0, nuqErrSizeOverflow, 0},
      {distance, {20000, 20000}, {16000, 16000}, 0, nuqErrSizeOverflow, 0},
  };
  for (const Query& query : queries) {
    int bytes = -1;
    EXPECT_EQ(query.function(query.image, query.tpl, query.type, &bytes), query.status);
    EXPECT_EQ(bytes, query.bytes) << query.image.width << " x " << query.image.height << " with "
                                  << query.tpl.width << " x " << query.tpl.height;
  }
  // The null pointer is reported although the image size 0 x 0 is wrong too, so it is checked
  // first.
  EXPECT_EQ(correlation({0, 0}, {1, 1}, 0, nullptr), nuqErrNullPointer);
}

TEST(TemplateMatch, ArgumentsAreCheckedInOrder) {
  // Image, template and destination share these pixels, so a write by a rejected call would show
  // in the last loop.
  float pixels[4] = {1, 2, 3, 4};
  const auto call = [&](const float* src, NuqSize tpl, int step, void* buffer,
                        NuqAlgorithmType type) {
    return nuqiCrossCorrNorm_32f_C1R(src, 8, {2, 2}, pixels, step, tpl, pixels, 8, type, buffer);
  };
  uint8_t buffer[1];
  // Each call repairs the argument that the previous one failed on: the null image, the template
  // of 3 columns for an image of 2, the step of 0, the null buffer and finally the type.
  EXPECT_EQ(call(nullptr, {3, 1}, 0, nullptr, 3), nuqErrNullPointer);
  EXPECT_EQ(call(pixels, {3, 1}, 0, nullptr, 3), nuqErrSize);
  EXPECT_EQ(call(pixels, {2, 1}, 0, nullptr, 3), nuqErrStep);
  EXPECT_EQ(call(pixels, {2, 1}, 8, nullptr, 3), nuqErrNullPointer);
  EXPECT_EQ(call(pixels, {2, 1}, 8, buffer, 3), nuqErrAlgorithmType);
  for (int i = 0; i < 4; ++i) EXPECT_EQ(pixels[i], i + 1);
}

}  // namespace
}  // namespace nuqi::test
