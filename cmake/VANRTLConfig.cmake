# find_package(VANRTL) gives the library as VANRTL::VANRTL, and the functions of modules.cmake.
include(${CMAKE_CURRENT_LIST_DIR}/VANRTLTargets.cmake)
include(${CMAKE_CURRENT_LIST_DIR}/modules.cmake)
