# Generates nuqi.h and nuqr.h, which include the headers of all families. A new family only adds its own
# header.
set(NUQI_GENERATED_INCLUDE ${PROJECT_BINARY_DIR}/include)
foreach(library nuqi nuqr)
  file(GLOB headers CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR}/include
       ${PROJECT_SOURCE_DIR}/include/${library}/*.h)
  list(SORT headers)
  set(NUQI_FAMILY_INCLUDES "")
  foreach(header ${headers})
    string(APPEND NUQI_FAMILY_INCLUDES "#include <${header}>\n")
  endforeach()
  configure_file(${PROJECT_SOURCE_DIR}/include/${library}.h.in
                 ${NUQI_GENERATED_INCLUDE}/${library}.h @ONLY)
endforeach()
