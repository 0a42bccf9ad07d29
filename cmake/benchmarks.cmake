# Each file of bench/ is a program that prints ratios measured in one run:
#   cmake --build --preset release --target benchmarks && build/release/bin/bench-NAME
add_custom_target(benchmarks)
file(GLOB benchmarks CONFIGURE_DEPENDS bench/*.cpp)
foreach(benchmark ${benchmarks})
  get_filename_component(name ${benchmark} NAME_WE)
  string(REPLACE "_" "-" name bench-${name})
  add_executable(${name} EXCLUDE_FROM_ALL ${benchmark})
  target_include_directories(${name} PRIVATE tests)
  target_link_libraries(${name} PRIVATE hub GTest::gtest)
  add_dependencies(benchmarks ${name})
endforeach()
