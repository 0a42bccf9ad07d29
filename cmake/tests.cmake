# The tests of one file stand beside it; tests/ holds those that cross layers.
enable_testing()
find_package(GTest REQUIRED)
include(GoogleTest)

file(GLOB_RECURSE tests CONFIGURE_DEPENDS src/*_test.cpp tests/*_test.cpp)
set(service_tests ${tests})
list(FILTER tests EXCLUDE REGEX "_service_test\\.cpp$")
list(FILTER service_tests INCLUDE REGEX "_service_test\\.cpp$")
add_executable(hub-tests ${tests})
target_link_libraries(hub-tests PRIVATE hub GTest::gmock GTest::gtest_main)
target_include_directories(hub-tests PRIVATE tests)
set_source_files_properties(src/packages/any_bytes_test.cpp PROPERTIES COMPILE_DEFINITIONS
                            FUZZ_INPUTS="${PROJECT_SOURCE_DIR}/fuzz/inputs")
add_dependencies(hub-tests hub-call)
gtest_discover_tests(hub-tests DISCOVERY_MODE PRE_TEST PROPERTIES TIMEOUT 300)

# Tests that talk to the maker's hosts. Each runs inside a local service of its own.
add_executable(hub-service-tests ${service_tests})
target_link_libraries(hub-service-tests PRIVATE hub GTest::gmock GTest::gtest_main)
target_include_directories(hub-service-tests PRIVATE tests)
add_dependencies(hub-service-tests hub-call)
set_target_properties(hub-service-tests PROPERTIES CROSSCOMPILING_EMULATOR ${PROJECT_SOURCE_DIR}/service/with)
gtest_discover_tests(hub-service-tests DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 120 PROPERTIES TIMEOUT 300)

add_test(NAME packages COMMAND ${PROJECT_SOURCE_DIR}/service/with ${PROJECT_SOURCE_DIR}/tests/packages.sh
                               $<TARGET_FILE:hub-package>)

add_test(NAME layers COMMAND ${PROJECT_SOURCE_DIR}/tests/layers.mjs ${PROJECT_BINARY_DIR})

# Each file in fuzz/ is a libFuzzer target for parsers of untrusted input; it needs clang: cmake --preset fuzz
if(CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
  file(GLOB fuzzers CONFIGURE_DEPENDS fuzz/*.cpp)
  foreach(fuzzer ${fuzzers})
    get_filename_component(name ${fuzzer} NAME_WE)
    add_executable(fuzz-${name} EXCLUDE_FROM_ALL ${fuzzer})
    target_include_directories(fuzz-${name} PRIVATE tests)
    target_link_libraries(fuzz-${name} PRIVATE hub -fsanitize=fuzzer)
  endforeach()
endif()
