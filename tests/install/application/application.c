/*
 * Adds two small byte images with the installed library and succeeds if 1 + 10 gives 11 and 250 +
 * 40 saturates at 255.
 */
#include <nuqi.h>
#include <nuqr.h>
#include <stdio.h>

int main(void) {
  const uint8_t a[4] = {1, 2, 3, 250}, b[4] = {10, 20, 30, 40};
  uint8_t sum[4];
  NuqSize size = {4, 1};
  NuqStatus status = nuqiAdd_8u_C1RSfs(a, 4, b, 4, sum, 4, size, 0);
  printf("%s: %d %d %d %d\n", nuqiGetLibVersion()->name, sum[0], sum[1], sum[2], sum[3]);
  return status == nuqOk && sum[0] == 11 && sum[3] == 255 ? 0 : 1;
}
