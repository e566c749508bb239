#pragma once

#include <exception>
#include <functional>
#include <string>
#include <string_view>

#include "runtime/log_file.h"
#include "zireru4/import/builders.h"
#include "zireru4/import/definition_text.h"
#include "zireru4/import/snippet.h"

/// A standard that a test imports piece by piece:
///
///     ImportedStandard standard;
///     standard.Fields(R"(<xsd:simpleType name="WordsType">...</xsd:simpleType>)");
///     EXPECT_EQ(DefinitionText::Of(standard.Root()), ...);
class ImportedStandard {
public:
    void Fields(std::string_view definitions) { Import(Zireru4::ImportElementalFields, definitions); }
    void Composites(std::string_view definitions) { Import(Zireru4::ImportCompositeFields, definitions); }
    void Sets(std::string_view definitions) { Import(Zireru4::ImportSets, definitions); }
    void Messages(std::string_view definitions) { Import(Zireru4::ImportMessages, definitions); }

    /// All schema files of a standard.
    void Folder(const boost::filesystem::path& folder) {
        Zireru4::ImportElementalFields(folder / "fields.xsd", *store_);
        Zireru4::ImportCompositeFields(folder / "composites.xsd", *store_);
        Zireru4::ImportSets(folder / "sets.xsd", *store_);
        Zireru4::ImportMessages(folder / "messages.xsd", *store_);
    }

    Zireru4::Definition::Standard& Root() { return root_; }
    std::vector<std::string> Reports() const { return log_.Reports(); }
    std::vector<std::string> LogMessages() const { return log_.Messages(); }

private:
    void Import(decltype(Zireru4::ImportSets)* import, std::string_view definitions) {
        import(SchemaSnippet(InSchema(definitions)).File(), *store_);
    }

    const LogFile log_;
    const std::unique_ptr<Zireru4::MappedStore> store_ =
        Zireru4::MappedStore::Create<Zireru4::Definition::Standard>(log_.Folder() / "standard.tmp",
                                                                    1'000'000);
    Zireru4::Definition::Standard& root_ = store_->MakeRoot<Zireru4::Definition::Standard>();
};

/// What an import that fails says; empty when it does not fail.
inline std::string FailureOf(const std::function<void()>& import) {
    try {
        import();
    } catch (const std::exception& failure) {
        return failure.what();
    }
    return "";
}
