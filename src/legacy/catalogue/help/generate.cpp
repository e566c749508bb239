#include "legacy/catalogue/help/generate.h"

#include <vector>

#include "legacy/catalogue/answers/definitions.h"
#include "legacy/catalogue/answers/message_view.h"
#include "legacy/catalogue/files/frame.h"
#include "legacy/catalogue/files/import_lock.h"
#include "legacy/catalogue/files/open_catalogues.h"
#include "legacy/catalogue/files/root_folder.h"
#include "legacy/catalogue/help/pages.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {
namespace {

/// The sets of a message that have pages, special ones last. Those that name an unknown field have none.
std::vector<const Model::Set*> SetsOf(const Catalogue& catalogue, const MESSAGE_DEFINITION_T& definition) {
    std::vector<const Model::Set*> sets;
    const auto add = [&](std::string_view id, std::string_view className) {
        if (id == "(START)" || id == "(END)" || id == kUnrecognisedSetName) return;
        const Model::Set* set = catalogue.Root().sets.Find(id, className);
        if (set && FindSetDefinition(catalogue, *set)) sets.push_back(set);
    };
    for (const auto* row = definition.sets; row; row = row->next) add(row->set_id, row->class_name);
    for (const auto* set = definition.special_sets; set; set = set->next) add(set->set_id, set->class_name);
    return sets;
}

Owned<MESSAGE_DEFINITION_T> DefinitionOf(const Catalogue& catalogue, std::string_view messageId,
                                         std::string_view className) try {
    return MakeMessageDefinition(catalogue, messageId, className);
} catch (const NoAnswer&) {
    Log_WriteAt(Here(), "Error in mtf help generation.");
    throw;
}

int WritePages(const Catalogue& catalogue, std::string_view messageId, std::string_view className,
               PageStore::Pages* map) {
    const Owned<MESSAGE_DEFINITION_T> definition = DefinitionOf(catalogue, messageId, className);
    PageStore pages(catalogue.Folder(), map);
    const Model::Catalogue& root = catalogue.Root();
    WriteMessagePage(catalogue, *root.classes.Find(className), *catalogue.FindMessage(messageId, className),
                     *definition, pages);
    const std::vector<const Model::Set*> sets = SetsOf(catalogue, *definition);
    for (const Model::Set* set : sets) WriteSetPage(*set, pages);
    for (const Model::Set* set : sets) {
        WriteRepetitionPage(*set, pages);
        for (const Model::Alternative& field : set->alternatives)
            WriteFieldPages(catalogue, *field.field, pages);
    }
    pages.SaveLists();
    return 0;
}

}  // namespace

int GenerateHelp(std::string_view catalogueId, std::string_view messageId, std::string_view className,
                 std::map<std::string, std::string>* pages) {
    for (;;) {
        bool isReplaced = false;
        const int status =
            WithCatalogue("mtfss_GenMsgHtmlHelp", catalogueId, [&](const Catalogue& catalogue) {
                if (pages) return WritePages(catalogue, messageId, className, pages);
                const ImportLock lock;  // an import removes the pages of the old catalogue
                isReplaced = !catalogue.IsLatest();
                return isReplaced ? 0 : WritePages(catalogue, messageId, className, nullptr);
            });
        if (!isReplaced) return status;
        OpenCatalogues::Instance().Close(catalogueId);
    }
}

boost::filesystem::path HelpPathOf(std::string_view catalogueId, const HelpTopic& topic) {
    const std::string id = FolderNameOf(catalogueId);
    const Path folder = FindCatalogueFolder(id);
    return (folder.empty() ? RootFolder() / FileNameOf(id) : folder) / HelpFileOf(topic);
}

}  // namespace Legacy
