# The installer for one user, which is also what the Hub downloads to update itself: desktop/setup.sh followed by a
# tar.gz. The update service's contract fixes its name.
set(installer ${PROJECT_BINARY_DIR}/Talvena-Hub-${PROJECT_VERSION}-x64-setup.exe)
set(payload ${PROJECT_BINARY_DIR}/installer-payload)
set(desktop ${PROJECT_SOURCE_DIR}/desktop)
file(MAKE_DIRECTORY ${payload})
add_custom_command(
  OUTPUT ${installer}
  COMMAND ${CMAKE_STRIP} -o talvena-hub $<TARGET_FILE:talvena-hub>
  COMMAND ${CMAKE_COMMAND} -E copy ${desktop}/talvena-hub.desktop.in ${desktop}/talvena-hub.svg
          ${desktop}/libraries ${PROJECT_SOURCE_DIR}/ui/dist/THIRD-PARTY-NOTICES.md .
  COMMAND tar -czf payload.tar.gz --owner=0 --group=0 --numeric-owner talvena-hub talvena-hub.desktop.in talvena-hub.svg
          libraries THIRD-PARTY-NOTICES.md
  COMMAND cat ${desktop}/setup.sh payload.tar.gz > ${installer}
  DEPENDS talvena-hub ${desktop}/setup.sh ${desktop}/talvena-hub.desktop.in ${desktop}/talvena-hub.svg
          ${desktop}/libraries
  WORKING_DIRECTORY ${payload} VERBATIM)
add_custom_target(installer ALL DEPENDS ${installer})

# The installed program starts only where each of its shared libraries exists under the same name.
if(NOT HUB_SANITIZE)
  add_custom_command(
    TARGET talvena-hub POST_BUILD
    COMMAND ${CMAKE_COMMAND} -D objdump=${CMAKE_OBJDUMP} -D program=$<TARGET_FILE:talvena-hub> -D list=${desktop}/libraries
            -P ${PROJECT_SOURCE_DIR}/cmake/check-libraries.cmake VERBATIM)
endif()
