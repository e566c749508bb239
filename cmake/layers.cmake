# The engine is built in layers. A layer is the static library of one folder below src/; its tests are the folder
# of the same name below tests/.

set(DUNEX_LAYERS "")
set(DUNEX_LIBRARIES "")  # of all layers

# dunex_layer(<name> FOLDER <below src/> [USES <layers>...] [TESTS_USE <layers>...] [LIBRARIES <libraries>...]
#             [NEEDS_BACK_ENDS])
#
# NEEDS_BACK_ENDS: whoever links the layer defines CreateBackEnds().
function(dunex_layer name)
    cmake_parse_arguments(LAYER "NEEDS_BACK_ENDS" "FOLDER" "USES;TESTS_USE;LIBRARIES" ${ARGN})
    list(TRANSFORM LAYER_USES PREPEND dunex_)
    list(TRANSFORM LAYER_TESTS_USE PREPEND dunex_)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/${LAYER_FOLDER}/*.cpp)
    if(NOT sources)
        add_library(dunex_${name} INTERFACE)
        target_link_libraries(dunex_${name} INTERFACE ${LAYER_USES} ${LAYER_LIBRARIES})
        return()
    endif()

    add_library(dunex_${name} STATIC ${sources})
    target_include_directories(dunex_${name} PUBLIC ${PROJECT_SOURCE_DIR}/include ${PROJECT_SOURCE_DIR}/src)
    target_link_libraries(dunex_${name} PUBLIC ${LAYER_USES} ${LAYER_LIBRARIES})
    set(DUNEX_LAYERS ${DUNEX_LAYERS} dunex_${name} PARENT_SCOPE)
    set(DUNEX_LIBRARIES ${DUNEX_LIBRARIES} ${LAYER_LIBRARIES} PARENT_SCOPE)

    # A static library may call anything. Linked alone, a call into a layer that is not listed shows.
    if(CMAKE_CXX_COMPILER_ID STREQUAL GNU AND NOT LAYER_NEEDS_BACK_ENDS)
        add_library(check_${name} MODULE $<TARGET_OBJECTS:dunex_${name}>)
        target_link_libraries(check_${name} PRIVATE ${LAYER_USES} ${LAYER_LIBRARIES})
        target_link_options(check_${name} PRIVATE -Wl,-z,defs)
        set_target_properties(check_${name} PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/checks)
    endif()

    dunex_tests(${name} FOLDER ${LAYER_FOLDER} USES dunex_${name} ${LAYER_TESTS_USE})
endfunction()

# One test program for a folder below tests/. Every test case runs in a process of its own.
function(dunex_tests name)
    cmake_parse_arguments(TEST "" "FOLDER" "USES" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${TEST_FOLDER}/*.cpp)
    if(NOT BUILD_TESTING OR NOT sources)
        return()
    endif()
    find_package(GTest REQUIRED)
    include(GoogleTest)
    add_executable(${name}_tests ${sources})
    target_include_directories(${name}_tests PRIVATE ${PROJECT_SOURCE_DIR}/tests)
    target_compile_definitions(${name}_tests PRIVATE DUNEX_SOURCE_DIR="${PROJECT_SOURCE_DIR}"
        DUNEX_CONFIG_PLUGIN="$<TARGET_FILE:DunexFileConfig>")
    add_dependencies(${name}_tests DunexFileConfig)
    target_link_libraries(${name}_tests PRIVATE ${TEST_USES} GTest::gmock GTest::gtest_main)
    gtest_discover_tests(${name}_tests TEST_PREFIX "${name}: " DISCOVERY_MODE PRE_TEST PROPERTIES TIMEOUT 300)
endfunction()

# libdunexEngine.so out of the objects of all layers: functions that only hosts call would stay behind in an archive.
function(dunex_engine)
    set(objects "")
    foreach(layer ${DUNEX_LAYERS})
        list(APPEND objects $<TARGET_OBJECTS:${layer}>)
    endforeach()
    add_library(dunexEngine SHARED ${PROJECT_SOURCE_DIR}/src/api/back_ends.cpp ${objects})
    add_library(Dunex::Engine ALIAS dunexEngine)
    set_target_properties(dunexEngine PROPERTIES
        LIBRARY_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/engine EXPORT_NAME Engine
        VERSION ${PROJECT_VERSION} SOVERSION ${PROJECT_VERSION_MAJOR})
    target_include_directories(dunexEngine
        PUBLIC $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/include> $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}>
        PRIVATE ${PROJECT_SOURCE_DIR}/src)
    target_compile_features(dunexEngine INTERFACE cxx_std_17)
    target_link_libraries(dunexEngine PUBLIC Boost::headers Boost::filesystem PRIVATE ${DUNEX_LIBRARIES})
    # functions.h compares it with the Boost of the program, which may have been looked for after the engine.
    math(EXPR boost "${Boost_VERSION_MAJOR} * 100000 + ${Boost_VERSION_MINOR} * 100 + ${Boost_VERSION_PATCH}")
    target_compile_definitions(dunexEngine INTERFACE DUNEX_BOOST_VERSION=${boost})
    target_link_options(dunexEngine PRIVATE -Wl,--version-script=${PROJECT_SOURCE_DIR}/cmake/exports.map)
    set_target_properties(dunexEngine PROPERTIES LINK_DEPENDS ${PROJECT_SOURCE_DIR}/cmake/exports.map)
    # libxml2 and settings plug-ins keep addresses of its functions: a host's dlclose must leave it loaded.
    target_link_options(dunexEngine PRIVATE -Wl,-z,nodelete)

    # The data lies where the engine, and tests that hold it, look for it.
    file(MAKE_DIRECTORY ${PROJECT_BINARY_DIR}/share)
    file(CREATE_LINK ${PROJECT_SOURCE_DIR}/share ${PROJECT_BINARY_DIR}/share/dunex SYMBOLIC)
endfunction()

# The settings plug-in and "configuration.txt", beside the engine.
function(dunex_config_plugin)
    file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/config_plugin/*.cpp)
    add_library(DunexFileConfig MODULE ${sources})
    target_include_directories(DunexFileConfig PRIVATE ${PROJECT_SOURCE_DIR}/include)
    set_target_properties(DunexFileConfig PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/engine)
    add_dependencies(dunexEngine DunexFileConfig)
    configure_file(${PROJECT_SOURCE_DIR}/share/configuration.txt ${PROJECT_BINARY_DIR}/engine/configuration.txt COPYONLY)
    dunex_tests(config_plugin FOLDER config_plugin USES dunex_runtime)
endfunction()

# The sample catalogue as records, with the writer of mission files, for tests that name it in TESTS_USE. The program
# writes it to a folder: write_sample_catalogue FOLDER [text|binary [VERSION]].
function(dunex_sample_catalogue)
    file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/examples/catalogue/*.cpp)
    list(FILTER sources EXCLUDE REGEX write_sample_catalogue)
    add_library(dunex_sample_catalogue STATIC EXCLUDE_FROM_ALL
        ${sources} ${PROJECT_SOURCE_DIR}/tests/support/mission_writer.cpp)
    target_include_directories(dunex_sample_catalogue PUBLIC ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/tests)
    target_link_libraries(dunex_sample_catalogue PUBLIC dunex_catalogue_mission)
    if(BUILD_TESTING)
        add_executable(write_sample_catalogue ${PROJECT_SOURCE_DIR}/examples/catalogue/write_sample_catalogue.cpp)
        target_link_libraries(write_sample_catalogue PRIVATE dunex_sample_catalogue)
    endif()
endfunction()

# The example programs of hosts, run one after the other with a data folder of their own; each test looks for a line of
# the output.
function(dunex_host_examples)
    foreach(name host form)
        add_executable(example_${name} ${PROJECT_SOURCE_DIR}/examples/host/${name}.cpp)
        target_link_libraries(example_${name} PRIVATE Dunex::Engine)
    endforeach()
    set(data ${PROJECT_BINARY_DIR}/example_data/host)
    add_test(NAME "example: host" WORKING_DIRECTORY ${PROJECT_SOURCE_DIR}/examples
        COMMAND bash -o pipefail -c "rm -rf $0 && XDG_DATA_HOME=$0 \"$@\" | grep -F 'GetMsgDef throws code 40006'" ${data}
                $<TARGET_FILE:example_host> standard/schema catalogue/mission/ZOLTDEF.ID standard/messages/hut-report.txt)
    add_test(NAME "example: host with a wrong message" WORKING_DIRECTORY ${PROJECT_SOURCE_DIR}/examples
        COMMAND bash -o pipefail -c "XDG_DATA_HOME=$0 \"$@\" <(echo 'MSGID/BED REQUEST/RARUVUZO/1.0//HUT/LARCH HUT//') |
                                     grep 'Field 2 in the Hut section is not filled in'"
                ${data} $<TARGET_FILE:example_host> standard/schema catalogue/mission/ZOLTDEF.ID)
    add_test(NAME "example: form" WORKING_DIRECTORY ${PROJECT_SOURCE_DIR}/examples
        COMMAND bash -o pipefail -c "XDG_DATA_HOME=$0 $1 ARRIVAL <catalogue/messages/arrival.txt |
                                     grep -A1 'A TUG READY.//' | grep '^Room'"  # no error stands behind the last set
                ${data} $<TARGET_FILE:example_form>)
    set_tests_properties("example: host" PROPERTIES FIXTURES_SETUP imported_samples)
    set_tests_properties("example: host with a wrong message" "example: form"
        PROPERTIES FIXTURES_REQUIRED imported_samples)
endfunction()

# Tests through the exported functions, and the benchmarks: one program for each source file. They measure inside the
# engine with the fixtures of the tests, except for those that are hosts.
function(dunex_programs)
    dunex_tests(end_to_end FOLDER end_to_end USES dunexEngine dunex_sample_catalogue LibXml2::LibXml2)
    if(BUILD_TESTING)
        dunex_host_examples()
        add_dependencies(end_to_end_tests example_form)
        target_compile_definitions(end_to_end_tests PRIVATE DUNEX_EXAMPLE_FORM="$<TARGET_FILE:example_form>")
        add_executable(example_site ${PROJECT_SOURCE_DIR}/examples/site/site.cpp)
        target_link_libraries(example_site PRIVATE Dunex::Engine)
        add_test(NAME "example: site" COMMAND bash -o pipefail -c "\"$@\" | sed '1,/Another site/d' | grep -F 'My ARRIVAL'"
            bash ${PROJECT_SOURCE_DIR}/examples/site/run $<TARGET_FILE:example_site> ${PROJECT_BINARY_DIR}/example_data/site)
    endif()
    find_package(benchmark QUIET)
    file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/benchmarks/*.cpp)
    if(benchmark_FOUND AND CMAKE_BUILD_TYPE STREQUAL Release)
        foreach(source ${sources})
            get_filename_component(name ${source} NAME_WE)
            add_executable(${name}_benchmark ${source})
            target_compile_definitions(${name}_benchmark PRIVATE DUNEX_SOURCE_DIR="${PROJECT_SOURCE_DIR}"
                DUNEX_CONFIG_PLUGIN="$<TARGET_FILE:DunexFileConfig>")
            target_include_directories(${name}_benchmark PRIVATE ${PROJECT_SOURCE_DIR}/tests)
            if(name MATCHES "^(messages|long_texts|random_texts)$")
                target_link_libraries(${name}_benchmark PRIVATE dunexEngine dunex_runtime LibXml2::LibXml2)
            elseif(name STREQUAL legacy_messages)
                target_link_libraries(${name}_benchmark PRIVATE dunexEngine dunex_runtime dunex_sample_catalogue
                    LibXml2::LibXml2)
            elseif(name STREQUAL templates)
                target_link_libraries(${name}_benchmark PRIVATE dunexEngine dunex_sample_catalogue LibArchive::LibArchive)
            elseif(name STREQUAL catalogues)
                target_link_libraries(${name}_benchmark PRIVATE dunex_catalogue_answers dunex_sample_catalogue)
            elseif(name STREQUAL legacy_rules)
                target_link_libraries(${name}_benchmark PRIVATE dunex_legacy_conditions dunex_sample_catalogue)
            else()
                target_link_libraries(${name}_benchmark PRIVATE dunex_zireru4_back_end dunex_dispatch)
            endif()
            target_link_libraries(${name}_benchmark PRIVATE benchmark::benchmark)
        endforeach()
    endif()
endfunction()

# One program for each source file in fuzz/. It replays the inputs in the folder of its name below fuzz/inputs/; with
# DUNEX_FUZZ libFuzzer makes new ones.
function(dunex_fuzz_programs)
    if(NOT BUILD_TESTING AND NOT DUNEX_FUZZ)
        return()
    endif()
    add_library(fuzz_engine OBJECT ${PROJECT_SOURCE_DIR}/src/api/back_ends.cpp)
    target_link_libraries(fuzz_engine PUBLIC dunex_calls dunex_zireru4_back_end dunex_legacy_back_end
        dunex_legacy_conditions dunex_sample_catalogue)
    target_include_directories(fuzz_engine PUBLIC ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/tests)
    target_compile_definitions(fuzz_engine PUBLIC DUNEX_SOURCE_DIR="${PROJECT_SOURCE_DIR}"
        DUNEX_CONFIG_PLUGIN="$<TARGET_FILE:DunexFileConfig>")
    file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/fuzz/*.cpp)
    foreach(source ${sources})
        get_filename_component(name ${source} NAME_WE)
        add_executable(${name}_fuzz ${source})
        target_link_libraries(${name}_fuzz PRIVATE fuzz_engine)
        add_dependencies(${name}_fuzz DunexFileConfig)
        if(DUNEX_FUZZ)
            target_link_options(${name}_fuzz PRIVATE -fsanitize=fuzzer)
        else()
            target_sources(${name}_fuzz PRIVATE ${PROJECT_SOURCE_DIR}/fuzz/replay/main.cpp)
            add_test(NAME "fuzz: ${name}" COMMAND ${name}_fuzz ${PROJECT_SOURCE_DIR}/fuzz/inputs/${name})
        endif()
    endforeach()
endfunction()
