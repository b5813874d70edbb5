# include/nuqi.h and include/nuqr.h take in every family's header, so that a new family adds its own
# header and touches no shared file.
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
