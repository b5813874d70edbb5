// Generates an image, processes it in several ways and writes the results as BMP files. Run it with
// ./run demo, and look into demo-output/.
#include <nuqi.h>

#include <cstdio>
#include <string>
#include <vector>

// A colour image with interleaved channels in the order blue, green, red, as in a BMP file. Every
// row is followed by the padding that BMP files need, since nuqiMalloc aligns rows to 64 bytes.
struct Image {
  NuqSize size;
  int step = 0;
  uint8_t* pixels;

  explicit Image(NuqSize imageSize)
      : size(imageSize), pixels(nuqiMalloc_8u_C3(size.width, size.height, &step)) {}
  ~Image() { nuqiFree(pixels); }
  Image(const Image&) = delete;
  Image& operator=(const Image&) = delete;
};

static void write(const Image& image, const std::string& path) {
  FILE* const file = std::fopen(path.c_str(), "wb");
  if (file == nullptr) return std::perror(path.c_str());
  const auto [width, height] = image.size;
  const int rowBytes = (3 * width + 3) / 4 * 4, headerBytes = 54, bitsPerPixel = 24;
  const int32_t header[13] = {
      headerBytes + rowBytes * height, 0, headerBytes, 40, width, height, 1 | bitsPerPixel << 16};
  std::fwrite("BM", 1, 2, file);
  std::fwrite(header, sizeof(header), 1, file);
  for (int y = height - 1; y >= 0; --y) {
    std::fwrite(image.pixels + y * image.step, 1, rowBytes, file);
  }
  std::fclose(file);
  std::printf("%s\n", path.c_str());
}

// Resizes a whole image. It shows the order of calls: query the size of the spec, build the spec,
// query the size of the work buffer, then resize.
static void resize(const uint8_t* src, int srcStep, NuqSize srcSize, uint8_t* dst, int dstStep,
                   NuqSize dstSize, NuqInterpolation interpolation) {
  int specSize = 0, initBufferSize = 0, bufferSize = 0;
  nuqiResizeGetSize_8u(srcSize, dstSize, interpolation, 0, &specSize, &initBufferSize);
  std::vector<char> spec(specSize), initBuffer(initBufferSize);
  const NuqPoint offset = {0, 0};  // the tile to compute is the whole destination
  const auto workBuffer = [&] {
    nuqiResizeGetBufferSize_8u(spec.data(), dstSize, 3, &bufferSize);
    return std::vector<char>(bufferSize);
  };
  if (interpolation == nuqInterNearest) {
    nuqiResizeNearestInit_8u(srcSize, dstSize, spec.data());
    nuqiResizeNearest_8u_C3R(
        src, srcStep, dst, dstStep, offset, dstSize, spec.data(), workBuffer().data());
  } else if (interpolation == nuqInterLinear) {
    nuqiResizeLinearInit_8u(srcSize, dstSize, spec.data());
    nuqiResizeLinear_8u_C3R(src, srcStep, dst, dstStep, offset, dstSize, nuqBorderReplicate,
                            nullptr, spec.data(), workBuffer().data());
  } else if (interpolation == nuqInterCubic) {
    nuqiResizeCubicInit_8u(srcSize, dstSize, 0, 0.5f, spec.data(), initBuffer.data());
    nuqiResizeCubic_8u_C3R(src, srcStep, dst, dstStep, offset, dstSize, nuqBorderReplicate, nullptr,
                           spec.data(), workBuffer().data());
  } else {
    nuqiResizeLanczosInit_8u(srcSize, dstSize, 3, spec.data(), initBuffer.data());
    nuqiResizeLanczos_8u_C3R(src, srcStep, dst, dstStep, offset, dstSize, nuqBorderReplicate,
                             nullptr, spec.data(), workBuffer().data());
  }
}

// Draws an image over another one in perspective, like a floor.
static void drawFloor(const Image& src, const Image& dst) {
  const NuqSize size = src.size;
  const double right = size.width - 1, bottom = size.height - 1;
  const NuqQuad corners = {{0, 0}, {right, 0}, {right, bottom}, {0, bottom}};
  const NuqQuad floor = {{0.25 * right, 0.4 * bottom},
                         {0.75 * right, 0.4 * bottom},
                         {1.25 * right, bottom},
                         {-0.25 * right, bottom}};
  int specSize = 0, initBufferSize = 0, bufferSize = 0;
  nuqiWarpQuadGetSize(size, corners, dst.size, floor, nuqWarpPerspective, nuqDataType8u,
                      nuqInterLinear, nuqBorderTransparent, &specSize, &initBufferSize);
  std::vector<char> spec(specSize);
  const int smoothEdge = 1;
  nuqiWarpQuadLinearInit(size, corners, dst.size, floor, nuqWarpPerspective, nuqDataType8u, 3,
                         nuqBorderTransparent, nullptr, smoothEdge, spec.data());
  nuqiWarpGetBufferSize(spec.data(), dst.size, &bufferSize);
  std::vector<uint8_t> buffer(bufferSize);
  nuqiWarpPerspectiveLinear_8u_C3R(
      src.pixels, src.step, dst.pixels, dst.step, {0, 0}, dst.size, spec.data(), buffer.data());
}

// Blurs an image with a box filter, and removes the blur from its right half again.
static void blurAndDeblur(const Image& src, const Image& dst) {
  const int side = 7, floatStep = 3 * src.size.width * static_cast<int>(sizeof(float));
  const NuqSize mask = {side, side};
  int bufferSize = 0, stateSize = 0;
  nuqiFilterBoxBorderGetBufferSize(src.size, mask, nuqDataType8u, 3, &bufferSize);
  std::vector<uint8_t> buffer(bufferSize);
  nuqiFilterBoxBorder_8u_C3R(src.pixels, src.step, dst.pixels, dst.step, src.size, mask,
                             nuqBorderReplicate, nullptr, buffer.data());

  const NuqSize maxRoi = {src.size.width + side - 1, src.size.height + side - 1};
  nuqiDeconvLRGetSize_32f(3, side, maxRoi, &stateSize);
  std::vector<char> memory(stateSize);
  void* const state = memory.data();
  const std::vector<float> kernel(3 * side * side, 1.0f / (side * side));
  nuqiDeconvLRInit_32f_C3R(state, kernel.data(), side, maxRoi, 0.01f);
  std::vector<float> image(3 * src.size.width * src.size.height);
  nuqiConvert_8u32f_C3R(dst.pixels, dst.step, image.data(), floatStep, src.size);
  nuqiDeconvLR_32f_C3R(image.data(), floatStep, image.data(), floatStep, src.size, 50, state);
  const int left = src.size.width / 2;
  nuqiConvert_32f8u_C3R(&image[3 * left], floatStep, dst.pixels + 3 * left, dst.step,
                        {left, src.size.height}, nuqRoundNearestEven);
}

// Shows the gradient of an image as colours: the horizontal derivative is red, the vertical one
// green.
static void drawGradient(const Image& src, const Image& dst) {
  const NuqSize size = src.size;
  int bufferSize = 0;
  nuqiGradientVectorGetBufferSize(size, nuqMask5x5, nuqDataType8u, 3, &bufferSize);
  std::vector<uint8_t> buffer(bufferSize), colour(size.width * size.height);
  std::vector<int16_t> across(colour.size()), down(colour.size());
  // borderValue isn't used with nuqBorderReplicate, but must not be null.
  const uint8_t borderValue[3] = {}, blue[3] = {255, 0, 0};
  const int step = 2 * size.width;
  nuqiGradientVectorSobel_8u16s_C3C1R(
      src.pixels, src.step, across.data(), step, down.data(), step, nullptr, 0, nullptr, 0, size,
      nuqMask5x5, nuqNormL2, nuqBorderReplicate, borderValue, buffer.data());

  nuqiSet_8u_C3R(blue, dst.pixels, dst.step, size);
  uint8_t* channel = dst.pixels;
  for (std::vector<int16_t>* derivative : {&down, &across}) {
    // (derivative + 128 * 32) / 2^5, so that 0 becomes 128, the middle of a byte's range.
    nuqiAddC_16s_C1IRSfs(128 * 32, derivative->data(), step, size, 5);
    nuqiConvert_16s8u_C1R(derivative->data(), step, colour.data(), size.width, size);
    nuqiCopy_8u_C1C3R(colour.data(), size.width, ++channel, dst.step, size);
  }
}

// Converts an image to greyscale. The three channels of each row are copied to planes that lie one
// below the other, like the rows of an image, and filtered with a column of three weights.
static void drawGrey(const Image& src, const Image& dst) {
  const int width = src.size.width;
  const NuqSize row = {width, 1}, column = {1, 3};
  const int16_t weights[3] = {29, 150, 77};  // of blue, green and red, in 256ths
  int specSize = 0, bufferSize = 0;
  nuqiFilterBorderGetSize(column, row, nuqDataType8u, nuqDataType16s, 1, &specSize, &bufferSize);
  std::vector<char> spec(specSize), buffer(bufferSize);
  nuqiFilterBorderInit_16s(
      weights, column, 256, nuqDataType8u, 1, nuqRoundNearestEven, spec.data());

  std::vector<uint8_t> colours(3 * width), grey(width);
  uint8_t* const green = &colours[width];
  uint8_t* const planes[3] = {green - width, green, green + width};
  for (int y = 0; y < src.size.height; ++y) {
    nuqiCopy_8u_C3P3R(src.pixels + y * src.step, src.step, planes, width, row);
    nuqiFilterBorder_8u_C1R(green, width, grey.data(), width, row, nuqBorderInMemoryAll, nullptr,
                            spec.data(), buffer.data());
    nuqiDup_8u_C1C3R(grey.data(), width, dst.pixels + y * dst.step, dst.step, row);
  }
}

int main(int argc, char** argv) {
  const std::string folder = argc > 1 ? argv[1] : ".";
  const NuqSize size = {640, 400};
  Image rings(size), sky(size), result(size);

  // Rings that get finer outwards. They show how a filter treats small details.
  nuqiImageJaehne_8u_C3R(rings.pixels, rings.step, size);
  write(rings, folder + "/rings.bmp");

  // A grey ramp that gets brighter downwards, multiplied by a colour in which 255 stands for 1.
  const uint8_t blue[3] = {255, 150, 80};
  nuqiImageRamp_8u_C3R(sky.pixels, sky.step, size, 40, 0.5f, nuqAxisVertical);
  nuqiMulCScale_8u_C3IR(blue, sky.pixels, sky.step, size);
  write(sky, folder + "/sky.bmp");

  // The rings blended over the sky, with an alpha of 90 / 255.
  nuqiAlphaCompC_8u_C3R(rings.pixels, rings.step, 90, sky.pixels, sky.step, 255, result.pixels,
                        result.step, size, nuqAlphaOver);
  write(result, folder + "/blended.bmp");

  Image grey(size);
  drawGrey(result, grey);
  write(grey, folder + "/grey.bmp");

  Image gradient(size);
  drawGradient(result, gradient);
  write(gradient, folder + "/gradient.bmp");

  // Channel values below 90 are replaced by those of navy, and values above 170 by those of yellow.
  const uint8_t dark[3] = {90, 90, 90}, navy[3] = {80, 20, 0};
  const uint8_t bright[3] = {170, 170, 170}, yellow[3] = {60, 220, 255};
  nuqiThreshold_LTValGTVal_8u_C3R(
      rings.pixels, rings.step, result.pixels, result.step, size, dark, navy, bright, yellow);
  write(result, folder + "/thresholds.bmp");

  // A detail, enlarged ten times with nearest, linear, cubic and Lanczos interpolation.
  const NuqSize detail = {16, 40}, strip = {160, 400};
  const uint8_t* const corner = result.pixels + 165 * result.step + 3 * 256;
  Image enlarged(size);
  int column = 0;
  for (NuqInterpolation interpolation :
       {nuqInterNearest, nuqInterLinear, nuqInterCubic, nuqInterLanczos}) {
    resize(corner, result.step, detail, enlarged.pixels + 3 * column, enlarged.step, strip,
           interpolation);
    column += strip.width;
  }
  write(enlarged, folder + "/enlarged.bmp");

  // Blurred on the left, deblurred on the right.
  Image restored(size);
  blurAndDeblur(result, restored);
  write(restored, folder + "/restored.bmp");

  drawFloor(result, sky);
  write(sky, folder + "/floor.bmp");
}
