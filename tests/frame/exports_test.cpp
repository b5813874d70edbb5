// Compares the built library with the list of its exports and with the headers.
#include <gtest/gtest.h>
#ifdef _WIN32
#include <windows.h>
#else
#include <elf.h>
#endif

#include <algorithm>
#include <cctype>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "tests/support/checksum.h"

namespace nuqi::test {
namespace {

// Binary mode keeps every byte, which matters for library files that are read by offsets. A file
// that cannot be opened gives an empty string.
std::string textOf(const std::filesystem::path& path) {
  std::ostringstream text;
  text << std::ifstream(path, std::ios::binary).rdbuf();
  return text.str();
}

// A missing list gives no names, which the check of their number in MatchTheList reports.
std::vector<std::string> listedNames() {
  std::vector<std::string> names;
  std::ifstream list(NUQI_SOURCE_DIR "/src/frame/exports.txt");
  for (std::string name; std::getline(list, name);) names.push_back(name);
  return names;
}

// What a library file exports, and which libraries it needs.
struct Library {
  // The addresses are relative to the library or taken from its symbol table. They serve only to
  // see whether two names lead to the same function.
  std::map<std::string, uint64_t> exports;  // names and addresses
  std::set<std::string> needs;

  explicit Library(const char* path) {
#ifdef _WIN32
    // The handle is the address at which the module is mapped. Relative virtual addresses can
    // therefore be used as offsets from it, while the other branch works with offsets in the file.
    const auto* const file = reinterpret_cast<const char*>(LoadLibraryA(path));
#else
    const std::string content = textOf(path);
    const char* const file = content.data();
#endif
    // The first argument only names the type of the record. Copying the bytes avoids reading
    // through a pointer that may not be aligned for that type.
    const auto at = [&]<typename Record>(Record, uint64_t offset) {
      Record record;
      std::memcpy(&record, file + offset, sizeof record);
      return record;
    };
#ifdef _WIN32
    const auto header = at(IMAGE_NT_HEADERS64{}, at(IMAGE_DOS_HEADER{}, 0).e_lfanew).OptionalHeader;
    const auto table = [&](int entry) { return header.DataDirectory[entry].VirtualAddress; };
    const auto names = at(IMAGE_EXPORT_DIRECTORY{}, table(IMAGE_DIRECTORY_ENTRY_EXPORT));
    EXPECT_EQ(names.Base, 1u);
    for (DWORD i = 0; i < names.NumberOfNames; ++i) {
      // Only if the name at index i belongs to the function at index i may the next statement use
      // i for both tables. The ordinals take 2 bytes each, the addresses 4.
      EXPECT_EQ(at(WORD{}, names.AddressOfNameOrdinals + 2 * i), i) << "ordinals follow the names";
      exports[file + at(DWORD{}, names.AddressOfNames + 4 * i)] =
          at(DWORD{}, names.AddressOfFunctions + 4 * i);
    }
    uint64_t entry = table(IMAGE_DIRECTORY_ENTRY_IMPORT);
    // The table has no count but ends with a record whose name is 0. The condition reads the next
    // record and tests it in one step.
    for (IMAGE_IMPORT_DESCRIPTOR needed; (needed = at(needed, entry)).Name != 0;) {
      // The newer C library consists of many parts.
      const std::string name = file + needed.Name;
      // Mapping all these parts to one name lets a single entry in the allowed list cover both
      // forms of the C library.
      needs.insert(name.starts_with("api-ms-win-crt-") ? "msvcrt.dll" : name);
      entry += sizeof needed;
    }
#else
    const auto header = at(Elf64_Ehdr{}, 0);
    for (int i = 0; i < header.e_shnum; ++i) {
      const auto section = at(Elf64_Shdr{}, header.e_shoff + i * sizeof(Elf64_Shdr));
      // Exports come from the dynamic symbols and needed libraries from the dynamic section. All
      // other sections are skipped.
      if (section.sh_type != SHT_DYNSYM && section.sh_type != SHT_DYNAMIC) continue;
      // For both kinds of sections, the link is the index of the section with their strings. Names
      // are stored as offsets into that one.
      const auto strings = at(Elf64_Shdr{}, header.e_shoff + section.sh_link * sizeof(Elf64_Shdr));
      const auto text = [&](uint64_t offset) { return file + strings.sh_offset + offset; };
      for (uint64_t entry = 0; entry < section.sh_size; entry += section.sh_entsize) {
        if (section.sh_type == SHT_DYNSYM) {
          const auto symbol = at(Elf64_Sym{}, section.sh_offset + entry);
          // Undefined symbols are those that the library imports, so they are not among its
          // exports. The key copies the characters, so it outlives the content of the file.
          if (symbol.st_shndx != SHN_UNDEF) exports[text(symbol.st_name)] = symbol.st_value;
        } else {
          const auto dynamic = at(Elf64_Dyn{}, section.sh_offset + entry);
          if (dynamic.d_tag == DT_NEEDED) needs.insert(text(dynamic.d_un.d_val));
        }
      }
    }
#endif
  }
};

TEST(Exports, MatchTheList) {
  const std::vector<std::string> listed = listedNames();
  // Whoever adds or removes an export must change this number along with the list.
  ASSERT_EQ(listed.size(), 3399u);
  // Strings compare byte by byte, which is the order of the C locale, so the message shows a
  // command that restores the order.
  EXPECT_TRUE(std::is_sorted(listed.begin(), listed.end()))
      << "LC_ALL=C sort -o src/frame/exports.txt src/frame/exports.txt";

  // The two loops look in both directions, so that neither an unlisted export nor a listed name
  // without a function goes unnoticed.
  const std::set<std::string> names(listed.begin(), listed.end());
  const Library library{NUQI_LIBRARY};
  for (const auto& [name, address] : library.exports) {
    EXPECT_TRUE(names.count(name)) << name << " is exported but not listed";
  }
  for (const std::string& name : listed) {
    EXPECT_TRUE(library.exports.count(name)) << name << " is listed but not exported";
  }
}

// All headers, without their comments.
std::string declarations() {
  // The set sorts the paths. Directories may be listed in any order, but the checksum of the
  // joined text needs a fixed one.
  std::set<std::filesystem::path> headers = {NUQI_SOURCE_DIR "/nuqcore/nuqcore.h"};
  for (const auto& entry :
       std::filesystem::recursive_directory_iterator(NUQI_SOURCE_DIR "/include")) {
    if (entry.path().extension() == ".h") headers.insert(entry.path());
  }
  std::string all;
  for (const auto& header : headers) {
    const std::string text = textOf(header);
    for (size_t begin = 0; begin < text.size();) {
      const size_t comment = std::min(text.find("/*", begin), text.size());
      all.append(text, begin, comment - begin);
      begin = comment < text.size() ? text.find("*/", comment) + 2 : comment;
    }
  }
  return all;
}

TEST(Exports, KeepTheirDeclarations) {
  Checksum checksum;
  for (const char c : declarations()) {
    // Spaces and line breaks do not count, so new formatting or comments keep the checksum. Any
    // other change, even of a parameter's name, alters it.
    if (!std::isspace(static_cast<unsigned char>(c))) checksum.add(c);
  }
  EXPECT_EQ(checksum.value(), 218292493)
      << "Declarations have changed. Existing programs rely on all codes, records and parameters. "
         "If you only added new ones, update the checksum.";
}

TEST(Exports, HaveTheirPrototypes) {
  // All names that are followed by arguments.
  std::set<std::string> prototypes;
  std::string name;
  for (const char c : declarations()) {
    // The name must be stored before it is updated, because the parenthesis itself clears it. In
    // "int f(int a)", the space clears "int", and "f" is complete when the parenthesis comes.
    if (c == '(') prototypes.insert(name);
    const bool isLetter = std::isalnum(static_cast<unsigned char>(c)) || c == '_';
    name = isLetter ? name + c : "";
  }
  const auto exports = Library(NUQI_LIBRARY).exports;
  for (const auto& [name, address] : exports) {
    EXPECT_TRUE(prototypes.count(name)) << name << " has no prototype";
  }
  for (const std::string& name : prototypes) {
    // Other names can also stand before a parenthesis, and they need not be exports of this
    // library. The prefixes leave only its own functions.
    const bool isFunction = name.starts_with("nuqi") || name.starts_with("nuqr");
    EXPECT_TRUE(!isFunction || exports.count(name))
        << name << " is missing in src/frame/exports.txt";
  }
}

TEST(Exports, NeedOnlyTheCLibraryAndNuqcore) {
#ifdef NUQI_SANITIZE
  GTEST_SKIP() << "sanitizers need libraries of their own";
#endif
  // The names for Linux and Windows can share one list, because the test only asks whether each
  // needed library is allowed, not whether each allowed one is needed.
  std::set<std::string> allowed = {
      "libc.so.6", "ld-linux-x86-64.so.2", "KERNEL32.dll", "msvcrt.dll"};
  for (const std::string& name : Library(NUQCORE_LIBRARY).needs) {
    EXPECT_TRUE(allowed.count(name)) << "nuqcore needs " << name;
  }
  // The list grows only after nuqcore has been checked, so nuqcore itself may need neither the
  // math library nor nuqcore.
  allowed.insert({"libm.so.6", "libnuqcore.so", "nuqcore.dll"});
  for (const std::string& name : Library(NUQI_LIBRARY).needs) {
    EXPECT_TRUE(allowed.count(name)) << name;
  }
}

// Groups of names that share one function body, so that a pointer to one function works for the
// others, too.
std::vector<std::vector<std::string>> sharedBodies() {
  std::vector<std::vector<std::string>> groups;
  // Bitwise operations treat one 32-bit element and four 8-bit ones alike, since both are the same
  // 4 bytes.
  for (const std::string operation : {"And", "Or", "Xor"}) {
    for (const std::string form : {"IR", "R"}) {
      groups.push_back(
          {"nuqi" + operation + "_32s_C1" + form, "nuqi" + operation + "_8u_C4" + form});
    }
  }
  for (const std::string layout :
       {"AC4C3R", "AC4MR", "AC4R", "C1C3R", "C1C4R", "C1MR", "C1R", "C3AC4R", "C3C1R", "C3CR",
        "C3P3R", "C3R", "C4C1R", "C4CR", "C4P4R", "C4R", "P4C4R"}) {
    groups.push_back({"nuqiCopy_32f_" + layout, "nuqiCopy_32s_" + layout});
  }
  // The first name is also in a group above. Together the two groups demand one body for the
  // 32f_C1R, 32s_C1R and 8u_C4R copies.
  groups.push_back({"nuqiCopy_32f_C1R", "nuqiCopy_8u_C4R"});
  for (const std::string layout : {"C3R", "AC4R", "AC4MR"}) {
    groups.push_back({"nuqiSet_32f_" + layout, "nuqiSet_32s_" + layout});
  }
  for (const std::string layout : {"C3R", "C4R"}) {
    groups.push_back({"nuqiCompColorKey_16s_" + layout, "nuqiCompColorKey_16u_" + layout});
    groups.push_back({"nuqiConvert_8u16s_" + layout, "nuqiConvert_8u16u_" + layout});
  }
  groups.push_back({"nuqiSwapChannels_16s_C4C3R", "nuqiSwapChannels_16u_C4C3R"});
  groups.push_back({"nuqiSwapChannels_32f_C4C3R", "nuqiSwapChannels_32s_C4C3R"});
  groups.push_back({"nuqiTranspose_32f_C1IR", "nuqiTranspose_8u_C4IR"});
  groups.push_back(
      {"nuqiFilterPrewittHorizBorderGetBufferSize", "nuqiFilterPrewittVertBorderGetBufferSize",
       "nuqiFilterScharrHorizMaskBorderGetBufferSize",
       "nuqiFilterScharrVertMaskBorderGetBufferSize"});
  groups.push_back(
      {"nuqiFilterSobelHorizSecondBorderGetBufferSize", "nuqiFilterSobelNegVertBorderGetBufferSize",
       "nuqiFilterSobelVertSecondBorderGetBufferSize"});
  groups.push_back({"nuqiMagnitudePackGetBufferSize_32f", "nuqiPhasePackGetBufferSize_32f"});
  groups.push_back({"nuqiFilterBoxBorderGetBufferSize", "nuqiSumWindowGetBufferSize"});
  groups.push_back({"nuqiWinBartlettGetBufferSize", "nuqiWinBartlettSepGetBufferSize",
                    "nuqiWinHammingGetBufferSize", "nuqiWinHammingSepGetBufferSize"});
  for (const std::string query :
       {"GetBorderSize", "GetBufferSize", "GetSize", "GetSrcOffset", "GetSrcRoi", "CubicInit",
        "LanczosInit", "NearestInit", "SuperInit"}) {
    groups.push_back({"nuqiResize" + query + "_16s", "nuqiResize" + query + "_16u",
                      "nuqiResize" + query + "_32f"});
  }
  // The linear form is not in the list of queries above, because only these two of its types are
  // expected to share a body.
  groups.push_back({"nuqiResizeLinearInit_16s", "nuqiResizeLinearInit_32f"});
  for (const std::string size : {"", "_L"}) {
    // Each row holds the forms with equally large pixels: 2, 4, 6, 8, 12, 16, 24 and 32 bytes. The
    // forms with the suffix take 64-bit sizes and so have groups of their own.
    for (const std::vector<std::string>& forms : std::vector<std::vector<std::string>>{
             {"8u_C2", "16s_C1", "16u_C1"},
             {"8u_C4", "8u_AC4", "16s_C2", "16u_C2", "32f_C1", "32s_C1"},
             {"16s_C3", "16u_C3"},
             {"16s_C4", "16s_AC4", "16u_C4", "16u_AC4", "32f_C2", "32s_C2", "32fc_C1", "32sc_C1"},
             {"32f_C3", "32s_C3"},
             {"32f_C4", "32f_AC4", "32s_C4", "32s_AC4", "32fc_C2", "32sc_C2"},
             {"32fc_C3", "32sc_C3"},
             {"32fc_C4", "32fc_AC4", "32sc_C4", "32sc_AC4"}}) {
      std::vector<std::string> names;
      for (const std::string& form : forms) names.push_back("nuqiMalloc_" + form + size);
      groups.push_back(names);
    }
  }
  return groups;
}

TEST(Exports, ShareBodies) {
  auto exports = Library(NUQI_LIBRARY).exports;
  for (const std::vector<std::string>& group : sharedBodies()) {
    std::set<uint64_t> bodies;
    for (const std::string& name : group) {
      EXPECT_TRUE(exports.count(name)) << name;
      // For a missing name, the operator inserts the address 0, so the group then fails the
      // comparison of bodies as well. This insertion is why the map is not const.
      bodies.insert(exports[name]);
    }
    EXPECT_EQ(bodies.size(), 1u) << group.front() << " and its aliases have different bodies";
  }
}

}  // namespace
}  // namespace nuqi::test
