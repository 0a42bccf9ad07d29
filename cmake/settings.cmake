# The maker's settings become constants. config/settings.json is their only source.

set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/config/settings.json)

function(setting variable)
  string(JSON value GET "${settings}" ${ARGN})
  set(${variable} "${value}" PARENT_SCOPE)
endfunction()

setting(application_id applicationId)
setting(native_mode nativeMode)
set(hosts web bare api packages downloads reviews staging)
foreach(host IN LISTS hosts)
  setting(${host}_host hosts ${host})
endforeach()
setting(catalog_key_id catalogKey id)
setting(catalog_public_key catalogKey publicKey)
setting(update_key_id updateKey id)
setting(update_public_key updateKey publicKey)

# An installed Hub could never update itself with another form of these.
if(NOT hub_version MATCHES "^(0|[1-9][0-9]*)\\.(0|[1-9][0-9]*)\\.(0|[1-9][0-9]*)$")
  message(FATAL_ERROR "config/settings.json: the version \"${hub_version}\" must be three numbers, such as 1.0.12.")
endif()
foreach(host IN LISTS hosts)
  if(NOT ${host}_host MATCHES "^([a-z0-9]([a-z0-9-]*[a-z0-9])?\\.)+[a-z]([a-z0-9-]*[a-z0-9])?$")
    message(FATAL_ERROR "config/settings.json: the host \"${${host}_host}\" must be a plain name in lower case, such as www.example.com.")
  endif()
endforeach()
# The first 16 characters say "Ed25519 public key" (RFC 8410). Without them, a private key would look the same.
foreach(key IN ITEMS catalog_public_key update_public_key)
  string(LENGTH "${${key}}" length)
  if(NOT length EQUAL 60 OR NOT ${key} MATCHES "^MCowBQYDK2VwAyEA([A-Za-z0-9+/]+=)$")
    message(FATAL_ERROR "config/settings.json: a publicKey must be 60 characters that begin with MCowBQYDK2VwAyEA. README.md says how to get it.")
  endif()
  set(${key} ${CMAKE_MATCH_1})
endforeach()

# The private halves of these two keys are published: whoever has read them could sign for the maker. Only hosts below
# example.com, which is reserved (RFC 2606), may go with them.
set(published_test_keys "11qYAYKxCrfVS/7TyWQHOg7hcvPapiMlrwIaaPcHURo=" "PUAXw+hDiVqStwqnTRt+vJyYLM8uxJaMwM1V8Sr0Zgw=")
if(catalog_public_key IN_LIST published_test_keys OR update_public_key IN_LIST published_test_keys)
  foreach(host IN LISTS hosts)
    if(NOT ${host}_host MATCHES "\\.example\\.com$")
      message(FATAL_ERROR "config/settings.json names the host ${${host}_host} but a published test key: set your own keys.")
    endif()
  endforeach()
endif()

configure_file(${PROJECT_SOURCE_DIR}/cmake/settings.hpp.in ${PROJECT_BINARY_DIR}/generated/base/settings.hpp @ONLY)
