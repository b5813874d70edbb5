// Makes a picture, works on it and writes what comes out: ./run demo, then look into demo-output/.
#include <nuqi.h>

#include <cstdio>
#include <string>

// A colour image with rows on 64-byte boundaries.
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
  std::fprintf(file, "P6\n%d %d\n255\n", picture.size.width, picture.size.height);
  for (int y = 0; y < picture.size.height; ++y) {
    std::fwrite(picture.pixels + y * picture.step, 3, picture.size.width, file);
  }
  std::fclose(file);
  std::printf("%s\n", path.c_str());
}

int main(int argc, char** argv) {
  const std::string folder = argc > 1 ? argv[1] : ".";
  const NuqSize size = {640, 400};
  Picture rings(size), sky(size), result(size);

  // Rings that get finer outwards, to see what a filter does to small details.
  nuqiImageJaehne_8u_C3R(rings.pixels, rings.step, size);
  write(rings, folder + "/rings.ppm");

  // A grey that brightens downwards, multiplied by a colour: 255 stands for 1.
  const uint8_t blue[3] = {80, 150, 255};
  nuqiImageRamp_8u_C3R(sky.pixels, sky.step, size, 40, 0.5f, nuqAxisVertical);
  nuqiMulCScale_8u_C3IR(blue, sky.pixels, sky.step, size);
  write(sky, folder + "/sky.ppm");

  // The rings as a veil over the sky.
  nuqiAlphaCompC_8u_C3R(rings.pixels, rings.step, 90, sky.pixels, sky.step, 255, result.pixels,
                        result.step, size, nuqAlphaOver);
  write(result, folder + "/veil.ppm");

  // Dark parts become navy, bright ones yellow, and the rest stays.
  const uint8_t dark[3] = {90, 90, 90}, navy[3] = {0, 20, 80};
  const uint8_t bright[3] = {170, 170, 170}, yellow[3] = {255, 220, 60};
  nuqiThreshold_LTValGTVal_8u_C3R(rings.pixels, rings.step, result.pixels, result.step, size, dark,
                                  navy, bright, yellow);
  write(result, folder + "/levels.ppm");
}
