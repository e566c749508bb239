# The package: library, headers, the two companions that the engine looks for beside itself, and its data.

include(CMakePackageConfigHelpers)

install(TARGETS dunexEngine EXPORT DunexTargets LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
install(TARGETS DunexFileConfig LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
install(FILES share/configuration.txt DESTINATION ${CMAKE_INSTALL_LIBDIR})
install(DIRECTORY include/dunex DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})
install(DIRECTORY share/ DESTINATION ${CMAKE_INSTALL_DATADIR}/dunex PATTERN configuration.txt EXCLUDE)

set(package ${CMAKE_INSTALL_LIBDIR}/cmake/Dunex)
install(EXPORT DunexTargets NAMESPACE Dunex:: DESTINATION ${package})
write_basic_package_version_file(${PROJECT_BINARY_DIR}/DunexConfigVersion.cmake COMPATIBILITY SameMajorVersion)
configure_file(cmake/DunexConfig.cmake.in ${PROJECT_BINARY_DIR}/DunexConfig.cmake @ONLY)
install(FILES ${PROJECT_BINARY_DIR}/DunexConfig.cmake ${PROJECT_BINARY_DIR}/DunexConfigVersion.cmake DESTINATION ${package})
