#pragma once

#include <string>
#include <vector>

#include <boost/filesystem/operations.hpp>
#include <gtest/gtest.h>

#include "examples/catalogue/sample_catalogue.h"
#include "legacy/catalogue/files/frame.h"
#include "legacy/catalogue/files/open_catalogues.h"
#include "legacy/catalogue/files/root_folder.h"
#include "own_settings.h"
#include "runtime/log_file.h"
#include "runtime/platform/folders.h"
#include "runtime/temporary_directory.h"
#include "support/import_mission_file.h"
#include "support/mission_writer.h"

namespace Legacy {

/// A root folder for catalogues, and two variants of the sample. In each the names of the catalogue and of
/// all its messages begin with that of the variant.
class RootFixture : public testing::Test {
protected:
    RootFixture() {
        LoadOwnSettings();
        SetRootFolder(root_);
        for (const std::string variant : {"old", "new"}) {
            Mission::WriteMissionFile(Variant(variant), folder_.GetPath() / variant);
        }
    }

    static Mission::File Variant(const std::string& variant) {
        Mission::File file = SampleCatalogue();
        file.name = variant;
        for (Mission::Message& message : file.messages) message.name = variant + " " + message.name;
        return file;
    }

    int Import(const std::string& variant, bool available = true) const {
        return ImportMissionFile(
            {.file = folder_.GetPath() / variant / "ZOLTDEF.ID", .available = available});
    }

    /// The variant from which an answer comes; "" when there is none, "mixed" when it comes from several or
    /// lacks the templates.
    std::string Ask() const {
        OpenCatalogues::Instance().Refresh();
        std::string variant;
        WithCatalogue("Ask", id_, [&](const Catalogue& catalogue) {
            variant = catalogue.Settings() ? catalogue.Root().name.View() : "mixed";
            for (const auto& message : catalogue.Root().messages.all) {
                if (!message->name.View().starts_with(variant + " ")) variant = "mixed";
            }
            return 0;
        });
        return variant;
    }

    Path Folder() const { return root_ / id_; }

    const LogFile log_;
    const TemporaryDirectory folder_;
    const Path root_ = folder_.GetPath() / "root";
    const std::string id_ = SampleCatalogue().id;
};

}  // namespace Legacy
