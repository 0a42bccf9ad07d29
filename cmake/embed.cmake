# cmake -D packed=FOLDER -D source=FILE -P embed.cmake: writes the C++ source that holds the packed files of the page.

file(READ ${packed}/assets.json assets)
string(JSON count LENGTH "${assets}")
math(EXPR last "${count} - 1")
foreach(i RANGE ${last})
  foreach(key path contentType file scriptSha256)
    string(JSON ${key} ERROR_VARIABLE absent GET "${assets}" ${i} ${key})
    if(absent)
      set(${key} "")
    endif()
  endforeach()
  string(APPEND contents "FILE_OF_PAGE(${i}, \"${packed}/${file}\")\n")
  string(APPEND table "      {\"${path}\", \"${contentType}\", {file_${i}, end_${i}}, \"${scriptSha256}\"},\n")
endforeach()

file(WRITE ${source} "// Made from the built page.
#include \"shell/page_assets.hpp\"

#define FILE_OF_PAGE(n, path)                                                                    \\
  asm(\".pushsection .rodata\\nfile_\" #n \": .incbin \\\"\" path \"\\\"\\nend_\" #n \":\\n.popsection\"); \\
  extern \"C\" __attribute__((visibility(\"hidden\"))) const char file_##n[], end_##n[];

${contents}
std::span<const hub::PageAsset> hub::page_assets() {
  static const PageAsset assets[] = {
${table}  };
  return assets;
}
")
