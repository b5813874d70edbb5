# The core library (nuqcore.h). Any library with the same six functions can replace it.
file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/nuqcore/*.cpp)
add_library(nuqcore SHARED ${sources})
add_library(nuqi::nuqcore ALIAS nuqcore)
target_include_directories(nuqcore PUBLIC $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/nuqcore>
                                          $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}>)
target_link_libraries(nuqcore PRIVATE $<BUILD_INTERFACE:nuqi_options>)
target_compile_options(nuqcore PRIVATE -fno-exceptions -fno-rtti -fvisibility=hidden)
target_link_options(nuqcore PRIVATE -Wl,--as-needed)

# All sources in these folders are found automatically; only new folders must be added here. Folders with
# files that take long to compile come first, so that the build doesn't end with waiting for them.
set(sources "")
foreach(folder filter warp resize transform data arith alpha compare stats
               core describe frame generate lookup match restore toolkit volume)
  file(GLOB_RECURSE found CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/${folder}/*.cpp)
  list(APPEND sources ${found})
endforeach()

add_library(nuqi_objects OBJECT ${sources})
target_include_directories(nuqi_objects PUBLIC ${PROJECT_SOURCE_DIR}/src ${PROJECT_SOURCE_DIR}/include
                                               ${NUQI_GENERATED_INCLUDE})
target_link_libraries(nuqi_objects PUBLIC nuqcore PRIVATE nuqi_options nuqi_kernel_options)
# Distributions often enable link-time optimisation, which would lose the aliases (frame/alias.h). There is
# little to gain from it, since every loop is complete within its file.
target_compile_options(nuqi_objects PRIVATE -fvisibility=hidden -fno-semantic-interposition -fno-lto)
# Different files define local functions with the same names, so they can't be compiled as one.
set_target_properties(nuqi_objects PROPERTIES UNITY_BUILD OFF)
# Nearly every file includes these headers, and parsing them can take longer than compiling the rest.
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU") # clang 14 then rejects va_list in later headers
  target_precompile_headers(nuqi_objects PRIVATE <immintrin.h> <algorithm> <array> <cmath> <cstring>)
endif()

# The version record. CMake takes the date from SOURCE_DATE_EPOCH if it is set, which allows
# reproducible builds.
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
# The library finds nuqcore in its own folder, before and after the installation. No path of the build
# machine is stored in it.
set_target_properties(nuqi PROPERTIES OUTPUT_NAME nuqiz3 INSTALL_RPATH $ORIGIN BUILD_WITH_INSTALL_RPATH ON
                                      SOVERSION ${PROJECT_VERSION_MAJOR}
                                      LINK_DEPENDS ${PROJECT_BINARY_DIR}/exports.map)
target_include_directories(
  nuqi PUBLIC $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/include>
              $<BUILD_INTERFACE:${NUQI_GENERATED_INCLUDE}>
              $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}>)
target_link_libraries(nuqi PRIVATE nuqcore $<BUILD_INTERFACE:nuqi_options>)
if(WIN32)
  # A module definition file replaces the version script. Other compilers can create import libraries
  # from it.
  file(READ ${exports} names)
  file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/nuqiz3.def
       CONTENT "LIBRARY nuqiz3.dll\nEXPORTS\n@names@" @ONLY)
  target_sources(nuqi PRIVATE ${PROJECT_BINARY_DIR}/nuqiz3.def)
  install(FILES ${PROJECT_BINARY_DIR}/nuqiz3.def DESTINATION ${CMAKE_INSTALL_LIBDIR})
  set_target_properties(nuqi nuqcore PROPERTIES PREFIX "" DEBUG_POSTFIX "")
else()
  # At run time, the library may depend only on the C library, the maths library and nuqcore.
  target_link_options(nuqi PRIVATE -Wl,--version-script=${PROJECT_BINARY_DIR}/exports.map
                      -Wl,--as-needed -Wl,-Bsymbolic)
endif()
target_link_libraries(nuqi PRIVATE m)

# The same objects as a static library, for tests and benchmarks that call internal functions.
add_library(nuqi_internal STATIC $<TARGET_OBJECTS:nuqi_objects>)
target_include_directories(nuqi_internal PUBLIC ${PROJECT_SOURCE_DIR}/src ${PROJECT_SOURCE_DIR}/include
                                                ${NUQI_GENERATED_INCLUDE})
target_link_libraries(nuqi_internal PUBLIC nuqcore m)
