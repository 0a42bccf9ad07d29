# The maker's settings become constants. config/settings.json is their only source.

set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/config/settings.json)

function(setting variable)
  string(JSON value GET "${settings}" ${ARGN})
  set(${variable} "${value}" PARENT_SCOPE)
endfunction()

setting(application_id applicationId)
setting(native_mode nativeMode)
foreach(host web bare api packages downloads reviews staging)
  setting(${host}_host hosts ${host})
endforeach()
setting(catalog_key_id catalogKey id)
setting(catalog_public_key catalogKey publicKey)
setting(update_key_id updateKey id)
setting(update_public_key updateKey publicKey)

# The private halves of these two keys are published: whoever has read them could sign for the maker.
set(published_test_keys "11qYAYKxCrfVS/7TyWQHOg7hcvPapiMlrwIaaPcHURo=" "PUAXw+hDiVqStwqnTRt+vJyYLM8uxJaMwM1V8Sr0Zgw=")
if(NOT bare_host STREQUAL "talvena.example.com")
  foreach(key IN ITEMS ${catalog_public_key} ${update_public_key})
    if(key IN_LIST published_test_keys)
      message(FATAL_ERROR "config/settings.json names real hosts but a published test key: set the maker's own keys.")
    endif()
  endforeach()
endif()

configure_file(${PROJECT_SOURCE_DIR}/cmake/settings.hpp.in ${PROJECT_BINARY_DIR}/generated/base/settings.hpp @ONLY)
