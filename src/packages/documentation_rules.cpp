#include "packages/documentation_rules.hpp"

#include <algorithm>
#include <array>
#include <ranges>
#include <vector>

#include <fmt/core.h>

#include "base/text.hpp"

namespace hub {
namespace {

using namespace std::string_view_literals;

/// Executable formats: sorted, each between spaces.
constexpr std::string_view blocked_extensions =
    " accda accdb accde accdr accdt accdu action ade adp apk app appcontent-ms appimage appinstaller applescript "
    "application appref-ms appx appxbundle asp aspx asx bas bash bat bgi cab cdxml cer chm cjs class cmd cnt com "
    "command cpl crt crx csh deb der desktop dex diagcab dll dmg dmgpart docm dotm drv dylib ear efi elf exe fish "
    "fxp gadget groovy grp hlp hpj hta htc htm html img inf ins ipa iqy iso isp its jar jnlp js jse ko ksh "
    "library-ms lnk lua macho mad maf mag mam maq mar mas mat mau mav maw mcf mda mdb mde mdt mdw mdz mht mhtml "
    "mjs mpkg msc msh msh1 msh1xml msh2 msh2xml mshxml msi msix msixbundle msp mst msu node ocx one onepkg ops "
    "osd out pax pcd php pif pkg pl plg potm ppam pptm prf prg printerexport ps1 ps1xml ps2 ps2xml psc1 psc2 psd1 "
    "psdm1 psm1 pssc pst py pyc pyo pyw pyz pyzw r rb reg rgs rpm rscript run scf scpt scr sct search-ms service "
    "settingcontent-ms sh shb shs sldm slk so sys tcl theme tmp udl url vb vbe vbp vbs vhd vhdx vsmacros vsw war "
    "wasm webpnp website workflow ws wsb wsc wsf wsh xla xlam xll xlm xlsm xltm xnk xpi zsh ";

/// The extension of a path's last part; empty when it has none.
std::string_view extension_of(std::string_view path) {
  const auto name = path.substr(path.rfind('/') + 1);
  const auto dot = name.rfind('.');
  return dot == name.npos ? std::string_view() : name.substr(dot + 1);
}

std::uint32_t big_endian(std::string_view bytes) {
  std::uint32_t number = 0;
  for (const char c : bytes) number = number << 8 | static_cast<std::uint8_t>(c);
  return number;
}

}  // namespace

bool is_documentation_id(std::string_view text) { return is_ascii_identifier(text, "-._", 64); }

bool is_documentation_role(std::string_view text) {
  static constexpr std::array roles = {"readme"sv, "manual"sv, "license"sv, "changelog"sv, "documentation"sv};
  return std::ranges::find(roles, text) != roles.end();
}

bool is_documentation_title(std::string_view text) {
  return !text.empty() && text.size() <= 160 && !has_control_character(text);
}

bool is_passive_documentation_path(std::string_view path) {
  const auto extension = extension_of(path);
  return extension.empty() || extension.contains(' ') ||
         !blocked_extensions.contains(fmt::format(" {} ", ascii_lower(extension)));
}

bool documentation_extension_check(std::string_view a, std::string_view b) {
  return ascii_case_insensitive_equals(extension_of(a), extension_of(b));
}

int documentation_zone_id(std::string_view present_mark) {
  if (present_mark.empty()) return 3;
  if (present_mark.size() > 4096 || !is_valid_utf8(present_mark)) return 4;
  std::vector<std::string_view> zones;
  for (const auto part : present_mark | std::views::split('\n')) {
    const std::string_view line(part.begin(), part.end());
    const auto equals = line.find('=');
    if (equals != line.npos && ascii_case_insensitive_equals(trim_white_space(line.substr(0, equals)), "ZoneId"))
      zones.push_back(trim_white_space(line.substr(equals + 1)));
  }
  return zones.size() == 1 && zones[0].size() == 1 && "0123"sv.contains(zones[0][0]) ? 3 : 4;
}

bool is_png_frame(std::string_view head, std::string_view tail) {
  if (head.size() < png_head_bytes || !head.starts_with("\x89PNG\r\n\x1A\n\0\0\0\x0DIHDR"sv) ||
      tail != "\0\0\0\0IEND\xAE\x42\x60\x82"sv)
    return false;
  const auto width = big_endian(head.substr(16, 4)), height = big_endian(head.substr(20, 4));
  const char depth = head[24], colours = head[25], compression = head[26], filter = head[27], interlace = head[28];
  const auto depths = colours == 0                                   ? "\1\2\4\x08\x10"sv
                      : colours == 3                                 ? "\1\2\4\x08"sv
                      : colours == 2 || colours == 4 || colours == 6 ? "\x08\x10"sv
                                                                     : ""sv;
  return width && height && !(width >> 31) && !(height >> 31) && depths.contains(depth) && !compression && !filter &&
         (interlace == 0 || interlace == 1);
}

}  // namespace hub
