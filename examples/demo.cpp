// Makes a picture, works on it and writes what comes out: ./run demo, then look into demo-output/.
#include <nuqi.h>

#include <cstdio>
#include <string>
#include <vector>

// A colour image. Its channels are blue, green and red, and its rows end on whole words, as in a
// BMP file.
struct Picture {
  NuqSize size;
  int step = 0;
  uint8_t* pixels;

  explicit Picture(NuqSize pictureSize)
      : size(pictureSize), pixels(nuqiMalloc_8u_C3(size.width, size.height, &step)) {}
  ~Picture() { nuqiFree(pixels); }
  Picture(const Picture&) = delete;
  Picture& operator=(const Picture&) = delete;
};

static void write(const Picture& picture, const std::string& path) {
  FILE* const file = std::fopen(path.c_str(), "wb");
  if (file == nullptr) return std::perror(path.c_str());
  const auto [width, height] = picture.size;
  const int rowBytes = (3 * width + 3) / 4 * 4, headerBytes = 54, bitsPerPixel = 24;
  const int32_t header[13] = {
      headerBytes + rowBytes * height, 0, headerBytes, 40, width, height, 1 | bitsPerPixel << 16};
  std::fwrite("BM", 1, 2, file);
  std::fwrite(header, sizeof(header), 1, file);
  for (int y = height - 1; y >= 0; --y) {
    std::fwrite(picture.pixels + y * picture.step, 1, rowBytes, file);
  }
  std::fclose(file);
  std::printf("%s\n", path.c_str());
}

// Enlarges a part of a picture to a strip of another one.
static void enlarge(const uint8_t* src, int srcStep, NuqSize srcSize, uint8_t* dst, int dstStep,
                    NuqSize dstSize, NuqInterpolation interpolation) {
  int specSize = 0, initBufferSize = 0, bufferSize = 0;
  nuqiResizeGetSize_8u(srcSize, dstSize, interpolation, 0, &specSize, &initBufferSize);
  std::vector<char> spec(specSize), initBuffer(initBufferSize);
  const NuqPoint all = {0, 0};  // the tile that is made begins here
  const auto workBuffer = [&] {
    nuqiResizeGetBufferSize_8u(spec.data(), dstSize, 3, &bufferSize);
    return std::vector<char>(bufferSize);
  };
  if (interpolation == nuqInterNearest) {
    nuqiResizeNearestInit_8u(srcSize, dstSize, spec.data());
    nuqiResizeNearest_8u_C3R(
        src, srcStep, dst, dstStep, all, dstSize, spec.data(), workBuffer().data());
  } else if (interpolation == nuqInterLinear) {
    nuqiResizeLinearInit_8u(srcSize, dstSize, spec.data());
    nuqiResizeLinear_8u_C3R(src, srcStep, dst, dstStep, all, dstSize, nuqBorderReplicate, nullptr,
                            spec.data(), workBuffer().data());
  } else if (interpolation == nuqInterCubic) {
    nuqiResizeCubicInit_8u(srcSize, dstSize, 0, 0.5f, spec.data(), initBuffer.data());
    nuqiResizeCubic_8u_C3R(src, srcStep, dst, dstStep, all, dstSize, nuqBorderReplicate, nullptr,
                           spec.data(), workBuffer().data());
  } else {
    nuqiResizeLanczosInit_8u(srcSize, dstSize, 3, spec.data(), initBuffer.data());
    nuqiResizeLanczos_8u_C3R(src, srcStep, dst, dstStep, all, dstSize, nuqBorderReplicate, nullptr,
                             spec.data(), workBuffer().data());
  }
}

// Lays a picture down like a floor, over what the other one holds.
static void layDown(const Picture& src, const Picture& dst) {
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

// Blurs a picture, and takes the blur back in its right half.
static void blurAndRestore(const Picture& src, const Picture& dst) {
  const int side = 7, floatStep = 3 * src.size.width * static_cast<int>(sizeof(float));
  const NuqSize mask = {side, side};
  int bufferSize = 0, stateSize = 0;
  nuqiFilterBoxBorderGetBufferSize(src.size, mask, nuqDataType8u, 3, &bufferSize);
  std::vector<uint8_t> buffer(bufferSize);
  nuqiFilterBoxBorder_8u_C3R(src.pixels, src.step, dst.pixels, dst.step, src.size, mask,
                             nuqBorderReplicate, nullptr, buffer.data());

  const NuqSize room = {src.size.width + side - 1, src.size.height + side - 1};
  nuqiDeconvLRGetSize_32f(3, side, room, &stateSize);
  std::vector<char> memory(stateSize);
  void* const state = memory.data();
  const std::vector<float> kernel(3 * side * side, 1.0f / (side * side));
  nuqiDeconvLRInit_32f_C3R(state, kernel.data(), side, room, 0.01f);
  std::vector<float> image(3 * src.size.width * src.size.height);
  nuqiConvert_8u32f_C3R(dst.pixels, dst.step, image.data(), floatStep, src.size);
  nuqiDeconvLR_32f_C3R(image.data(), floatStep, image.data(), floatStep, src.size, 50, state);
  const int left = src.size.width / 2;
  nuqiConvert_32f8u_C3R(&image[3 * left], floatStep, dst.pixels + 3 * left, dst.step,
                        {left, src.size.height}, nuqRoundNearestEven);
}

// The slopes of a picture as colours, like lights on a relief: red shows what changes to the side,
// and green what changes downwards.
static void drawSlopes(const Picture& src, const Picture& dst) {
  const NuqSize size = src.size;
  int bufferSize = 0;
  nuqiGradientVectorGetBufferSize(size, nuqMask5x5, nuqDataType8u, 3, &bufferSize);
  std::vector<uint8_t> buffer(bufferSize), colour(size.width * size.height);
  std::vector<int16_t> across(colour.size()), down(colour.size());
  const uint8_t unused[3] = {}, blue[3] = {255, 0, 0};
  const int step = 2 * size.width;
  nuqiGradientVectorSobel_8u16s_C3C1R(
      src.pixels, src.step, across.data(), step, down.data(), step, nullptr, 0, nullptr, 0, size,
      nuqMask5x5, nuqNormL2, nuqBorderReplicate, unused, buffer.data());

  nuqiSet_8u_C3R(blue, dst.pixels, dst.step, size);
  uint8_t* channel = dst.pixels;
  for (std::vector<int16_t>* slopes : {&down, &across}) {
    // (slope + 128 * 32) / 2^5: flat parts get the middle of a byte.
    nuqiAddC_16s_C1IRSfs(128 * 32, slopes->data(), step, size, 5);
    nuqiConvert_16s8u_C1R(slopes->data(), step, colour.data(), size.width, size);
    nuqiCopy_8u_C1C3R(colour.data(), size.width, ++channel, dst.step, size);
  }
}

// A picture in grey: the colours of each row are laid one below the other, and a column of weights
// mixes them.
static void drawGrey(const Picture& src, const Picture& dst) {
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
  Picture rings(size), sky(size), result(size);

  // Rings that get finer outwards, to see what a filter does to small details.
  nuqiImageJaehne_8u_C3R(rings.pixels, rings.step, size);
  write(rings, folder + "/rings.bmp");

  // A grey that brightens downwards, multiplied by a colour: 255 stands for 1.
  const uint8_t blue[3] = {255, 150, 80};
  nuqiImageRamp_8u_C3R(sky.pixels, sky.step, size, 40, 0.5f, nuqAxisVertical);
  nuqiMulCScale_8u_C3IR(blue, sky.pixels, sky.step, size);
  write(sky, folder + "/sky.bmp");

  // The rings as a veil over the sky.
  nuqiAlphaCompC_8u_C3R(rings.pixels, rings.step, 90, sky.pixels, sky.step, 255, result.pixels,
                        result.step, size, nuqAlphaOver);
  write(result, folder + "/veil.bmp");

  Picture grey(size);
  drawGrey(result, grey);
  write(grey, folder + "/grey.bmp");

  Picture slopes(size);
  drawSlopes(result, slopes);
  write(slopes, folder + "/slopes.bmp");

  // Dark parts become navy, bright ones yellow, and the rest stays.
  const uint8_t dark[3] = {90, 90, 90}, navy[3] = {80, 20, 0};
  const uint8_t bright[3] = {170, 170, 170}, yellow[3] = {60, 220, 255};
  nuqiThreshold_LTValGTVal_8u_C3R(
      rings.pixels, rings.step, result.pixels, result.step, size, dark, navy, bright, yellow);
  write(result, folder + "/levels.bmp");

  // The same detail, ten times as large, with nearest, linear, cubic and Lanczos interpolation.
  const NuqSize detail = {16, 40}, strip = {160, 400};
  const uint8_t* const corner = result.pixels + 165 * result.step + 3 * 256;
  Picture enlarged(size);
  int column = 0;
  for (NuqInterpolation interpolation :
       {nuqInterNearest, nuqInterLinear, nuqInterCubic, nuqInterLanczos}) {
    enlarge(corner, result.step, detail, enlarged.pixels + 3 * column, enlarged.step, strip,
            interpolation);
    column += strip.width;
  }
  write(enlarged, folder + "/enlarged.bmp");

  // Out of focus on the left, and brought back on the right.
  Picture restored(size);
  blurAndRestore(result, restored);
  write(restored, folder + "/restored.bmp");

  layDown(result, sky);
  write(sky, folder + "/floor.bmp");
}
