# The program runs only where each of its shared libraries exists under the same name. Those found here have one name in
# all distributions; desktop/libraries lists them, and the build refuses a program that needs another.
find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)
find_package(OpenSSL 3 REQUIRED)
find_package(CURL REQUIRED)
find_package(ZLIB REQUIRED)
# CMake's cache loses directories that a .pc file gives with -isystem (krb5 on Debian 13), and everything would be compiled
# anew after the second configuration. So they are asked for each time.
unset(__pkg_config_checked_desktop CACHE)
pkg_check_modules(desktop REQUIRED IMPORTED_TARGET webkit2gtk-4.1 libsecret-1 gio-2.0 gio-unix-2.0)

# The names of these change with their versions, so they become part of the program. So does fmt: see src/base/fmt.cpp.
set(static_libraries)
foreach(name IN ITEMS boost_json deflate brotlidec brotlicommon icuuc)
  find_library(${name}_archive lib${name}.a REQUIRED)
  list(APPEND static_libraries ${${name}_archive})
  add_link_options(-Wl,--exclude-libs,lib${name}.a) # else WebKitGTK's own copy would call into this one
endforeach()

# ICU's data is 31 MB, and the program needs 60 kB of it: the table for international host names. Those for letter case
# and normalisation are in ICU's code.
find_library(icudata_archive libicudata.a REQUIRED)
find_program(icupkg icupkg REQUIRED)
pkg_check_modules(icu REQUIRED icu-uc)
string(REGEX REPLACE "\\..*" "" icu_data icudt${icu_VERSION})
set(icu_folder ${PROJECT_BINARY_DIR}/generated/icu)
file(MAKE_DIRECTORY ${icu_folder}/whole)
add_custom_command(
  OUTPUT ${icu_folder}/${icu_data}l.dat
  COMMAND ${CMAKE_AR} x ${icudata_archive} ${icu_data}l_dat.o
  COMMAND ${CMAKE_OBJCOPY} -O binary -j .rodata ${icu_data}l_dat.o whole/${icu_data}l.dat
  COMMAND ${icupkg} -x uts46.nrm whole/${icu_data}l.dat
  COMMAND ${icupkg} -a uts46.nrm new ${icu_data}l.dat
  DEPENDS ${icudata_archive}
  WORKING_DIRECTORY ${icu_folder} VERBATIM)
file(CONFIGURE OUTPUT ${icu_folder}/data.cpp @ONLY CONTENT [[
asm(".section .rodata\n.balign 16\n.globl @icu_data@_dat\n@icu_data@_dat: .incbin \"@icu_folder@/@icu_data@l.dat\"\n.previous");
]])
set_source_files_properties(${icu_folder}/data.cpp PROPERTIES OBJECT_DEPENDS ${icu_folder}/${icu_data}l.dat)
add_library(icu-data STATIC ${icu_folder}/data.cpp)
add_link_options(-Wl,--exclude-libs,libicu-data.a)
list(APPEND static_libraries icu-data)
