/* The version of the loaded library. */
#ifndef NUQI_VERSION_H
#define NUQI_VERSION_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API const NuqVersion* nuqiGetLibVersion(void);

#ifdef __cplusplus
}
#endif

#endif
