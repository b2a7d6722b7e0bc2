# What `cmake --install` hands to other projects: see VANRTLConfig.cmake.
include(GNUInstallDirs)
include(CMakePackageConfigHelpers)
set(package ${CMAKE_INSTALL_LIBDIR}/cmake/VANRTL)

set_target_properties(VANRTL PROPERTIES INSTALL_RPATH $ORIGIN)
set_target_properties(vantrel-register PROPERTIES INSTALL_RPATH $ORIGIN/../${CMAKE_INSTALL_LIBDIR})
install(TARGETS VANRTL platform startup vantrel-rc vantrel-register EXPORT VANRTL)
install(EXPORT VANRTL FILE VANRTLTargets.cmake NAMESPACE VANRTL:: DESTINATION ${package})
install(DIRECTORY include/ platform/include/ DESTINATION include/vantrel)

write_basic_package_version_file(VANRTLConfigVersion.cmake COMPATIBILITY SameMajorVersion)
install(FILES cmake/VANRTLConfig.cmake cmake/modules.cmake
    ${CMAKE_CURRENT_BINARY_DIR}/VANRTLConfigVersion.cmake
    DESTINATION ${package})

# All that is installed, for those who need nothing else.
add_custom_target(installed DEPENDS VANRTL platform startup vantrel-rc vantrel-register)
