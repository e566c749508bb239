include(CMakeFindDependencyMacro)
find_dependency(Boost 1.74 CONFIG COMPONENTS filesystem)
include(${CMAKE_CURRENT_LIST_DIR}/DunexTargets.cmake)
