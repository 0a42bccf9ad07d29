#include "packages/documentation_rules.hpp"

#include <algorithm>
#include <array>

#include <fmt/core.h>

#include "base/text.hpp"

namespace hub {
namespace {

using namespace std::string_view_literals;

/// Formats that a click could run. In order, each between blanks.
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

}  // namespace

bool is_documentation_id(std::string_view text) {
  return !text.empty() && text.size() <= 64 && std::ranges::all_of(text, [](char c) {
    return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || "-._"sv.contains(c);
  });
}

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

}  // namespace hub
