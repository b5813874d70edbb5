include(CMakePackageConfigHelpers)

install(TARGETS nuqi nuqcore EXPORT nuqiTargets)
install(DIRECTORY include/nuqi include/nuqr DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}
        FILES_MATCHING PATTERN "*.h")
install(FILES ${NUQI_GENERATED_INCLUDE}/nuqi.h ${NUQI_GENERATED_INCLUDE}/nuqr.h nuqcore/nuqcore.h
        DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})

set(package ${CMAKE_INSTALL_LIBDIR}/cmake/nuqi)
install(EXPORT nuqiTargets NAMESPACE nuqi:: DESTINATION ${package})
file(WRITE ${PROJECT_BINARY_DIR}/nuqiConfig.cmake
     "include(\${CMAKE_CURRENT_LIST_DIR}/nuqiTargets.cmake)\n")
write_basic_package_version_file(${PROJECT_BINARY_DIR}/nuqiConfigVersion.cmake
                                 COMPATIBILITY SameMajorVersion)
install(FILES ${PROJECT_BINARY_DIR}/nuqiConfig.cmake ${PROJECT_BINARY_DIR}/nuqiConfigVersion.cmake
        DESTINATION ${package})

# The pkg-config file derives the prefix from its own location, so that an installed copy can be moved.
# This doesn't work for absolute installation folders.
if(IS_ABSOLUTE ${CMAKE_INSTALL_LIBDIR})
  set(NUQI_PREFIX ${CMAKE_INSTALL_PREFIX})
else()
  set(up /)
  cmake_path(RELATIVE_PATH up BASE_DIRECTORY /${CMAKE_INSTALL_LIBDIR}/pkgconfig)
  set(NUQI_PREFIX "\${pcfiledir}/${up}")
endif()
foreach(folder LIBDIR INCLUDEDIR)
  cmake_path(APPEND NUQI_${folder} "\${prefix}" ${CMAKE_INSTALL_${folder}})
endforeach()
configure_file(cmake/nuqi.pc.in ${PROJECT_BINARY_DIR}/nuqi.pc @ONLY)
install(FILES ${PROJECT_BINARY_DIR}/nuqi.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
