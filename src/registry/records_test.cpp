#include "registry/records.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

TEST(InstallationId, IsTheSameForOnePackageInOneFolder) {
  struct Case {
    std::string_view addon_id, target_path, package_name, id;
  };
  for (const auto& [addon_id, target_path, package_name, id] : {
           Case{"  Demo-Addon  ", "D:\\MSFS\\Community", "Demo-Scenery", "2432198e-7e23-5e0c-85f9-c43ab7b2b36d"},
           Case{"demo-addon", "d:\\msfs\\community", "demo-scenery", "2432198e-7e23-5e0c-85f9-c43ab7b2b36d"},
           Case{"", " ", "", "829f1f65-39d9-5fab-b896-346b69549783"},
           Case{"ΟΔΟΣ", "/x", "Ä", "b2f4728f-2322-5982-9e76-8188b2701473"},
       })
    EXPECT_EQ(derive_installation_id(addon_id, target_path, package_name), id);
}

TEST(RegistryEntry, HasItsDefaultsAndItsAnswerForm) {
  NativeRegistryEntry entry;
  entry.catalog_sequence = 0;
  const auto text = write_record(entry);
  EXPECT_EQ(parse_record<NativeRegistryEntry>(text), entry);
  EXPECT_TRUE(text.ends_with(R"("catalogSequence":0,"packageProfile":null,"integrityState":"unknown"})"));
  EXPECT_EQ(parse_json(text)->if_object()->size(), 23u);

  const auto answer = parse_json(write_record(std::vector{AnsweredRegistryEntry{entry}}));
  EXPECT_EQ(answer->if_array()->front().if_object()->size(), 21u);
  for (const auto* key : {"targetPath", "managedFileInventory"})
    EXPECT_FALSE(answer->if_array()->front().find(key)) << key;

  auto old = *parse_json(text)->if_object();
  std::erase_if(old, [](const auto& member) {
    return member.key == "integrityState" || member.key == "installationId" || member.key == "cachePath";
  });
  EXPECT_EQ(read_record<NativeRegistryEntry>(Json(old)), entry);
  old.push_back({"integrityState", {}});
  EXPECT_EQ(read_record<NativeRegistryEntry>(Json(old)).error().message, "invalid type: null, expected a string");
}

}  // namespace
}  // namespace hub
