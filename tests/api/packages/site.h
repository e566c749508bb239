#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include <boost/filesystem/operations.hpp>
#include <boost/make_shared.hpp>

#include "api/back_end/back_ends.h"
#include "api/fixed_import.h"
#include "api/plain/entry_list.h"
#include "runtime/files.h"

namespace Dunex::Engine {

/// A back-end that keeps its catalogues and templates in memory.
class SiteBackEnd final : public BackEnd {
public:
    struct StoredTemplate {
        TemplateId id;
        std::string name, description;
        std::unique_ptr<MtfTemplate> content;  // none until it is saved
        bool custom = true;
    };

    std::vector<MtfMfmLmcList> catalogues;
    std::vector<StoredTemplate> templates;
    std::string exports;          // the file that it puts into packages; empty: nothing is selected
    bool stopsExport = false;     // as a host can
    bool refusesContent = false;  // no template can be saved
    int exportsAsked = 0;
    std::vector<std::string> saved;  // catalogues, in this order

    Answer<CatalogueList> GetAllZoroList() override {
        CatalogueList list;
        for (const MtfMfmLmcList& catalogue : catalogues) list.push_back(CopyOf(catalogue));
        return {0, list};
    }
    int SaveAllZoroList(const CatalogueList& changed) override {
        for (const auto& catalogue : changed) {
            saved.push_back(catalogue->zoroId);
            for (MtfMfmLmcList& own : catalogues) {
                if (own.zoroId == catalogue->zoroId) own = *CopyOf(*catalogue);
            }
        }
        return 0;
    }
    /// Every mission file brings all catalogues, as they are.
    std::unique_ptr<Import> BeginImport(MtfProgress*, bool) override {
        return std::make_unique<FixedImport>(0, GetAllZoroList().result);
    }
    Texts ExportToFolder(const Path& folder, const Texts&, Texts& exportedCatalogues, MtfProgress*,
                         bool& proceed) override {
        ++exportsAsked;
        if (exports.empty()) return {};
        create_directories((folder / exports).parent_path());
        WriteWholeFile(folder / exports, "");
        for (const MtfMfmLmcList& catalogue : catalogues) exportedCatalogues.push_back(catalogue.zoroId);
        if (stopsExport) proceed = false;
        return {exports};
    }

    Answer<std::unique_ptr<MtfTemplateList>> GetMtfTemplateList(char, const MessageIdList*, int) override {
        EntryListBuilder<MtfTemplateList> list;
        for (const StoredTemplate& stored : templates) {
            auto entry = std::make_unique<MtfTemplateList>();
            entry->id = stored.id;
            entry->name = stored.name;
            entry->description = stored.description;
            entry->custom = stored.custom;
            list.Append(std::move(entry));
        }
        return {0, list.Take()};
    }
    Answer<std::unique_ptr<MtfTemplate>> GetMtfTemplate(const TemplateId& id) override {
        const StoredTemplate* const stored = Find(id.number);
        if (!stored || !stored->content) return {-1};
        return {0, std::make_unique<MtfTemplate>(*stored->content)};
    }
    Answer<int> CreateBookEntry(const MsgId& message, const char* name, const char* description) override {
        const int number = templates.empty() ? 1 : templates.back().id.number + 1;
        templates.push_back({{message, number}, name, description, nullptr});
        return {0, number};
    }
    int SaveMtfTemplate(const TemplateId& id, const MtfTemplate* content, const char*) override {
        StoredTemplate* const stored = Find(id.number);
        if (refusesContent || !stored) return -1;
        stored->content = std::make_unique<MtfTemplate>(*content);
        return 0;
    }
    Answer<Templates> AddOwnTemplates(const std::string&, const Templates& added) override {
        if (refusesContent) return {-1};
        for (const MtfTemplateFile* entry : added) {
            const TemplateId id{entry->content.GetMessage(), static_cast<int>(templates.size())};
            templates.push_back({id, entry->name, "", std::make_unique<MtfTemplate>(entry->content)});
        }
        return {0};
    }
    int DeleteMtfTemplate(const TemplateId& id) override {
        std::erase_if(templates, [&](const StoredTemplate& stored) { return stored.id.number == id.number; });
        return 0;
    }

private:
    static boost::shared_ptr<MtfMfmLmcList> CopyOf(const MtfMfmLmcList& catalogue) {
        auto copy = boost::make_shared<MtfMfmLmcList>(catalogue);
        for (auto& message : copy->messages) message = boost::make_shared<MtfMfmMessageTree>(*message);
        return copy;
    }
    StoredTemplate* Find(int number) {
        const auto found =
            std::ranges::find(templates, number, [](const auto& stored) { return stored.id.number; });
        return found == templates.end() ? nullptr : &*found;
    }
};

/// Those of the dispatcher in this process. Each test has a process, and a folder for temporary files.
struct Site {
    static Site& Instance() {
        static Site* const site = new Site;
        return *site;
    }

    std::shared_ptr<SiteBackEnd> legacy = std::make_shared<SiteBackEnd>();
    std::shared_ptr<SiteBackEnd> standards = std::make_shared<SiteBackEnd>();
};

}  // namespace Dunex::Engine
