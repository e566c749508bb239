#include "legacy/catalogue/mission/old_form.h"

#include <gtest/gtest.h>

#include "runtime/files.h"
#include "runtime/temporary_directory.h"

namespace Legacy::Mission {
namespace {

TEST(OldForm, FilesComeInTheirOrderWithOneKindOfLineEnd) {
    const TemporaryDirectory folder;
    WriteWholeFile(folder.GetPath() / "MSGDEF.FIL", "A\r\r\nB\r\rC\n\n");
    WriteWholeFile(folder.GetPath() / "VALUE.FIL", "");
    EXPECT_THROW(ReadOldForm(folder.GetPath()), MissionFileError);

    WriteWholeFile(folder.GetPath() / "zoltdef.id", "1.0\r\nPIER\r\n");
    EXPECT_THROW(ReadOldForm(folder.GetPath()), MissionFileError);

    WriteWholeFile(folder.GetPath() / "zoltdef.id", "1.0\r\nPIER\r\n2024061501\r\n");
    const OldForm form = ReadOldForm(folder.GetPath());
    EXPECT_EQ(form.version, "1.0");
    EXPECT_EQ(form.name, "PIER");
    EXPECT_EQ(form.id, "2024061501");
    EXPECT_EQ(form.description, "");
    ASSERT_EQ(form.files.size(), 3u);
    EXPECT_EQ(form.files[0].name, "ZOLTDEF.ID");
    EXPECT_EQ(form.files[1].name, "VALUE.FIL");
    EXPECT_EQ(form.files[2].content, "A\nB\nC\n\n");
}

}  // namespace
}  // namespace Legacy::Mission
