# Our stand-in for the core library. Any library with these six functions can take its place.
file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/nuqcore/*.cpp)
add_library(nuqcore SHARED ${sources})
add_library(nuqi::nuqcore ALIAS nuqcore)
target_include_directories(nuqcore PUBLIC $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/nuqcore>
                                          $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}>)
target_link_libraries(nuqcore PRIVATE $<BUILD_INTERFACE:nuqi_options>)
target_compile_options(nuqcore PRIVATE -fno-exceptions -fno-rtti -fvisibility=hidden)
target_link_options(nuqcore PRIVATE -Wl,--as-needed)

# Sources are picked up by folder: a family adds files and touches nothing here. Folders with files that
# take long come first, so that no core waits for them at the end.
set(sources "")
foreach(folder filter warp resize transform data arith alpha compare stats
               core describe frame generate lookup match restore volume)
  file(GLOB_RECURSE found CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/${folder}/*.cpp)
  list(APPEND sources ${found})
endforeach()

add_library(nuqi_objects OBJECT ${sources})
target_include_directories(nuqi_objects PUBLIC ${PROJECT_SOURCE_DIR}/src ${PROJECT_SOURCE_DIR}/include
                                               ${NUQI_GENERATED_INCLUDE})
target_link_libraries(nuqi_objects PUBLIC nuqcore PRIVATE nuqi_options nuqi_kernel_options)
# Distributions build with link-time optimisation, which would lose the aliases of frame/alias.h. There
# is little to gain from it: every loop stands whole in its file.
target_compile_options(nuqi_objects PRIVATE -fvisibility=hidden -fno-semantic-interposition -fno-lto)
# Files share names of what only they see.
set_target_properties(nuqi_objects PROPERTIES UNITY_BUILD OFF)
# Nearly every file takes these in, and reading them can take longer than compiling the file.
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU") # clang 14 stumbles over va_list in headers behind these
  target_precompile_headers(nuqi_objects PRIVATE <immintrin.h> <algorithm> <array> <cmath> <cstring>)
endif()

# The version record. The timestamp follows SOURCE_DATE_EPOCH, for builds that can be repeated.
string(TIMESTAMP build_date "%b %d %Y" UTC)
string(REPLACE " 0" " " build_date ${build_date})
set_source_files_properties(
  ${PROJECT_SOURCE_DIR}/src/frame/version.cpp
  PROPERTIES
    COMPILE_DEFINITIONS
    "NUQI_VERSION_MAJOR=${PROJECT_VERSION_MAJOR};NUQI_VERSION_MINOR=${PROJECT_VERSION_MINOR};NUQI_VERSION_PATCH=${PROJECT_VERSION_PATCH};NUQI_VERSION_BUILD=${PROJECT_VERSION_TWEAK};NUQI_BUILD_DATE=\"${build_date}\""
)

# The version script exports exactly the names of src/frame/exports.txt.
set(exports ${PROJECT_SOURCE_DIR}/src/frame/exports.txt)
set_property(DIRECTORY ${PROJECT_SOURCE_DIR} APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${exports})
file(STRINGS ${exports} names)
list(JOIN names ";\n    " names)
file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/exports.map
     CONTENT "{\n  global:\n    @names@;\n  local: *;\n};\n" @ONLY)

add_library(nuqi SHARED $<TARGET_OBJECTS:nuqi_objects>)
add_library(nuqi::nuqi ALIAS nuqi)
# It finds nuqcore beside itself, before and after installation: no path of the build gets into it.
set_target_properties(nuqi PROPERTIES OUTPUT_NAME nuqiz3 INSTALL_RPATH $ORIGIN BUILD_WITH_INSTALL_RPATH ON
                                      SOVERSION ${PROJECT_VERSION_MAJOR}
                                      LINK_DEPENDS ${PROJECT_BINARY_DIR}/exports.map)
target_include_directories(
  nuqi PUBLIC $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/include>
              $<BUILD_INTERFACE:${NUQI_GENERATED_INCLUDE}>
              $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}>)
target_link_libraries(nuqi PRIVATE nuqcore $<BUILD_INTERFACE:nuqi_options>)
if(WIN32)
  # A module definition does the same, and other compilers make import libraries from it.
  file(READ ${exports} names)
  file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/nuqiz3.def
       CONTENT "LIBRARY nuqiz3.dll\nEXPORTS\n@names@" @ONLY)
  target_sources(nuqi PRIVATE ${PROJECT_BINARY_DIR}/nuqiz3.def)
  install(FILES ${PROJECT_BINARY_DIR}/nuqiz3.def DESTINATION ${CMAKE_INSTALL_LIBDIR})
  set_target_properties(nuqi nuqcore PROPERTIES PREFIX "" DEBUG_POSTFIX "")
else()
  # Only the C library, its maths part and nuqcore may remain as dependencies at run time.
  target_link_options(nuqi PRIVATE -Wl,--version-script=${PROJECT_BINARY_DIR}/exports.map
                      -Wl,--as-needed -Wl,-Bsymbolic)
endif()
target_link_libraries(nuqi PRIVATE m)

# The same objects as an archive, for tests and benchmarks that look inside.
add_library(nuqi_internal STATIC $<TARGET_OBJECTS:nuqi_objects>)
target_include_directories(nuqi_internal PUBLIC ${PROJECT_SOURCE_DIR}/src ${PROJECT_SOURCE_DIR}/include
                                                ${NUQI_GENERATED_INCLUDE})
target_link_libraries(nuqi_internal PUBLIC nuqcore m)
