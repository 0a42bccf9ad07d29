#include "platform/zip_archive.hpp"

#include <gtest/gtest.h>

#include "support/package_examples.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

/// What the archive was found to hold, or why it was refused.
std::string contents_of(const std::string& bytes) {
  const TemporaryFolder folder;
  put_file(folder / "archive.zip", bytes);
  const auto archive = ZipArchive::open(FileReader::open(folder / "archive.zip").value());
  if (!archive) return archive.error().message;
  if (archive->entries().size() > 9) return fmt::format("{} entries", archive->entries().size());
  std::string contents;
  for (const auto& entry : archive->entries()) {
    contents += fmt::format("{}{}: ", contents.empty() ? "" : ", ", entry.name);
    contents += entry.unreadable_reason ? entry.unreadable_reason : std::to_string(entry.size);
  }
  return contents;
}

/// An archive of one entry. A test changes its directory or its end record.
struct Archive {
  std::string entry, directory, end;

  explicit Archive(const TestEntry& only) {
    const auto bytes = make_zip({only});
    const auto start = bytes.rfind("PK\1\2"), stop = bytes.rfind("PK\5\6");
    entry = bytes.substr(0, start);
    directory = bytes.substr(start, stop - start);
    end = bytes.substr(stop);
  }

  Archive with_directory(std::size_t offset, const std::string& bytes) const {
    auto copy = *this;
    copy.directory.replace(offset, bytes.size(), bytes);
    return copy;
  }
  Archive with_end(std::size_t offset, const std::string& bytes) const {
    auto copy = *this;
    copy.end.replace(offset, bytes.size(), bytes);
    return copy;
  }
  Archive with_extra(const std::string& fields) const {
    auto copy = with_directory(30, little(fields.size(), 2)).with_end(12, little(directory.size() + fields.size(), 4));
    copy.directory += fields;
    return copy;
  }

  std::string bytes() const { return entry + directory + end; }
  std::string with_zip64_end(std::uint64_t count, std::uint64_t disk = 0) const {
    const auto start = entry.size(), large_end = start + directory.size();
    return entry + directory + "PK\6\6" + little(44, 8) + little(45, 4) + little(disk, 8) + little(count, 8) +
           little(count, 8) + little(directory.size(), 8) + little(start, 8) + "PK\6\7" + little(0, 4) +
           little(large_end, 8) + little(1, 4) + "PK\5\6" + little(0, 4) + std::string(12, '\xFF') + little(0, 2);
  }
};

std::string unicode_name(std::string_view old_name, std::string_view name) {
  const auto checksum = libdeflate_crc32(0, old_name.data(), old_name.size());
  return little(0x7075, 2) + little(5 + name.size(), 2) + little(1, 1) + little(checksum, 4) + std::string(name);
}

TEST(ZipArchive, OpensWhatPackersWrite) {
  const Archive plain({"a", "content"}), empty({.name = "a", .content = "", .packed = ""});
  const Archive two({.name = "two", .content = make_zip({{"a", "content"}, {"b", ""}}), .deflated = false});
  auto streamed = Archive({.name = "empty.zip", .content = make_zip({}), .deflated = false});
  streamed.entry.replace(14, 12, 12, '\0');  // a streaming packer knows neither checksum nor sizes in the local header

  auto many = empty.with_end(8, little(1, 2) + little(1, 2) + little(0x10001 * empty.directory.size(), 4));
  for (int i = 0; i < 0x10000; ++i) many.directory += empty.directory;

  for (const auto& [what, bytes, contents] : std::initializer_list<std::array<std::string, 3>>{
           {"a plain archive", plain.bytes(), "a: 7"},
           {"the end record of a nested archive", streamed.bytes(), "empty.zip: 22"},
           {"the directory of a nested archive", two.bytes(), fmt::format("two: {}", two.entry.size() - 33)},
           {"an end record in the comment", plain.with_end(20, little(30, 2)).bytes() + "PK\5\6" + std::string(26, 'x'),
            "a: 7"},
           {"bytes behind the end record", plain.bytes() + "more", "a: 7"},
           {"an empty deflated file of no bytes", empty.bytes(), "a: 0"},
           {"a count modulo 65,536", many.bytes(), "65537 entries"},
           {"a ZIP64 end record", plain.with_zip64_end(1), "a: 7"},
           {"more than 4 GiB", make_zip({{.name = "a", .content = "x", .size = 5'000'000'000}}), "a: 5000000000"},
           {"code page 437", make_zip({{.name = "\x82t\x82", .content = "x", .flags = 0}}), "été: 1"},
           {"a Unicode name beside the old one", plain.with_extra(unicode_name("a", "é")).bytes(), "é: 7"},
           {"a Unicode name for another one", plain.with_extra(unicode_name("b", "é")).bytes(), "a: 7"},
           {"more Unicode names than one", plain.with_extra(unicode_name("b", "é") + unicode_name("a", "è")).bytes(),
            "a: 7"},
           {"padded extra fields", plain.with_extra(little(9, 4) + little(0, 3)).bytes(), "a: 7"},
           {"an encrypted entry", plain.with_directory(8, "\1").bytes(), "a: Password required to read it"},
           {"an unknown compression", plain.with_directory(10, "\14").bytes(), "a: Compression method not supported"},
           {"an entry outside the file", plain.with_directory(42, "\xF0").bytes(), "a: Its bytes are missing"},
           {"an entry where none begins", plain.with_directory(42, "\1").bytes(), "a: Its bytes are missing"},
           {"an entry longer than the file", plain.with_directory(20, "\x64").bytes(), "a: Its bytes are missing"},
       })
    EXPECT_EQ(contents_of(bytes), contents) << what;
}

TEST(ZipArchive, RefusesADamagedDirectory) {
  const Archive plain({"a", "content"});
  const auto bytes = plain.bytes();
  const auto size = plain.directory.size();
  auto longer = plain.with_end(12, little(size + 1, 4));
  longer.directory += 'x';
  constexpr auto no_archive = "Not a zip archive", damaged = "Its directory is damaged",
                 split = "It is split over several disks";
  for (const auto& [what, archive, refusal] : std::initializer_list<std::array<std::string, 3>>{
           {"no bytes", "", no_archive},
           {"a cut end record", bytes.substr(0, bytes.size() - 1), no_archive},
           {"a directory outside the file", plain.with_end(16, std::string(4, '\xFF')).bytes(), no_archive},
           {"a directory that reaches into the end record", plain.with_end(12, little(size + 1, 4)).bytes(),
            no_archive},
           {"a directory of more than its entries", longer.bytes(), no_archive},
           {"a directory of less than its entries", plain.with_end(12, little(size - 1, 4)).bytes(), damaged},
           {"fewer entries than declared", plain.with_end(8, little(2, 2) + little(2, 2)).bytes(), damaged},
           {"more entries than declared", plain.with_end(8, little(0, 4)).bytes(), damaged},
           {"a count modulo 65,536 in ZIP64", plain.with_zip64_end(0x10001), damaged},
           {"another disk", plain.with_end(4, little(1, 2)).bytes(), split},
           {"entries on another disk", plain.with_end(10, little(2, 2)).bytes(), split},
           {"another disk in ZIP64", plain.with_zip64_end(1, 1), split},
           {"a ZIP64 end record outside the file", plain.with_zip64_end(1).replace(bytes.size() + 42, 8, 8, '\xFF'),
            no_archive},
           {"no ZIP64 end record", plain.with_zip64_end(1).replace(bytes.size() - 22, 1, "x"), no_archive},
           {"something that is no entry", plain.with_directory(0, "x").bytes(), damaged},
           {"a name that is not in UTF-8 as it says", make_zip({{"\x82", "x"}}), damaged},
           {"an extra field that is longer than all", plain.with_extra(little(9, 2) + little(1, 2)).bytes(), damaged},
           {"a missing 64-bit size", plain.with_directory(20, std::string(4, '\xFF')).bytes(), damaged},
           {"half a 64-bit size",
            plain.with_directory(20, std::string(4, '\xFF')).with_extra(little(1, 2) + little(4, 6)).bytes(), damaged},
       })
    EXPECT_EQ(contents_of(archive), refusal) << what;
}

}  // namespace
}  // namespace hub
