#!/usr/bin/env bash
# install_test.sh BUILD C-COMPILER C++-COMPILER: installs the build into a temporary folder and
# builds a small C program against it, once with CMake and once with pkg-config.
set -euo pipefail
build=$1 cc=$2 cxx=$3
sources=$(cd "$(dirname "$0")" && pwd)
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT

cmake --install "$build" --prefix "$folder/nuqi" >/dev/null
package=$(find "$folder/nuqi" -name nuqi.pc -printf %h)
libraries=$(dirname "$package")
# Installing doesn't change the library: it contains no paths, so that builds in other folders give
# the same file.
cmp "$build/libnuqiz3.so" "$libraries/libnuqiz3.so"
warnings="-Wall -Wextra -pedantic -Werror"

CC=$cc cmake -S "$sources/application" -B "$folder/cmake" -DCMAKE_PREFIX_PATH="$folder/nuqi" \
  -DCMAKE_C_FLAGS="-std=c11 $warnings" >/dev/null
cmake --build "$folder/cmake"
"$folder/cmake/demo"

# The library as a part of the application's own build. This is only configured, since building it
# would take too long.
CC=$cc CXX=$cxx cmake -S "$sources/application" -B "$folder/part" \
  -DNUQI_SOURCE_DIR="$sources/../.." >/dev/null

export PKG_CONFIG_PATH=$package
"$cc" -std=c11 $warnings "$sources/application/application.c" -o "$folder/application" \
  $(pkg-config --cflags --libs nuqi) -Wl,-rpath,"$libraries"
"$folder/application"
# Packaging tools derive an application's dependency on the library from this version.
[[ $(readelf -d "$folder/application") = *libnuqiz3.so.1]* ]]

for header in $(cd "$folder/nuqi/include" && find . -name '*.h'); do
  echo "#include \"$header\"" >"$folder/header.c"
  "$cc" -std=c11 $warnings -fsyntax-only -I"$folder/nuqi/include" "$folder/header.c"
  "$cxx" -std=c++20 $warnings -fsyntax-only -I"$folder/nuqi/include" -x c++ "$folder/header.c"
done
echo "CMake, pkg-config and all headers: fine"
