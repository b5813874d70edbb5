// Makes a picture, works on it and writes what comes out: ./run demo, then look into demo-output/.
#include <nuqi.h>

#include <cstdio>
#include <string>

// A colour image with rows on 64-byte boundaries.
struct Picture {
  NuqSize size;
  int step = 0;
  uint8_t* pixels;

  Picture(int width, int height)
      : size{width, height}, pixels(nuqiMalloc_8u_C3(width, height, &step)) {}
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
  Picture sky(640, 400), sun(640, 400), result(640, 400);

  // A sky that brightens towards the ground, and the glow of a sun.
  for (int y = 0; y < sky.size.height; ++y) {
    for (int x = 0; x < sky.size.width; ++x) {
      uint8_t* const blue = sky.pixels + y * sky.step + 3 * x;
      uint8_t* const glow = sun.pixels + y * sun.step + 3 * x;
      const int dx = x - 420, dy = y - 150, light = 3900000 / (dx * dx + dy * dy + 14000);
      blue[0] = 20 + y / 4, blue[1] = 60 + y / 3, blue[2] = 120 + y / 4;
      glow[0] = light * 9 / 10, glow[1] = light * 7 / 10, glow[2] = light * 3 / 10;
    }
  }
  write(sky, folder + "/sky.ppm");
  write(sun, folder + "/sun.ppm");

  // Light adds up, and stops at white.
  nuqiAdd_8u_C3RSfs(sky.pixels, sky.step, sun.pixels, sun.step, result.pixels, result.step,
                    sky.size, 0);
  write(result, folder + "/sunny.ppm");

  // With a scale factor of 1 the sum is halved: the mean of both.
  nuqiAdd_8u_C3RSfs(sky.pixels, sky.step, sun.pixels, sun.step, result.pixels, result.step,
                    sky.size, 1);
  write(result, folder + "/mean.ppm");
}
