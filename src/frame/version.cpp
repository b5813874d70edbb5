#include <nuqi/version.h>

#define TEXT_OF(number) #number
#define TEXT(number) TEXT_OF(number)

// The version numbers and the date are set by the build.
static const NuqVersion version = {
    NUQI_VERSION_MAJOR,
    NUQI_VERSION_MINOR,
    NUQI_VERSION_PATCH,
    NUQI_VERSION_BUILD,
    {'z', '3', 0, 0},
    "nuqIP AVX2 (z3)",
    TEXT(NUQI_VERSION_MAJOR) "." TEXT(NUQI_VERSION_MINOR) "." TEXT(NUQI_VERSION_PATCH) " (r" TEXT(
        NUQI_VERSION_BUILD) ")",
    NUQI_BUILD_DATE,
};

const NuqVersion* nuqiGetLibVersion(void) {
  return &version;
}
