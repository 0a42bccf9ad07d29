# The program, its icon, and the entry by which desktops find it and open talvena-hub: links with it.
include(GNUInstallDirs)
install(TARGETS talvena-hub)
install(FILES desktop/talvena-hub.svg DESTINATION ${CMAKE_INSTALL_DATADIR}/icons/hicolor/scalable/apps)
# The licences of what the program contains: the page's npm packages, collected by its build, and desktop/notices.md.
install(FILES ui/dist/THIRD-PARTY-NOTICES.md DESTINATION ${CMAKE_INSTALL_DOCDIR})

# The entry names the program's full path, since the prefix need not be on PATH. `--prefix` is known only when installing.
install(CODE "
  set(bin_folder [[${CMAKE_INSTALL_BINDIR}]])
  set(entry_folder [[${CMAKE_INSTALL_DATADIR}/applications]])
  set(template [[${PROJECT_SOURCE_DIR}/desktop/talvena-hub.desktop.in]])
  set(entry [[${PROJECT_BINARY_DIR}/talvena-hub.desktop]])")
install(CODE [[
  get_filename_component(prefix "${CMAKE_INSTALL_PREFIX}/" ABSOLUTE)
  get_filename_component(program "${bin_folder}/talvena-hub" ABSOLUTE BASE_DIR "${prefix}")
  get_filename_component(entry_folder "${entry_folder}" ABSOLUTE BASE_DIR "${prefix}")
  if(program MATCHES "[^A-Za-z0-9/._-]")
    string(REGEX REPLACE "[\"`$]" "\\\\\\\\\\0" program "${program}")
    set(program "\"${program}\"")
  endif()
  configure_file("${template}" "${entry}" @ONLY)
  file(INSTALL "${entry}" DESTINATION "${entry_folder}")
]])

# Desktops read who opens a link from an index of these entries. Packages (DESTDIR) leave that to their own tools.
install(CODE [[
  if(NOT DEFINED ENV{DESTDIR})
    find_program(indexer update-desktop-database)
    if(indexer)
      execute_process(COMMAND ${indexer} ${CMAKE_INSTALL_PREFIX}/share/applications)
    else()
      message(WARNING "Without update-desktop-database (package desktop-file-utils) desktops won't open talvena-hub: links.")
    endif()
  endif()
]])
