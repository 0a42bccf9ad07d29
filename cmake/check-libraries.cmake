# cmake -D objdump=TOOL -D program=FILE -D list=FILE -P check-libraries.cmake: fails if the program needs a shared library
# that is not in the list.
execute_process(COMMAND ${objdump} -p ${program} OUTPUT_VARIABLE headers COMMAND_ERROR_IS_FATAL ANY)
string(REGEX MATCHALL "NEEDED +[^\n]+" needed "${headers}")
list(TRANSFORM needed REPLACE "NEEDED +" "")
file(STRINGS ${list} known)
list(TRANSFORM known REPLACE " .*" "")
list(REMOVE_ITEM needed ${known})
if(needed)
  message(FATAL_ERROR "Not every system has ${needed}: link it statically, as cmake/libraries.cmake says.")
endif()
