#include <nuqi/template_match.h>

#include <cmath>

#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

enum class Measure {
  Correlation,
  Distance
};

template <typename T, typename Result>
NuqStatus call(Measure measure, const TestImage<T>& image, const TestImage<T>& tpl,
               TestImage<Result>& dst, NuqAlgorithmType type, uint8_t* buffer,
               int32_t scaleFactor = 0) {
  const auto run = [&](auto correlation, auto distance, auto... scaleFactors) {
    return (measure == Measure::Correlation ? correlation : distance)(
        image.pixels(), image.step(), image.size(), tpl.pixels(), tpl.step(), tpl.size(),
        dst.pixels(), dst.step(), scaleFactors..., type, buffer);
  };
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
  EXPECT_EQ((measure == Measure::Correlation
                 ? nuqiCrossCorrNormGetBufferSize
                 : nuqiSqrDistanceNormGetBufferSize)(image, tpl, type, &bytes),
            nuqOk);
  return bytes;
}

// Where the template's first pixel lies for the first result, and the size of the results.
struct Places {
  int left = 0, top = 0;
  int width, height;

  Places(NuqSize image, NuqSize tpl, NuqAlgorithmType type)
      : width(image.width), height(image.height) {
    if ((type & 0xFF0000) == nuqShapeFull) {
      left = 1 - tpl.width, top = 1 - tpl.height;
      width += tpl.width - 1, height += tpl.height - 1;
    } else if ((type & 0xFF0000) == nuqShapeValid) {
      width -= tpl.width - 1, height -= tpl.height - 1;
    } else {
      left = -(tpl.width / 2), top = -(tpl.height / 2);
    }
  }
};

// A result, and the part of the pixels' energy in what it was divided by: small windows beside
// bright pixels magnify the error of a transform.
struct Expected {
  double value, divisor = 1;
};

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
  if (measure == Measure::Distance) products = imageSquares - 2 * products + templateSquares;
  if (normalization == nuqNormalizeNone) return {products};
  if (normalization == nuqNormalizeCoefficient) {
    products -= imageSum * templateSum / count;
    imageSquares -= imageSum * imageSum / count;
    templateSquares -= templateSum * templateSum / count;
  }
  if (imageSquares * templateSquares < 0.01) {
    return {measure == Measure::Distance ? products * 0x1p23 : 0};
  }
  const double divisor = std::sqrt(imageSquares * templateSquares);
  return {products / divisor, divisor};
}

const std::pair<NuqSize, NuqSize> sizes[] = {
    {{1, 1}, {1, 1}},    {{2, 2}, {1, 1}},   {{20, 20}, {5, 5}},   {{10, 10}, {10, 10}},
    {{64, 9}, {1, 2}},   {{70, 12}, {7, 4}}, {{40, 31}, {17, 30}}, {{150, 40}, {12, 3}},
    {{90, 70}, {11, 9}}, {{67, 3}, {4, 1}},  {{5, 140}, {2, 3}},   {{128, 65}, {128, 65}}};
const NuqAlgorithmType shapes[] = {nuqShapeFull, nuqShapeValid, nuqShapeSame};

template <typename T>
void expectMatches(Measure measure, T most) {
  for (const auto& [imageSize, templateSize] : sizes) {
    for (NuqAlgorithmType shape : shapes) {
      if (templateSize.width > 100 && shape != nuqShapeValid) continue;
      for (NuqAlgorithmType normalization :
           {nuqNormalizeNone, nuqNormalizeByEnergy, nuqNormalizeCoefficient}) {
        if (measure == Measure::Distance && normalization == nuqNormalizeCoefficient) continue;
        for (NuqAlgorithmType algorithm : {nuqAlgorithmAuto, nuqAlgorithmFft}) {
          const NuqAlgorithmType type = shape + normalization + algorithm;
          const auto make = [&](NuqSize size) {
            TestImage<T> image({size.width, size.height, Placement::EndsAtGuard}, 1);
            image.forEach([&](int x, int y, int) {
              image.set(x, y, 0, static_cast<T>(std::fmod(image.at(x, y), most)));
            });
            return image;
          };
          const TestImage<T> image = make(imageSize), tpl = make(templateSize);
          const Places places(imageSize, templateSize, type);
          TestImage<float> dst({places.width, places.height, Placement::OddAddress}, 1);
          ExactBuffer buffer(bufferSize(measure, imageSize, templateSize, type));
          ASSERT_EQ(call(measure, image, tpl, dst, type, buffer.data()), nuqOk);
          const double energy = 16.0 * most * most * templateSize.width * templateSize.height;
          int errors = 0;
          dst.forEach([&](int x, int y, int) {
            const auto [value, divisor] =
                expected(measure, image, tpl, type, places.left + x, places.top + y);
            const double tolerance = 1e-6 * (energy / divisor + std::abs(value));
            const double error = std::abs(dst.at(x, y) - value);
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

TEST(TemplateMatch, TellsSquaredDistances) {
  expectMatches<uint8_t>(Measure::Distance, 255);
  expectMatches<uint16_t>(Measure::Distance, 60000);
  expectMatches<float>(Measure::Distance, 1000);
}

}  // namespace
}  // namespace nuqi::test
